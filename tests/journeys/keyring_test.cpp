#include "journeys/journey.h"
#include "support/loop.h"

using namespace velmor::test;

namespace {

constexpr auto kUnavailable = "Your keyring is locked or unavailable. Unlock it and try again.";

/// What becomes of an account while the keyring gives no answer.
class WithoutKeyring : public Journey {
 protected:
  WithoutKeyring() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
    // The service takes its time to confirm the proof for an erasure.
    runUntil([&] { return keyring.secrets()["erasure-checks.v1"].find("renewed") != std::string::npos; });
    quit();
    secrets = keyring.secrets();
  }
  void findsEverythingAgain() {
    keyring.restart();
    // What was asked of the old service may still fail, and then the person presses again.
    runUntil([&] {
      if (seesNow("Retry")) press("Retry");
      return !seesNow("Retry");
    });
    reads("Signed in");
    reads("Ada Lovelace");
    EXPECT_EQ(keyring.secrets(), secrets);
  }

  std::map<std::string, std::string> secrets;
};

}  // namespace

TEST_F(WithoutKeyring, NothingIsLostWhenThePersonDismissesTheUnlock) {
  keyring.lock();
  keyring.personDismisses();
  start();
  sees(kUnavailable);
  EXPECT_TRUE(keyring.allPromptsShown());
  findsEverythingAgain();
}

TEST_F(WithoutKeyring, NothingIsLostWhileThereIsNone) {
  keyring.end();
  start();
  sees(kUnavailable);
  findsEverythingAgain();
}

TEST_F(WithoutKeyring, NobodySignsIn) {
  start();
  signOut();
  keyring.lock();
  keyring.personDismisses();
  signIn("ada@example.test");
  sees(kUnavailable);
  keyring.restart();
  press("Sign in");
  reads("Signed in");
}
