/*
 * Drives the sign-in view in a window the way a person would: typing, pasting, pressing Return and
 * clicking, then looking at focus, layout and what the services were asked. The view and the test
 * share one flow, so a test can either work through the widgets or move the flow to a step with
 * go(). A request stays open until the test answers it or lets it fail, which gives time to look
 * at the busy state in between. Sizes and positions hold only after layout, so tests that resize
 * the window wait for the new height first.
 */
#include "auth/authentication_view.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include "core/clock.h"
#include "identity/ui_error.h"
#include "support/authentication_form.h"
#include "support/picture.h"
#include "support/played_sign_in_services.h"

using namespace velmor;
using namespace velmor::test;
using enum NativeAuthenticationForm::Step;

namespace {

class AuthenticationViewTest : public testing::Test {
 protected:
  AuthenticationViewTest() {
    makeStill();
    gtk_window_set_default_size(window.get(), 850, 900);
    GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_box_append(GTK_BOX(column), adw_header_bar_new());
    gtk_widget_set_vexpand(view->widget(), TRUE);
    gtk_box_append(GTK_BOX(column), view->widget());
    adw_window_set_content(ADW_WINDOW(window.get()), column);
    gtk_window_present(window.get());
    drawn(view->widget());
  }
  // GTK keeps its own reference to a toplevel window, so it has to be destroyed explicitly. This
  // body runs before the members go, while the view and the flow still exist.
  ~AuthenticationViewTest() override { gtk_window_destroy(window.get()); }

  /// The name of the entry where typing goes.
  std::string focus() const {
    // The focus is on a widget inside the entry, so this climbs the parents until it meets an
    // entry, and gives an empty text if there is none.
    GtkWidget* widget = gtk_root_get_focus(GTK_ROOT(window.get()));
    while (widget && !GTK_IS_ENTRY(widget) && !GTK_IS_PASSWORD_ENTRY(widget)) {
      widget = gtk_widget_get_parent(widget);
    }
    // sizeof counts the closing zero, so 12 characters are dropped: the eleven of the prefix and
    // one separator. A focused entry with a name shorter than that would make substr() throw.
    return widget ? std::string(gtk_widget_get_name(widget)).substr(sizeof("native-auth")) : "";
  }
  /// Distance of a widget from the top of the view.
  double top(const char* name) const {
    // Bounds come from the last layout, so the view is drawn before they are read.
    drawn(view->widget());
    graphene_rect_t place;
    EXPECT_TRUE(gtk_widget_compute_bounds(form.find(name), view->widget(), &place));
    return place.origin.y;
  }

  PlayedSignInServices services;
  // Members are initialised in the order of their declaration, so this sets up the library before
  // the window and the view below create widgets. Moving it down would break that.
  const bool ready = (adw_init(), true);
  Ref<GtkWindow> window = Ref<GtkWindow>::keep(GTK_WINDOW(adw_window_new()));
  std::shared_ptr<NativeAuthenticationFlow> flow =
      std::make_shared<NativeAuthenticationFlow>(services, "signIn", [](const auto&) {});
  std::unique_ptr<NativeAuthenticationView> view = std::make_unique<NativeAuthenticationView>(flow);
  AuthenticationForm form{view->widget()};
};

}  // namespace

TEST_F(AuthenticationViewTest, ShowsEveryStepInBothAppearances) {
  const std::pair<NativeAuthenticationForm::Step, const char*> steps[] = {
      {signIn, "password"},      {signUp, "name"},
      {confirmSignUp, "code"},   {recover, "email"},
      {confirmRecovery, "code"}, {challenge, "code"},
      {newPassword, "password"}, {changePassword, "current-password"},
  };
  for (const auto& [look, scheme] :
       {std::pair("light", ADW_COLOR_SCHEME_FORCE_LIGHT), std::pair("dark", ADW_COLOR_SCHEME_FORCE_DARK)}) {
    adw_style_manager_set_color_scheme(adw_style_manager_get_default(), scheme);
    // The count starts again for each appearance, so the first pictures are "sign-in-1-light" and
    // "sign-in-1-dark".
    int number = 0;
    flow->form().email = "ada.lovelace@firm.example";
    for (const auto& [step, first] : steps) {
      flow->go(step);
      EXPECT_EQ(focus(), first);
      savePicture(window.get(), "sign-in-" + std::to_string(++number) + "-" + look);
    }
  }
}

