#include "journeys/journey.h"
#include "journeys/witness.h"
#include "support/files_with.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kPassword = "Research-Pass-1";
constexpr auto kLocked = "Your keyring is locked or unavailable. Unlock it and try again.";
constexpr auto kButton = "SCC Online login…";

/// Ada is signed in and has a login for the research site.
class ResearchLogin : public Journey {
 protected:
  ResearchLogin() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
  }

  std::string owner() const { return services().accounts.requireAccount().directoryName(); }
  std::string saved() const { return keyring.secrets()[owner()]; }
  static std::string login(const std::string& username) {
    return Json{{"username", username}, {"password", kPassword}, {"closePreviousSession", false}}.dump();
  }

  void save(const std::string& username, const std::string& password) const {
    type("SCC username", username);
    type(seesNow("New password") ? "Leave blank to keep the saved password" : "SCC password", password);
    press("Save securely");
  }
  void isClosed() const {
    runUntil([&] { return !seesNow("Save securely"); });
  }
  /// The page leads to Settings, and those to the login.
  void open(const std::string& login) const {
    click(kButton);
    press(login);
  }
  void connect() const {
    open("Connect SCC…");
    sees("Connect SCC Online");
    save("ada", kPassword);
    isClosed();
  }
};

}  // namespace

TEST_F(ResearchLogin, IsConnectedAndUpdatedWithoutATrace) {
  Witness witness;
  open("Connect SCC…");
  sees("Connect SCC Online");
  press("Save securely");
  sees("Enter a valid SCC username.");
  save("ada", "");
  sees("Enter the SCC password when connecting or changing the username.");
  save("ada", std::string(1025, 'x'));
  sees("The SCC password is too long.");
  save("ada", kPassword);
  isClosed();
  EXPECT_EQ(parseJson(saved()), parseJson(login("ada")));

  open("Update login…");
  sees("Update SCC login");
  save("grace", "");
  sees("Enter the SCC password when connecting or changing the username.");
  save(" ada ", "");
  isClosed();
  EXPECT_EQ(parseJson(saved()), parseJson(login("ada")));
  runUntil([&] { return heard("VelmorAutomation connectionChanged") == 2; });

  const auto item = owner();
  await(services().auth.eraseAccount(services().accounts.requireAccount().ownerId));
  runUntil([&] { return !keyring.secrets().contains(item); });
  quit();
  EXPECT_EQ(witness.placesOf(kPassword), std::vector<std::string>());
  EXPECT_EQ(filesWith(kPassword, data.path()), std::vector<std::string>());
  EXPECT_EQ(filesWith(kPassword, g_getenv("HOME")), std::vector<std::string>());
}

TEST_F(ResearchLogin, IsOpenedByItsOwnCommandOnly) {
  const struct {
    const char *command, *options, *answer;
  } calls[] = {
      {"capabilities", "{action_id: 'scc.search'}", "Error: The request is invalid."},
      {"openConnection", "{action_id: 'SCC.search'}", "Error: This operation is unavailable in this app."},
      {"openConnection", "{action_id: 7}", "Error: This operation is unavailable in this app."},
      {"openConnection", "{section: 'login'}", "Error: This operation is unavailable in this app."},
      {"openConnection", "{action_id: 'scc.search'}", R"({"opened":true})"},
      {"openConnection", "{}", R"({"opened":true})"},
  };
  for (const auto& [command, options, expected] : calls) {
    ask("VelmorAutomation", command, options);
    EXPECT_EQ(answer(), expected) << command << options;
  }
  sees("No login saved");
}

TEST_F(ResearchLogin, IsNotLostWhileTheKeyringIsLocked) {
  connect();
  open("Update login…");
  keyring.lock();
  keyring.personDismisses();
  save("grace", "New-Pass-2");
  sees(kLocked);
  press("Cancel");
  isClosed();
  keyring.restart();
  EXPECT_EQ(parseJson(saved()), parseJson(login("ada")));
}

TEST_F(ResearchLogin, IsNotWrittenForAnAccountThatEndsWhileThePersonUnlocksTheKeyring) {
  connect();
  const auto item = owner();
  open("Update login…");
  keyring.lock();
  keyring.personHesitates(std::chrono::seconds(2));
  save("grace", "New-Pass-2");
  runUntil([&] { return keyring.allPromptsShown(); });
  ask("VelmorAuth", "signOut");
  isClosed();
  quit();
  keyring.restart();
  EXPECT_EQ(parseJson(keyring.secrets()[item]), parseJson(login("ada")));
}
