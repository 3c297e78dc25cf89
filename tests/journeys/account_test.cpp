#include "journeys/journey.h"
#include "support/loop.h"

using namespace velmor::test;

namespace {

/// Ada is signed in and looks after her account.
class Account : public Journey {
 protected:
  Account() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
  }
};

}  // namespace

TEST_F(Account, OpensAtEachSectionFromThePage) {
  const std::pair<const char*, const char*> sections[] = {
      {"Account…", "ada@example.test"},
      {"Profile…", "Account details"},
      {"Usage & billing…", "Your plan"},
      {"AI credits…", "Available credits"},
      {"Notifications…", "Send by email"},
      {"AI data sharing…", "Allow AI data sharing?"},
      {"Delete account…", "Manage Apple subscriptions"},
  };
  for (const auto& [button, text] : sections) {
    click(button);
    sees(text);
    ask("VelmorRuntime", "openAccount", "{section: 'profile'}");
    EXPECT_EQ(answer(), R"({"opened":false})");
    press("Done");
    runUntil([&] { return sheet().sheet() == nullptr; });
  }
  for (const auto* options : {"{}", "{section: 'Profile'}", "{section: 'settings'}"}) {
    ask("VelmorRuntime", "openAccount", options);
    EXPECT_EQ(answer(), R"({"opened":false})") << options;
  }
}

TEST_F(Account, ChangesWhatThePersonWantsAndShowsItAfterARestart) {
  const auto changes = [this] { return heard("VelmorRuntime accountChanged"); };
  click("Profile…");
  type("Given name", "Augusta");
  press("Save name");
  sees("Name saved.");
  press("Verify phone number");
  type("Number with country code", "+15555550123");
  press("Send verification code");
  sees("Enter the code sent to +15555550123.");
  type("Verification code", sandbox.codeFor("+15555550123"));
  press("Verify number");
  sees("Phone verified.");
  EXPECT_EQ(changes(), 2);

  press("AI data sharing");
  press("Allow AI data sharing");
  sees("AI data sharing is on.");
  press("Turn off AI data sharing");
  press("Keep sharing on");
  press("Turn off AI data sharing");
  EXPECT_TRUE(seesNow("On for your account"));
  press("Turn off sharing");
  sees("AI data sharing is off.");
  press("Profile");
  press("Account");
  press("Notifications");
  flip("Send by email");
  sees("Notification preferences saved.");
  runUntil([&] { return changes() == 5; });

  restart();
  click("Account…");
  sees("Augusta Lovelace");
  press("Profile");
  sees("+15555550123");
  sees("Change phone number");
  press("AI data sharing");
  sees("Off for your account");
}
