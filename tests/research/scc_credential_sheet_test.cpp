/*
 * Opens the sheet for the SCC login on a real parent window and works it as a person would. The
 * first test takes pictures of it in light and dark, without and with a saved login. The second
 * closes it while a save is under way and changes the account while it is open. Signals are
 * handled by the main loop, so the tests run it before they look at the result.
 */
#include "research/scc_credential_sheet.h"

#include <gtest/gtest.h>

#include "support/picture.h"
#include "support/played_key_store.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

TEST(SccCredentialSheet, ShowsItselfInBothAppearances) {
  makeStill();
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts(keys);
  await(accounts.activateAccount("ada"));
  const auto ada = accounts.requireAccount();
  SCCCredentialStore logins(keys, accounts);
  const ParentWindow parent;
  SCCCredentialSheet sheet(logins, accounts);

  for (const bool isUpdate : {false, true}) {
    // From here on summary() finds a login, so the sheet opens to update it and not to connect for
    // the first time.
    if (isUpdate) await(logins.save("ada.lovelace@firm.test", "secret", false, ada));
    for (const auto& [look, scheme] :
         {std::pair("light", ADW_COLOR_SCHEME_FORCE_LIGHT), std::pair("dark", ADW_COLOR_SCHEME_FORCE_DARK)}) {
      adw_style_manager_set_color_scheme(adw_style_manager_get_default(), scheme);
      const auto saved = await(logins.summary(ada));
      ASSERT_TRUE(sheet.present(parent.window(), ada, saved));
      ASSERT_TRUE(sheet.present(parent.window(), ada, saved)) << "it is still open";
      auto* window = GTK_WIDGET(parent.sheet());
      // The picture is taken after the name has been changed and Save pressed, and so shows the
      // sheet's answer to that.
      gtk_editable_set_text(GTK_EDITABLE(named(window, "settings-scc-username")), "grace");
      g_signal_emit_by_name(named(window, "scc-save"), "clicked");
      runReady();
      savePicture(parent.sheet(), std::string(isUpdate ? "research-update-" : "research-connect-") + look);
      parent.pressEscape();
      // The same sheet is presented again in the next round, so it must be gone first, or the old
      // one would still be open.
      runUntil([&] { return parent.sheet() == nullptr; });
    }
  }
}

TEST(SccCredentialSheet, ClosesWhileItSavesAndWithItsAccount) {
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts(keys);
  await(accounts.activateAccount("ada"));
  SCCCredentialStore logins(keys, accounts);
  const ParentWindow parent;
  SCCCredentialSheet sheet(logins, accounts);
  // The news of Ada's own beginning is still on its way.
  const auto open = [&] { return sheet.present(parent.window(), accounts.requireAccount(), std::nullopt); };
  ASSERT_TRUE(open());
  // Return and Escape in quick succession: the refusal comes when the sheet is gone.
  g_signal_emit_by_name(named(GTK_WIDGET(parent.sheet()), "scc-save"), "clicked");
  parent.pressEscape();
  runReady();
  ASSERT_TRUE(open());
  runReady();
  // Neither the late refusal of the first save nor the news of Ada's own sign-in may close the
  // sheet that was opened anew.
  ASSERT_NE(parent.sheet(), nullptr);
  // The sheet belongs to Ada's account, so it must close by itself when another account takes
  // over.
  await(accounts.activateAccount("grace"));
  runUntil([&] { return parent.sheet() == nullptr; });
}