TEST_F(AuthenticationViewTest, GivesTheFlowWhatIsTypedAndShowsWhatItClears) {
  form.type("email", " ada@firm.test ");
  form.type("password", "secret");
  form.pressReturnIn("password");
  // The email loses the spaces at its ends on the way to the services.
  EXPECT_EQ(services.asked(), "signIn ada@firm.test secret");
  // The answer asks for a new password, which brings up the next step. The old "secret" must be
  // gone from the entry by then, or it would be mixed up with the new one.
  services.answer(SignInServices::EmailProgress(
      NativeAuthChallenge{.name = "NEW_PASSWORD_REQUIRED", .requiredAttributes = {"given_name"}}));
  for (const auto* entry : {"password", "confirm-password"}) {
    EXPECT_STREQ(gtk_editable_get_text(GTK_EDITABLE(form.find(entry))), "");
    form.type(entry, "new secret");
  }
  form.type("attribute-given_name", "Ada");
  savePicture(window.get(), "sign-in-attributes");
  form.click("submit");
  // The repeated password is not passed on, and the attribute goes out under its raw name.
  EXPECT_EQ(services.asked(), "confirmSignIn new secret given_name=Ada");
}

TEST_F(AuthenticationViewTest, TakesWhatIsPastedWithoutTheEndsOfItsLine) {
  gdk_clipboard_set_text(gtk_widget_get_clipboard(view->widget()), "\nada@firm.test\n");
  for (const auto* name : {"email", "password"}) {
    // The paste signal belongs to the text widget inside the entry, so it is sent to the delegate
    // and not to the entry.
    auto* entry = gtk_editable_get_delegate(GTK_EDITABLE(form.find(name)));
    g_signal_emit_by_name(entry, "paste-clipboard");
    // The clipboard is read asynchronously, so the text arrives only after some turns of the loop.
    runUntil([&] { return *gtk_editable_get_text(entry) != 0; });
    EXPECT_STREQ(gtk_editable_get_text(entry), "ada@firm.test");
  }
}

TEST_F(AuthenticationViewTest, AsksAProviderOverItsOwnWindow) {
  form.click("google");
  EXPECT_EQ(services.asked(), "Google");
  EXPECT_EQ(services.over.get(), window.get());
}

TEST_F(AuthenticationViewTest, CanBeUsedAgainAtOnceAfterAFailure) {
  form.type("email", "ada@firm.test");
  form.type("password", "wrong");
  // Height and position are taken before the request, so that the busy state and the failure can
  // be compared with them: neither may shift the button.
  const auto height = gtk_widget_get_height(form.find("submit"));
  const double place = top("submit");
  form.pressReturnIn("password");
  savePicture(window.get(), "sign-in-busy");
  EXPECT_FALSE(gtk_widget_is_sensitive(form.find("email")));
  EXPECT_EQ(gtk_widget_get_height(form.find("submit")), height);
  // The link to the terms still works while the entries are locked and the sign-in is unanswered.
  form.click("terms");
  EXPECT_EQ(services.asked(), "open https://app.velmor.test/legal/evaluation-terms");

  services.fail(NativeAuthUIError("NotAuthorizedException"));
  EXPECT_EQ(form.message(), "The email or password is incorrect.");
  EXPECT_EQ(top("submit"), place);
  // The focus is back in the password entry with its text kept, so that Return alone sends the
  // same request again, as the last two lines show.
  EXPECT_EQ(focus(), "password");
  savePicture(window.get(), "sign-in-refused");
  form.pressReturnIn("password");
  EXPECT_EQ(services.asked(), "signIn ada@firm.test wrong");
}

