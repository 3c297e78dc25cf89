/*
 * Checks whether a web build's record and its adapter script fit this program. The fixture holds a
 * valid record in memory; fits() writes it to a temporary folder and validates that folder, so
 * edits count from the next call.
 */
#include "updates/web_compatibility.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "core/update_failure.h"
#include "platform/crypto.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class WebCompatibility : public testing::Test {
 protected:
  const TemporaryFolder web;
  Json record = {{"supportedNativePlatforms", {"other", "macos"}},
                 {"nativeBridge", {{"version", "1.9.0"}}},
                 {"computerUse", {{"action", "scc.search"}}}};

  WebCompatibility() { adapter("adapter"); }

  // Stores the script together with its digest, so the two agree until a test changes one of them.
  void adapter(const std::string& script) {
    web.write("native-automation/scc-adapter.js", script);
    record["computerUse"]["adapterSHA256"] = sha256Hex(script);
  }
  bool fits() {
    web.write("velmor-web-build.json", record.dump());
    try {
      NativeWebCompatibility::validate(web.path());
      return true;
    } catch (const UpdateFailure& failure) {
      // A refusal under another name fails the test, even where a refusal is expected.
      EXPECT_EQ(failure.name(), "incompatible");
      return false;
    }
  }
};

}  // namespace

TEST_F(WebCompatibility, ReadsTheBuildRecord) {
  // Versions compare number by number, so 1.10.0 is above 1.9.0. Unknown members are allowed at
  // the top but not inside computerUse; the padding is refused for its size.
  const struct {
    const char* place;
    Json value;
    bool fits;
  } cases[] = {
      {"/nativeBridge/version", "1.9.0", true},
      {"/nativeBridge/version", "1.10.0", true},
      {"/nativeBridge/version", "2.0.0", true},
      {"/nativeBridge/version", "1.8.9", false},
      {"/nativeBridge/version", "0.99.0", false},
      {"/nativeBridge/version", "1.9", false},
      {"/nativeBridge/version", "v1.9.0", false},
      {"/nativeBridge/version", "1.9.0-beta", false},
      {"/nativeBridge", nullptr, false},
      {"/supportedNativePlatforms", {"other"}, false},
      {"/supportedNativePlatforms", {"macos", 1}, false},
      {"/supportedNativePlatforms", "macos", false},
      {"/computerUse/action", "other", false},
      {"/computerUse/extra", 1, false},
      {"/computerUse", nullptr, false},
      {"/distribution", nullptr, false},
      {"/padding", std::string(65'536, ' '), false},
      {"/unknown", 1, true},
  };
  const auto sound = record;
  for (const auto& [place, value, expected] : cases) {
    record = sound;
    // Adds the member if it is absent. A nullptr stores a JSON null and does not remove the
    // member.
    record[Json::json_pointer(place)] = value;
    EXPECT_EQ(fits(), expected) << place;
  }
}

TEST_F(WebCompatibility, TheAdapterMustBeTheOneNamed) {
  // 262,144 bytes, or 256 KiB, is the largest script accepted. The digest is right in all three
  // cases, so size alone decides.
  adapter(std::string(262'144, 'a'));
  EXPECT_TRUE(fits());
  adapter(std::string(262'145, 'a'));
  EXPECT_FALSE(fits());
  adapter("");
  EXPECT_FALSE(fits());

  adapter("adapter");
  record["computerUse"]["adapterSHA256"] = sha256Hex("another");
  EXPECT_FALSE(fits());

  adapter("adapter");
  const auto script = web.path() / "native-automation/scc-adapter.js";
  std::filesystem::rename(script, web.path() / "elsewhere.js");
  EXPECT_FALSE(fits());
  // The link leads to the right contents, but the adapter may not be a link.
  std::filesystem::create_symlink(web.path() / "elsewhere.js", script);
  EXPECT_FALSE(fits());
}
