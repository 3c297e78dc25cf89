/*
 * Operates the Settings window and checks each change where it takes effect: in the page, the
 * vault, the keyring or after a restart. The fixture signs in and opens the window before each
 * test. Tests about the research login first call connectSCC, so that there is a saved one to
 * update, lock or remove. Some signing in and out is done past the window, to see whether it keeps
 * up.
 */
#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/picture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Ada is signed in and has opened the Settings window.
class Settings : public Journey {
 protected:
  Settings() {
    makeStill();
    start();
    signIn("ada@example.test");
    reads("Signed in");
    open();
  }

  // Uses the action of the running application, so start must have come first.
  static void open() {
    g_action_group_activate_action(G_ACTION_GROUP(g_application_get_default()), "settings", nullptr);
  }
  // This is whichever window is active at the moment. It has to be asked for before a sheet opens
  // over Settings, as one of the tests does.
  static GtkWindow* window() {
    return gtk_application_get_active_window(GTK_APPLICATION(g_application_get_default()));
  }
  void connectSCC() const {
    press("Connections");
    press("Connect SCC…");
    type("SCC username", "ada");
    type("SCC password", "Research-Pass-1");
    press("Save securely");
    sees("Login saved on this computer");
  }
  // An account without an entry gives an empty string, which the tests take to mean that no login
  // is saved.
  std::string saved() const {
    return keyring.secrets()[services().accounts.requireAccount().directoryName()];
  }
  // Asked of the vault itself and not read from the window. A budget of 5 * kGigabyte comes back
  // as 5.
  std::int64_t budget() const {
    return await(services().vault.run([](OfflineVault& files) { return files.status().budgetBytes; })) /
           kGigabyte;
  }
  std::string look() const { return inPage(page(), "return document.documentElement.dataset.appearance"); }
};

}  // namespace

TEST_F(Settings, AreChangedAndKept) {
  press("Appearance");
  choose("Dark");
  runUntil([&] { return look() == "dark"; });
  EXPECT_TRUE(adw_style_manager_get_dark(adw_style_manager_get_default()));
  press("Downloads");
  choose("5 GB");
  runUntil([&] { return budget() == 5; });

  press("Account");
  press("Change password…");
  type("Current password", "Sandbox-Pass-1");
  type("New password", "New-Pass-2");
  type("Confirm password", "New-Pass-2");
  press("Change password");
  sees("Your password has been changed.");
  press("Close");
  press("Profile…");
  sees("Account details");
  press("Done");

  press("Sign out…");
  press("Sign out");
  // Both invitations have to appear, and the next step starts the program anew.
  sees("Sign in to your Velmor.Law account.");
  sees("Sign in to manage your account.");

  restart();
  // Signing in with the new password shows that the service took it over. Appearance and budget
  // must have outlasted both the signing out and the restart.
  signIn("ada@example.test", "New-Pass-2");
  reads("Signed in");
  EXPECT_EQ(look(), "dark");
  EXPECT_EQ(budget(), 5);
}

TEST_F(Settings, BeginAtTheSectionThatWasAskedFor) {
  // The section is recognised by the name of the focused widget, such as
  // "settings-section-account". The window is looked up anew each time, since the test closes it
  // and has it opened again.
  const auto isAt = [](const std::string& section) {
    runUntil([&] {
      GtkWidget* focus = gtk_window_get_focus(window());
      return focus && gtk_widget_get_name(focus) == "settings-section-" + section;
    });
  };
  isAt("account");
  // The window is still open here, so it has to change its section; after the closing below, it
  // has to begin at another one.
  services().settings.window.show(settings_sections::kUpdates);
  isAt("updates");
  gtk_window_close(window());
  click("SCC Online login…");
  isAt("connections");
}

