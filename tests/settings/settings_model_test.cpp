/*
 * Tests the settings model together with the pages that show it, as text. A test changes one of
 * the fixture's collaborators, such as the keyring, the network or the update status, calls the
 * model where it has to look again, and runs the loop until the state has caught up. Several tests
 * switch accounts or hold back an answer on purpose, because results that arrive late must not
 * reach the wrong person.
 */
#include "settings/settings_model.h"

#include <adwaita.h>

#include "desktop/desktop_preferences.h"
#include "settings/settings_pages.h"
#include "support/rows.h"
#include "support/session_fixture.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// The settings over a real session and vault, with a keyring of its own for the research site's logins.
class SettingsModel : public SessionTest {
 protected:
  SettingsModel() {
    adw_init();  // For the appearance.
    model->start();
  }
  // Closed before the members go, since the model's callbacks capture this fixture and read its
  // fields.
  ~SettingsModel() override { model->close(); }

  // Signing in is not enough: the model hears of the session later, so this waits until it shows
  // the person's name.
  void enter(const std::string& person) {
    await(signIn(person));
    runUntil([&] { return model->session() && model->state().username == person + "@velmor.test"; });
  }
  std::string page(const DesktopSettingsSection& section) { return textOf(pages.rows(section)); }

  Isolated<OfflineVault> vault{std::make_unique<OfflineVault>(folder.path() / "vault", *accounts)};
  NetworkState network;
  PlayedKeyStore loginKeys;
  SCCCredentialStore logins{loginKeys, *accounts};
  bool hasProfile = false;
  Json updateStatus = {{"state", "embedded"}};
  // One entry for each update check that was started. The check runs until the test resolves its
  // entry.
  std::vector<Completion<>> checks;
  // Stands below the collaborators because it is built from them, and above the pages, which are
  // built from it.
  const std::shared_ptr<DesktopSettingsModel> model =
      std::make_shared<DesktopSettingsModel>(DesktopSettingsModel::Collaborators{
          .auth = *service,
          .fence = fence,
          .accounts = *accounts,
          .vault = vault,
          .network = network,
          .logins = logins,
          .quietLogins = logins,
          .hasSCCProfile = [this](const auto&) { return hasProfile; },
          .disconnectSCC = [this](OfflineAccount account) -> Task<> { co_await logins.remove(account); },
          .manualUpdates = ManualUpdates{.status = [this] { return updateStatus; },
                                         .check = [this](auto) -> Task<> {
                                           // A copy, not a reference: a second check may make the
                                           // vector grow while the first still waits.
                                           const auto end = checks.emplace_back();
                                           co_await end.wait();
                                         }},
          .clock = Clock::system()});
  DesktopPreferences appearance{*preferences};
  const DesktopSettingsPages pages{.model = *model, .appearance = appearance};
};

}  // namespace

TEST_F(SettingsModel, KeepsUpWithDownloadsWithoutHoldingAnythingUp) {
  Held<> downloads;
  // Up to a hundred notices a second, in a loop that has no end of its own.
  downloads = spawn([]() -> Task<> {
    while (true) {
      notify(OfflineJobChanged{});
      co_await Clock::system().sleep(10ms);
    }
  });
  enter("anna");
  // Made after the sign-in, so that its time is not measured.
  Stalls stalls;
  for (const std::int64_t budget : {5, 10, 20}) {
    const auto account = accounts->requireAccount();
    // The budget is changed in the vault and not through the model, which has to notice it amid
    // the stream of notices.
    await(vault.run([&](OfflineVault& files) { return files.setBudget(budget, account); }));
    runUntil([&] { return model->state().budgetGB == budget; });
  }
  EXPECT_LT(stalls.longest(), 300ms) << "with sanitizers, and other tests beside it";
}

TEST_F(SettingsModel, NeverShowsOneAccountsLoginUnderAnothersName) {
  enter("anna");
  await(logins.save({"anna-at-scc", "secret"}, accounts->requireAccount()));
  runUntil([&] { return model->state().summary.has_value(); });
  bool wentAway = false;
  model->listen({.changed =
                     [&] {
                       // Checked at each change: as soon as the name is no longer Anna's, a
                       // summary in the state would be her login under another name.
                       const auto& state = model->state();
                       if (state.summary) EXPECT_EQ(state.username, "anna@velmor.test");
                     },
                 .accountLeft = [&] { wentAway = true; }});
  // Stops the next reading of the keyring halfway, so that Anna's login arrives when she has
  // already left.
  loginKeys.hold();
  model->refresh();
  // The accounts may be switched only once the refresh has reached the keyring, or no old reading
  // would be pending.
  runUntil([&] { return loginKeys.calls.back().starts_with("load") && loginKeys.calls.size() > 3; });
  await(signOut());
  // Not enter(), which would wait for the model while the keyring is still held.
  await(signIn("bert"));
  loginKeys.release();
  runUntil([&] { return model->state().username == "bert@velmor.test"; });
  EXPECT_TRUE(wentAway);
  // Bert has saved no login, so a summary here could only be Anna's.
  EXPECT_FALSE(model->state().summary);
}

