/*
 * Kills a process in the middle of its saves, again and again in the same folder, and checks that
 * what it had reported as saved is still there. The victim tells when each save begins and ends,
 * with a number. After the kill the test reopens the vault, reads the numbers back from the
 * findings and the PDF, and compares them with what was told.
 */
#include <map>
#include <random>
#include <thread>

#include "research/capture_record.h"
#include "research/capture_world.h"
#include "support/victim.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class CaptureKill : public VaultTest {
 protected:
  CaptureKill() {
    signOut();
    keys.items["key." + sha256Hex("ada")] = Bytes(32, 7);
    signIn("ada");
  }

  /// What the program finds when it starts again: the number of the findings, and of the judgement beside
  /// them.
  std::map<std::string, int> found() {
    restart();
    CaptureWorld world(folder.path(), accounts);
    EXPECT_TRUE(std::filesystem::is_empty(world.transit));
    const auto capture = captures::findingsOf(kRun);
    const Json document = await(world.store.readCapture(capture, account()));
    std::map<std::string, int> numbers = {
        {"publish", std::stoi(document.at("warnings").at(0).get<std::string>())}};
    // Without a PDF there is no "attach" entry, and now.at() below then throws if one had been
    // reported as saved.
    if (const auto pdf = optionalText(document.at("sources").at(0), "pdfAsset")) {
      const auto text = read(vault->readableAsset(capture, *pdf));
      // Five is the length of " Td (", so the number starts right behind it, and stoi stops at the
      // first character that is no digit.
      const auto says = text.find(" Td (") + 5;
      numbers["attach"] = std::stoi(text.substr(says));
    }
    return numbers;
  }
};

}  // namespace

/// For hundreds of kills, past the time limit of ctest:
/// VELMOR_KILLS=200 build/test/tests/research-tests --gtest_filter='CaptureKill.*'
TEST_F(CaptureKill, LosesNothingThatWasReportedAsSaved) {
  const char* asked = std::getenv("VELMOR_KILLS");
  const int kills = asked ? std::atoi(asked) : 6;
  std::minstd_rand random(static_cast<unsigned>(std::time(nullptr)));
  std::map<std::string, int> saved;
  for (int round = 0; round < kills; ++round) {
    Victim victim("research-victim", folder.path(), round * 1000);
    // Even rounds aim at the middle of an attach and odd ones at what follows it. The random wait
    // of under 60 ms spreads the kills over the steps.
    victim.waitFor(round % 2 == 0 ? "begin attach" : "end attach");
    std::this_thread::sleep_for(random() % 60'000 * 1us);
    victim.kill();

    std::map<std::string, int> begun;
    auto told = victim.told();
    std::string moment, work;
    for (int number = 0; told >> moment >> work >> number;)
      (moment == "begin" ? begun : saved)[work] = number;
    const auto now = found();
    for (auto& [kind, number] : saved) {
      const int here = now.at(kind);
      // A save may be complete on disk though the kill came before its report. With 7 reported and
      // 8 begun, both 7 and 8 are right, but 6 is a loss.
      ASSERT_TRUE(here == number || here == begun[kind]) << kind << " " << here << " in round " << round;
      // The next round starts from what is really there, as its victim may be killed before it
      // reports a save of this kind.
      number = here;
    }
    EXPECT_EQ(orphans(), std::vector<std::string>());
  }
}
