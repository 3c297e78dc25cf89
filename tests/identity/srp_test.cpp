#include "identity/srp.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "core/dates.h"
#include "core/json.h"
#include "places.h"

using namespace velmor;

namespace {

Bytes fromHex(const std::string& text) {
  Bytes bytes;
  for (std::size_t i = 0; i < text.size(); i += 2) {
    bytes.push_back(static_cast<std::uint8_t>(std::stoi(text.substr(i, 2), nullptr, 16)));
  }
  return bytes;
}

/// One spelling for a number: lower case, no leading zeros.
std::string spelled(std::string number) {
  for (auto& c : number) c = static_cast<char>(std::tolower(c));
  return number.substr(number.find_first_not_of('0'));
}

/// Numbers seen once from the provider's own public client.
Json vectors() {
  std::stringstream text;
  text << std::ifstream(VELMOR_SOURCE "/tests/identity/srp_vectors.json").rdbuf();
  return parseJson(text.str());
}

}  // namespace

TEST(Srp, GivesTheNumbersOfTheProvidersOwnClient) {
  const auto all = vectors();
  ASSERT_EQ(all.size(), 7U);
  for (const auto& vector : all) {
    const auto text = [&](const char* key) { return vector.at(key).get<std::string>(); };
    const SrpExchange exchange(fromHex(text("a")));
    EXPECT_EQ(spelled(exchange.publicValue()), text("A")) << text("note");
    const auto timestamp = srpTimestamp(*isoDate(text("now")));
    EXPECT_EQ(timestamp, text("timestamp"));
    const auto pool = text("userPoolId");
    EXPECT_EQ(exchange.proof({.userId = text("userIdForSrp"),
                              .salt = text("salt"),
                              .publicValue = text("B"),
                              .secretBlock = text("secretBlock")},
                             pool.substr(pool.find('_') + 1), text("password"), timestamp),
              text("signature"))
        << text("note");
  }
}

TEST(Srp, RefusesValuesThatWouldGiveAwayTheProof) {
  const SrpExchange exchange;
  const std::string prime =
      "FFFFFFFFFFFFFFFFC90FDAA22168C234C4C6628B80DC1CD129024E088A67CC74020BBEA63B139B22514A08798E3404DD"
      "EF9519B3CD3A431B302B0A6DF25F14374FE1356D6D51C245E485B576625E7EC6F44C42E9A637ED6B0BFF5CB6F406B7ED"
      "EE386BFB5A899FA5AE9F24117C4B1FE649286651ECE45B3DC2007CB8A163BF0598DA48361C55D39A69163FA8FD24CF5F"
      "83655D23DCA3AD961C62F356208552BB9ED529077096966D670C354E4ABC9804F1746C08CA18217C32905E462E36CE3B"
      "E39E772C180E86039B2783A2EC07A28FB5C55DF06F4C52C9DE2BCBF6955817183995497CEA956AE515D2261898FA0510"
      "15728E5A8AAAC42DAD33170D04507A33A85521ABDF1CBA64ECFB850458DBEF0A8AEA71575D060C7DB3970F85A6E1E4C7"
      "ABF5AE8CDB0933D71E8C94E04A25619DCEE3D2261AD2EE6BF12FFA06D98A0864D87602733EC86A64521F2B18177B200C"
      "BBE117577A615D6C770988C0BAD946E208E24FA074E5AB3143DB5BFCE0FD108E4B82D120A93AD2CAFFFFFFFFFFFFFFFF";
  for (const auto& bad : {prime, std::string("0"), std::string("-5"), std::string("xyz"), std::string()}) {
    EXPECT_THROW((void)exchange.proof({.userId = "u", .salt = "1", .publicValue = bad, .secretBlock = "AAAA"},
                                      "pool", "password", "now"),
                 std::invalid_argument)
        << bad;
  }
}