TEST_F(SettingsModel, SaysWhatItKnowsOfTheResearchLogin) {
  using settings_sections::kConnections;
  EXPECT_NE(page(kConnections).find("Sign in to Velmor.Law"), std::string::npos);
  enter("anna");
  // In this text, square brackets stand for a button that can be pressed and parentheses for one
  // that can't.
  EXPECT_NE(page(kConnections)
                .find("No login saved\nUsername\nNot saved\n--\nPassword\nNot saved\n[Connect SCC…]\nYour"),
            std::string::npos)
      << page(kConnections);

  // A login that can't be read is not shown as missing: connecting is barred, while trying again
  // and disconnecting are offered.
  loginKeys.refusesReading = true;
  model->refresh();
  runUntil([&] { return model->state().credentialError.has_value(); });
  EXPECT_NE(
      page(kConnections)
          .find("Saved login unavailable\nThe saved SCC login could not be read. Unlock your keyring and "
                "try again.\n"
                "[Try again]\nUsername\nUnavailable\n--\nPassword\nUnavailable\n(Connect "
                "SCC…)\n[Disconnect SCC…]"),
      std::string::npos)
      << page(kConnections);

  loginKeys.refusesReading = false;
  model->retryLogin();
  runUntil([&] { return !model->state().credentialError; });
  // No login is saved at this point, and the choice ends in a message.
  model->setClosePreviousSession(true);
  runUntil([&] { return model->state().message.has_value(); });
  EXPECT_EQ(model->state().message, "The SCC session preference could not be saved. Try again.");

  const auto account = accounts->requireAccount();
  // The keyring answers this time, but with bytes that are no login. That is an error as well, and
  // disconnecting clears it by removing the entry.
  loginKeys.items[account.directoryName()] = bytesOf("damaged");
  model->refresh();
  runUntil([&] { return model->state().credentialError.has_value(); });
  model->disconnectSCC();
  runUntil([&] { return !model->state().credentialError; });
  EXPECT_NE(page(kConnections).find("[Connect SCC…]\nYour"), std::string::npos) << page(kConnections);
  // A browser profile alone is enough to offer disconnecting, even without a saved login.
  hasProfile = true;
  model->refresh();
  runUntil([&] { return page(kConnections).find("[Connect SCC…]\n[Disconnect SCC…]") != std::string::npos; });
}

TEST_F(SettingsModel, SaysHowUpdatesStand) {
  using settings_sections::kUpdates;
  // Compares the end of the page, so the sentence must stand directly above the two buttons.
  const auto says = [&](const std::string& text, bool mayCheck) {
    const auto buttons =
        std::string(mayCheck ? "[Check for Updates…]" : "(Check for Updates…)") + "\n[Device approval…]\n";
    const auto shown = page(kUpdates);
    EXPECT_TRUE(shown.ends_with("\n" + text + "\n" + buttons)) << text << " is not in:\n" << shown;
  };
  // Both the session and the network are missing here; the request to sign in goes first.
  network.set(false);
  says("Sign in to check for application updates.", false);
  enter("anna");
  says("Connect to the internet to check for application updates.", false);
  network.set(true);
  // A staged release outweighs the reason beside it, so a failed check doesn't hide an update that
  // is ready. An empty reason counts as none.
  const std::pair<Json, std::string> known[] = {
      {{{"state", "embedded"}}, "Using the version included with this app."},
      {{{"state", "downloading"}}, "Downloading an application update…"},
      {{{"state", "available"}, {"stagedRelease", "1"}, {"reason", "transport"}},
       "An update is ready. Quit and reopen Velmor.Law to use it."},
      {{{"state", "current"}, {"reason", ""}}, "The current application is ready."},
      {{{"state", "available"}, {"reason", "capacity"}},
       "There is not enough space to download the application update."},
      {{{"state", "available"}, {"reason", "signature"}},
       "The application update could not be verified. Your current application remains available."},
      {{{"state", "available"}, {"reason", "incompatible"}},
       "There is no update for this version of the application."},
      {{{"state", "available"}, {"reason", "transport"}},
       "The update check could not finish. Try again later."},
      {{{"state", "available"}, {"reason", "transient"}},
       "The update check could not finish. Try again later."}};
  for (const auto& [status, text] : known) {
    // Needs no refresh, as the page shows the new status the next time it is built.
    updateStatus = status;
    says(text, true);
  }
}

TEST_F(SettingsModel, SaysWhenTheThemeCannotBeStored) {
  const auto chooseDark = [&] {
    // The row is found by its position on the page, and 2 is the place of the dark theme among the
    // choices.
    pages.rows(settings_sections::kAppearance).back().rows.front().rows.back().onChoose(2);
  };
  // As on a full disk.
  std::filesystem::create_directories(folder.path() / "preferences.json/taken");
  // A folder that isn't empty stands where the file belongs, so storing fails and the old choice
  // has to remain in force.
  chooseDark();
  EXPECT_EQ(model->state().message, "The change could not be made. Try again.");
  EXPECT_EQ(appearance.appearance(), kFollowSystem);

  std::filesystem::remove_all(folder.path() / "preferences.json");
  // The same choice now succeeds and also takes the earlier message away.
  chooseDark();
  EXPECT_EQ(model->state().message, std::nullopt);
  EXPECT_EQ(appearance.appearance(), kDark);
}

TEST_F(SettingsModel, ChecksForUpdatesOnceAtATimeAndForOneAccount) {
  // Nobody is signed in yet, so this starts no check. Of the two calls after the sign-in, the
  // second finds the first still running.
  model->checkForUpdates();
  enter("anna");
  model->checkForUpdates();
  model->checkForUpdates();
  runUntil([&] { return checks.size() == 1; });
  await(signOut());
  enter("bert");
  // Anna's check is still waiting, but it must not look like Bert's.
  EXPECT_FALSE(model->state().checkingUpdates);
  model->checkForUpdates();
  runUntil([&] { return checks.size() == 2; });
  // The late end of Anna's check must leave Bert's marked as running; only the end of his own
  // clears it.
  checks[0].resolve();
  runReady();
  EXPECT_TRUE(model->state().checkingUpdates);
  checks[1].resolve();
  runUntil([&] { return !model->state().checkingUpdates; });
}