TEST_F(Settings, SayThatAFailedSignInEndedTheSession) {
  ask("VelmorAuth", "present");
  type("Email", "ada@example.test");
  type("Password", "Wrong-Pass-1");
  press("Sign in");
  sees("The email or password is incorrect.");
  // The attempt was made over a session that was still valid. Once the sheet is gone, Settings
  // must say that this session has ended too.
  press("Cancel");
  sees("Your session has ended. Sign in again to continue.");
  signIn("ada@example.test");
  reads("Signed in");
}

TEST_F(Settings, ConnectTheResearchSiteAndForgetIt) {
  connectSCC();
  // Made while Settings is still the active window, before the sheet opens over it.
  const SheetOver settings(Ref<GtkWindow>::keep(window()));
  press("Update login…");
  type("SCC username", "ada");
  // A sheet takes the input from all windows of its group.
  EXPECT_EQ(gtk_window_get_group(settings.sheet()), gtk_window_get_group(settings.window().get()));
  EXPECT_NE(gtk_window_get_group(settings.sheet()), gtk_window_get_group(sheet().window().get()));
  press("Save securely");
  choose("End the other session automatically");
  sees("This may sign out another device when SCC needs to end the previous session.");
  // The password was left blank when the login was updated, so the old one must still be there
  // beside the new choice.
  EXPECT_EQ(parseJson(saved()),
            Json({{"username", "ada"}, {"password", "Research-Pass-1"}, {"closePreviousSession", true}}));

  // Has the data for this account set up first; otherwise its absence at the end would show
  // nothing about disconnecting.
  services().researchSiteData.of(services().accounts.requireAccount().ownerId);
  press("Disconnect SCC…");
  press("Disconnect");
  runUntil([&] { return !seesNow("Disconnect SCC…"); });
  EXPECT_TRUE(seesNow("No login saved"));
  EXPECT_EQ(saved(), "");
  EXPECT_FALSE(services().researchSiteData.has(services().accounts.requireAccount().directoryName()));
}

TEST_F(Settings, NeverAskTheKeyringUnbidden) {
  connectSCC();
  keyring.lock();
  // Prompts are allowed and would be answered, so if the login is unavailable now, it is because
  // Settings didn't ask. The prompt may come once the person presses "Try again".
  OfflineKeychain::allowPrompt();
  keyring.personTypesPassword();
  open();
  sees("Saved login unavailable");
  EXPECT_FALSE(keyring.allPromptsShown());
  press("Try again");
  sees("Login saved on this computer");
  EXPECT_TRUE(keyring.allPromptsShown());
}

TEST_F(Settings, ShowNothingOfTheLastAccount) {
  connectSCC();
  const auto ada = services().accounts.requireAccount().directoryName();
  const auto before = saved();
  press("Update login…");
  type("SCC username", "grace");
  type("Leave blank to keep the saved password", "New-Pass-2");
  sandbox.ask("POST", "/users", {{"email", "nora@firm.test"}, {"password", "Pass-1"}, {"name", "Nora New"}});
  // Signing out goes through the page while the sheet still holds typed, unsaved input. Both the
  // sheet and the old username must vanish by themselves.
  ask("VelmorAuth", "signOut");
  runUntil([&] { return !seesNow("Update SCC login") && !seesNow("ada"); });
  signIn("nora@firm.test", "Pass-1");
  sees("No login saved");
  // What was typed must have reached neither the entry of the old account nor that of the new one.
  EXPECT_EQ(keyring.secrets()[ada], before);
  EXPECT_EQ(saved(), "");
}

TEST_F(Settings, LookRightInBothAppearances) {
  connectSCC();
  // Two appearances by five sections give ten pictures, from "settings-Account-light" to
  // "settings-Updates-dark".
  for (const auto& [look, chosen] : {std::pair("light", kLight), std::pair("dark", kDark)}) {
    services().appearance.setAppearance(chosen);
    for (const char* section : {"Account", "Appearance", "Connections", "Downloads", "Updates"}) {
      press(section);
      savePicture(window(), std::string("settings-") + section + "-" + look);
    }
  }
}