TEST_F(AuthenticationViewTest, LeadsToTheEntryThatWasRefused) {
  flow->go(changePassword);
  // Typed once for all three rounds, so the entries have to keep their text when a request is
  // refused.
  for (const char* entry : {"current-password", "password", "confirm-password"}) form.type(entry, "secret");
  // The first two codes lead to the entry they concern. The third concerns none, and the focus is
  // expected where Return was pressed.
  for (const auto& [refusal, entry] : {std::pair("InvalidPasswordException", "password"),
                                       {"CurrentPasswordIncorrect", "current-password"},
                                       {"TooManyRequestsException", "confirm-password"}}) {
    form.pressReturnIn("confirm-password");
    services.fail(NativeAuthUIError(refusal));
    EXPECT_EQ(focus(), entry);
  }
}

TEST_F(AuthenticationViewTest, BringsAMessageIntoASmallWindow) {
  gtk_window_set_default_size(window.get(), 850, 600);
  // A new default size takes effect only with a later layout, so the test waits until the view has
  // really shrunk.
  runUntil([&] { return gtk_widget_get_height(view->widget()) < 600; });
  form.pressReturnIn("email");
  services.fail(NativeAuthUIError("TooManyRequestsException"));
  const double place = top("message");
  // Together the two checks say that the message lies wholly inside the view, from its top edge to
  // its bottom edge.
  EXPECT_GT(place, 0);
  EXPECT_LE(place + gtk_widget_get_height(form.find("message")), gtk_widget_get_height(view->widget()));
  savePicture(window.get(), "sign-in-small");
}

TEST_F(AuthenticationViewTest, BringsAMessageIntoViewBelowTheEntryThatHasTheFocus) {
  gtk_widget_set_visible(GTK_WIDGET(window.get()), FALSE);
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", TRUE, nullptr);
  gtk_window_present(window.get());
  gtk_window_set_default_size(window.get(), 850, 600);
  runUntil([&] { return gtk_widget_get_height(view->widget()) < 600; });
  form.click("signup");
  // Each entry gets its own name as text, so the two passwords differ. The message then appears
  // without any answer being played by the services.
  for (const char* entry : {"name", "email", "password", "confirm-password"}) form.type(entry, entry);
  form.pressReturnIn("confirm-password");
  const auto isSeen = [&] {
    return top("message") + gtk_widget_get_height(form.find("message")) <=
           gtk_widget_get_height(view->widget());
  };
  runUntil(isSeen);
  // Waits half a second of real time after the message first came into view, because a scroll
  // still in motion could carry it out again.
  await(Clock::system().sleep(std::chrono::milliseconds(500)));
  EXPECT_TRUE(isSeen());
}

TEST_F(AuthenticationViewTest, BreaksALongAddress) {
  const auto narrowest = [&] {
    int least = 0;
    // Asks for the smallest width the view can take at any height. An address that could not be
    // broken would raise it.
    gtk_widget_measure(view->widget(), GTK_ORIENTATION_HORIZONTAL, -1, &least, nullptr, nullptr, nullptr);
    return least;
  };
  const int usual = narrowest();
  flow->form().email = "maximiliane.wolkenstein.trostburg@rechtsanwaltskanzlei.wolkensteinpartner.example";
  flow->go(confirmSignUp);
  savePicture(window.get(), "sign-in-long-address");
  EXPECT_EQ(narrowest(), usual);
}

TEST_F(AuthenticationViewTest, MayGoAsSoonAsTheSessionArrives) {
  std::unique_ptr<DesktopAuthenticationView> screens;
  // The callback destroys the very view that is reporting the session. The pointer is declared
  // beforehand so that the callback can reach it, and the view must not touch itself once the
  // callback has returned.
  screens = std::make_unique<DesktopAuthenticationView>(services, "signIn", [&](auto&) { screens.reset(); });
  AuthenticationForm(screens->widget()).click("submit");
  services.answer(SignInServices::EmailProgress(kSession));
  EXPECT_EQ(screens, nullptr);
}
