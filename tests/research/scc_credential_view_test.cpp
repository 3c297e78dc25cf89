/*
 * Drives the SCC login form without a window, by calling the handlers of its rows and comparing
 * the text they show. The form saves through a real credential store over a played keyring, so a
 * test can read back what was stored. Rows are looked up by id for each use, and `closed` tells
 * whether the form reported that it was done.
 */
#include "research/scc_credential_view.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/rows.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SccCredentialViewTest : public testing::Test {
 protected:
  SccCredentialViewTest() { await(accounts.activateAccount("ada")); }

  // The summary is read first because it decides the form: without a saved login it connects, with
  // one it updates. Opening again replaces the view and clears `closed`.
  void open() {
    const auto account = accounts.requireAccount();
    const auto saved = await(logins.summary(account));
    closed = false;
    view =
        std::make_unique<SCCCredentialView>(SCCCredentialView::Setup{.logins = logins,
                                                                     .account = account,
                                                                     .saved = saved,
                                                                     .redraw = [] {},
                                                                     .completed = [this] { closed = true; }});
  }
  void type(const std::string& username, const std::string& password) {
    rowNamed("settings-scc-username").onText(username);
    rowNamed("settings-scc-password").onText(password);
  }
  // The id must be in the tree, as the result is dereferenced unchecked. The row is a copy from
  // the current state, so a handler or `enabled` flag is as fresh as the call.
  Row rowNamed(const std::string& id) { return *find(view->rows(), id); }
  // Goes depth first, a row before its parts, and returns the first match.
  static std::optional<Row> find(const Row& row, const std::string& id) {
    if (row.id == id) return row;
    for (const Row& part : row.rows) {
      if (auto found = find(part, id)) return found;
    }
    return std::nullopt;
  }
  std::string shown() { return textOf({view->rows()}); }

  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  SCCCredentialStore logins{keys, accounts};
  bool closed = false;
  std::unique_ptr<SCCCredentialView> view;
};

}  // namespace

TEST_F(SccCredentialViewTest, ConnectsFirstAndUpdatesLater) {
  open();
  EXPECT_EQ(shown(), R"(Connect SCC Online
Your password is saved in this computer’s keyring.
SCC Online results are saved on this computer
Your SCC login stays in the keyring. Only a file you choose to upload goes to Documents.
Username
Password
[Cancel]
[Save securely]
)");
  rowNamed("scc-save").onPress();
  runReady();
  // The username is checked before the password, so the empty form complains of the name alone.
  // The line breaks in the sought text make sure that the message stands on a line of its own.
  EXPECT_NE(shown().find("\nEnter a valid SCC username.\n"), std::string::npos);
  type("ada", "");
  rowNamed("scc-save").onPress();
  runReady();
  EXPECT_NE(shown().find("\nEnter the SCC password when connecting or changing the username.\n"),
            std::string::npos);
  EXPECT_FALSE(closed);
  EXPECT_FALSE(rowNamed("settings-scc-username").onPress);  // The Return key leads on to the password.
  type("ada", "secret");
  // Pressing Return in the password row saves, as the button does.
  rowNamed("settings-scc-password").onPress();
  runReady();
  EXPECT_TRUE(closed);

  open();
  // The saved username is filled in, but of the password only the hint that a blank one keeps it.
  EXPECT_EQ(shown(), R"(Update SCC login
Your password is saved in this computer’s keyring.
SCC Online results are saved on this computer
Your SCC login stays in the keyring. Only a file you choose to upload goes to Documents.
Username
ada
New password
Leave the password blank to keep it. A different username requires its password.
[Cancel]
[Save securely]
)");
  EXPECT_EQ(rowNamed("settings-scc-password").placeholder, "Leave blank to keep the saved password");
}

TEST_F(SccCredentialViewTest, CanOnlyBeCancelledWhileItSaves) {
  open();
  type("ada", "secret");
  // Holds the save inside the keyring, so the rows can be examined while it is under way.
  keys.hold();
  rowNamed("scc-save").onPress();
  runReady();
  for (const auto* id : {"settings-scc-username", "settings-scc-password", "scc-save"}) {
    EXPECT_FALSE(rowNamed(id).enabled) << id;
  }
  rowNamed("scc-cancel").onPress();
  EXPECT_TRUE(closed);
  // The view is destroyed while its save still waits. Once the keyring goes on, no login may turn
  // up.
  view.reset();
  keys.release();
  runReady();
  EXPECT_FALSE(await(logins.load(accounts.requireAccount())));
}
