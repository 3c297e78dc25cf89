/*
 * Exercises the account sheet from its opening to its end, with played services that answer when a
 * test tells them to. A test starts present() as a running call, turns the loop until the parent
 * window has a sheet, clicks submit and plays the answer, and only then awaits the call. The order
 * matters, because awaiting earlier would wait for an answer that the same test has yet to give.
 * The fixture's parent, services and presenter are shared by all calls within one test, so
 * overlapping calls meet in the same presenter.
 */
#include "auth/authentication_presenter.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "support/authentication_form.h"
#include "support/picture.h"
#include "support/played_sign_in_services.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class AuthenticationPresenterTest : public testing::Test {
 protected:
  AuthenticationPresenterTest() { makeStill(); }

  // The mode is captured by value, since the coroutine may go on after the caller's string, or the
  // temporary of the default argument, is gone.
  Running<NativeSessionSnapshot> present(const std::string& mode = "signIn") {
    return spawn([this, mode]() -> Task<NativeSessionSnapshot> {
      co_return co_await presenter.present(parent.window(), mode);
    });
  }
  // Waits for the sheet first, because present() has only started the call and there may be no
  // button to click yet.
  void signIn() {
    runUntil([&] { return parent.sheet() != nullptr; });
    AuthenticationForm(GTK_WIDGET(parent.sheet())).click("submit");
    services.answer(SignInServices::EmailProgress(kSession));
  }

  ParentWindow parent;
  PlayedSignInServices services;
  NativeAuthenticationPresenter presenter{services, [] {}};
};

}  // namespace

TEST_F(AuthenticationPresenterTest, GivesTheSessionAndClosesTheSheet) {
  const auto call = present();
  runUntil([&] { return parent.sheet() != nullptr; });
  EXPECT_STREQ(gtk_window_get_title(parent.sheet()), "Velmor.Law account");
  savePicture(parent.sheet(), "sign-in-sheet");
  // GTK puts the focus on the text widget inside an entry, so the test looks for an ancestor and
  // not for the entry itself.
  EXPECT_TRUE(gtk_widget_is_ancestor(gtk_root_get_focus(GTK_ROOT(parent.sheet())),
                                     AuthenticationForm(GTK_WIDGET(parent.sheet())).find("email")));
  signIn();
  EXPECT_EQ(await(call), kSession);
  EXPECT_EQ(parent.sheet(), nullptr);
}

TEST_F(AuthenticationPresenterTest, SaysThatThePasswordWasChanged) {
  const auto call = present("changePassword");
  runUntil([&] { return parent.sheet() != nullptr; });
  AuthenticationForm(GTK_WIDGET(parent.sheet())).click("submit");
  services.answer(kSession);
  EXPECT_EQ(await(call), kSession);
  // The call has already ended, and the parent's sheet is now the message dialog, which the test
  // closes itself.
  EXPECT_STREQ(adw_message_dialog_get_heading(ADW_MESSAGE_DIALOG(parent.sheet())),
               "Your password has been changed.");
  parent.closeSheet();
}

TEST_F(AuthenticationPresenterTest, EndsWhoeverClosesTheSheet) {
  const std::function<void()> ways[] = {[&] { parent.closeSheet(); }, [&] { presenter.cancel(); },
                                        [&] { parent.close(); }};
  for (const auto& close : ways) {
    const auto call = present("changePassword");
    runUntil([&] { return parent.sheet() != nullptr; });
    // Emptied in each round, so that a flow dropped in an earlier round can't satisfy the check
    // below.
    services.droppedFlow.clear();
    close();
    EXPECT_THROW(await(call), DesktopFailure);
    EXPECT_EQ(parent.sheet(), nullptr);
    EXPECT_NE(services.droppedFlow, "");
  }
}

TEST_F(AuthenticationPresenterTest, ShowsOneSheetAtATime) {
  const auto first = present();
  const auto second = present();
  EXPECT_THROW(await(second), NativeAuthFailure);
  signIn();
  EXPECT_EQ(await(first), kSession);
}

TEST_F(AuthenticationPresenterTest, TheEndOfAnEarlierSheetLeavesALaterOneAlone) {
  const auto earlier = present();
  runUntil([&] { return parent.sheet() != nullptr; });
  const auto later = present();  // Begins before the other's caller has learnt of the end.
  presenter.cancel();
  EXPECT_THROW(await(earlier), DesktopFailure);
  // Lets the work left over from the earlier sheet run, which is when it could wrongly end the
  // later call.
  runReady();
  EXPECT_FALSE(later.ended());
  signIn();
  EXPECT_EQ(await(later), kSession);
}
