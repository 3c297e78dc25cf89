/*
 * Drives the account window through its real GTK widgets, against a sandbox service and a clock
 * that moves only when a test turns it. The fixture signs an owner in and offers the steps of a
 * user: opening a section, pressing, typing and answering the closing question. `runUntil` waits
 * for something that depends on an answer, while `runReady` lets work that is already due take
 * place. Tests replace the sandbox's answers through `failing` and then look at labels, keyboard
 * focus, the session and the list of removed accounts.
 */
#include <gtest/gtest.h>

#include "account/account_presenter.h"
#include "core/identifiers.h"
#include "platform/crypto.h"
#include "support/account_journey.h"
#include "support/picture.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kCodeButton = "account-send-deletion-code";
constexpr auto kCode = "account-deletion-code";

/// Ada, who owns a firm with Grace and Mary, at her account window.
class AccountViewTest : public AccountJourney {
 protected:
  AccountViewTest() {
    makeStill();
    // The third member has to exist before the sign-in, so that the window has two colleagues to
    // offer.
    sandbox.ask("POST", "/users",
                {{"email", "mary@firm.test"}, {"password", "Pass-1"}, {"name", "Mary"}, {"firm", "member"}});
    (void)await(service->signIn("ada@example.test", "Sandbox-Pass-1", "form"));
    // Noted while the session exists, because the tests need the id after the account has been
    // signed out.
    ada = fence.authorization()->ownerId;
  }

  // Needs a signed-in session. A failed assertion leaves only this helper, not the test that
  // called it.
  void show(const std::string& section) {
    ASSERT_TRUE(presenter.present(section, parent.window(), *fence.authorization()));
    runReady();  // Until then nothing is loading yet.
    becomesIdle();
  }
  void hide() {
    presenter.close();
    runReady();
  }
  // The refresh button serves as the sign that loading has ended.
  void becomesIdle() const {
    runUntil([&] { return find("account-refresh") != nullptr; });
    runReady();  // The header is drawn before the rows.
  }

  /// None while it isn't shown.
  GtkWidget* find(const std::string& id) const {
    // Gives null without a sheet as well, so conditions can go on asking while the window opens or
    // closes.
    return parent.sheet() ? findWidget(GTK_WIDGET(parent.sheet()), isNamed(id)) : nullptr;
  }
  // Reads the first label inside the widget, which is where a button has its text. The widget must
  // be on screen.
  std::string textOn(const std::string& id) const {
    auto* label = findWidget(find(id), [](auto* widget) { return GTK_IS_LABEL(widget); });
    return gtk_label_get_text(GTK_LABEL(label));
  }
  // Waits for a label whose whole text is equal, so a message that merely contains these words
  // does not count.
  void sees(const std::string& text) const {
    runUntil([&] {
      return parent.sheet() && findWidget(GTK_WIDGET(parent.sheet()), [&](GtkWidget* widget) {
               return GTK_IS_LABEL(widget) && text == gtk_label_get_text(GTK_LABEL(widget));
             });
    });
  }
  void press(const std::string& id) const {
    // An emitted signal reaches its handlers even on an insensitive button. Without this wait a
    // test could press what a user cannot.
    runUntil([&] { return find(id) && gtk_widget_is_sensitive(find(id)); });
    g_signal_emit_by_name(find(id), "clicked");
    runReady();
  }
  bool isInSight(GtkWidget* widget) const {
    // The bounds are known only once the widget has been laid out.
    drawn(widget);
    graphene_rect_t place;
    // Only the height counts, and the widget must lie wholly inside. In a sheet 600 high, a field
    // that starts at 560 and is 50 high ends at 610 and is not in sight.
    return gtk_widget_compute_bounds(widget, GTK_WIDGET(parent.sheet()), &place) && place.origin.y > 0 &&
           place.origin.y + place.size.height <
               static_cast<float>(gtk_widget_get_height(GTK_WIDGET(parent.sheet())));
  }
  // The number is a position in the list, counted from 0. The tests use 1 and 2 for the two
  // colleagues.
  void chooseMember(guint number) const {
    runUntil([&] { return find("account-replacement"); });
    gtk_drop_down_set_selected(GTK_DROP_DOWN(find("account-replacement")), number);
    runReady();
  }
  // Replaces the whole text, so it also serves after a code that was refused. The field must be
  // shown already.
  void type(const std::string& text) const {
    gtk_editable_set_text(GTK_EDITABLE(find(kCode)), text.c_str());
    runReady();
  }
  void asksForACode() const {
    chooseMember(1);
    // An emitted signal does not move the focus as a real click would, so it is put on the button
    // first.
    gtk_widget_grab_focus(find(kCodeButton));
    press(kCodeButton);
    runUntil([&] { return find(kCode) != nullptr; });
    becomesIdle();
  }
  /// Presses the last button and answers the question it asks.
  void closeAccount() const {
    press("account-close");
    const SheetOver question(Ref<GtkWindow>::keep(parent.sheet()));
    // The question is a dialog of its own over the sheet, and it has to be there before it can be
    // answered.
    runUntil([&] { return question.sheet() != nullptr; });
    adw_message_dialog_response(ADW_MESSAGE_DIALOG(question.sheet()), "consent");
    runReady();
  }

  /// The sandbox's answer to requests for this action in place of its own.
  void failing(const std::string& action, Json answer) const {
    // The tests lift this with a DELETE on the same path before they want the sandbox's own
    // answers again.
    answer["at"] = "* https://api.velmor.test/" + action;
    sandbox.ask("POST", "/failures", answer);
  }

  std::string ada;
  // Declared before the presenter and therefore destroyed after it, so the window outlasts what is
  // shown over it.
  ParentWindow parent;
  NativeAccountPresenter presenter{
      {.account = {.http = api,
                   .fence = fence,
                   .clock = clock,
                   .signOut = [this](NativeAccountModel::Authorization session) -> Task<> {
                     // Signs out the session that was handed in, by its own owner and generation,
                     // and does not look up the current one.
                     co_await service->signOut(false, session.ownerId, session.generation);
                   }},
       .openOutside = [](const std::string&) { return true; }}};
};

}  // namespace

// Saves 14 pictures, seven sections in two looks, with names such as account-credits-dark. The
// test itself fails only if a section does not open or load.
TEST_F(AccountViewTest, ShowsEverySectionInBothAppearances) {
  for (const auto& [look, scheme] :
       {std::pair("light", ADW_COLOR_SCHEME_FORCE_LIGHT), std::pair("dark", ADW_COLOR_SCHEME_FORCE_DARK)}) {
    adw_style_manager_set_color_scheme(adw_style_manager_get_default(), scheme);
    for (const std::string section :
         {"account", "profile", "notifications", "subscriptions", "credits", "privacy", "deletion"}) {
      show(section);
      savePicture(parent.sheet(), "account-" + section + "-" + look);
      hide();
    }
  }
}

TEST_F(AccountViewTest, ClosesAnAccountWithACodeForTheColleagueWhoTakesOver) {
  show("deletion");
  // Nobody has been chosen to take over yet, so no code can be asked for.
  EXPECT_FALSE(gtk_widget_is_sensitive(find(kCodeButton)));
  asksForACode();

  GtkWidget* entry = find(kCode);
  // An entry passes the keyboard focus to the text widget inside it, so the focus is compared with
  // that one.
  GtkWidget* typing = GTK_WIDGET(gtk_editable_get_delegate(GTK_EDITABLE(entry)));
  runUntil([&] { return gtk_root_get_focus(GTK_ROOT(parent.sheet())) == typing; });
  EXPECT_TRUE(isInSight(typing));
  // Types one digit a second while the countdown redraws the button, from 60s at the first digit
  // to 55s at the sixth. The redrawing must not disturb the field.
  for (int digit = 1; digit <= 6; ++digit) {
    EXPECT_EQ(textOn(kCodeButton), "Resend in " + std::to_string(61 - digit) + "s");
    // Looked at before the digit goes in, so even five digits are not enough to close the account.
    EXPECT_FALSE(gtk_widget_is_sensitive(find("account-close")));
    // The insertion reports the new position but does not move the caret, hence the call after it.
    // If a redraw had reset the caret, the digits would end up in the wrong order below.
    int caret = gtk_editable_get_position(GTK_EDITABLE(entry));
    gtk_editable_insert_text(GTK_EDITABLE(entry), std::to_string(digit).c_str(), 1, &caret);
    gtk_editable_set_position(GTK_EDITABLE(entry), caret);
    clock.turn(1s);
    runReady();
  }
  // The same widget as before the six ticks, so the field was not rebuilt while someone typed.
  EXPECT_EQ(find(kCode), entry);
  EXPECT_STREQ(gtk_editable_get_text(GTK_EDITABLE(entry)), "123456");
  savePicture(parent.sheet(), "account-closing");
  // These digits are not the code that was sent, so the sandbox refuses them and the account
  // stays.
  closeAccount();
  sees("The code is incorrect or expired. Check it or request another.");

  gtk_widget_grab_focus(find("account-change-replacement"));
  press("account-change-replacement");
  sees("Your transfer selection changed. Request a new code.");
  runUntil([&] {
    return (gtk_widget_get_state_flags(find("account-replacement")) & GTK_STATE_FLAG_FOCUS_WITHIN) != 0;
  });
  // The code was meant for the earlier choice, so its field goes away with it.
  EXPECT_EQ(find(kCode), nullptr);
  chooseMember(2);
  // Only six seconds of the minute have passed. Choosing another colleague does not shorten the
  // wait.
  EXPECT_FALSE(gtk_widget_is_sensitive(find(kCodeButton)));
  clock.turn(60s);
  runReady();
  EXPECT_EQ(textOn(kCodeButton), "Email verification code");
  press(kCodeButton);
  runUntil([&] { return find(kCode) != nullptr; });
  type(sandbox.codeFor("ada@example.test"));
  closeAccount();
  runUntil([&] { return !removedAccounts.empty(); });
  // Removed accounts are listed by the hash of their owner id.
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(ada)});
  EXPECT_EQ(state(), "signedOut");
  EXPECT_EQ(parent.sheet(), nullptr);
}

// The service closes the account while its answer is held back, and the user signs out in between.
// What is kept of the account must still go once the answer arrives.
TEST_F(AccountViewTest, RemovesAClosedAccountWhoeverIsLeftToHearOfIt) {
  show("deletion");
  asksForACode();
  type(sandbox.codeFor("ada@example.test"));
  failing("profile?action=confirm-account-deletion", {{"held", true}});
  closeAccount();
  // The log shows 202, so the service has accepted the request although the window has not heard
  // of it.
  runUntil([&] { return sandbox.ask("GET", "/requests").back().at("status") == 202; });
  (void)await(signOut());
  runReady();
  EXPECT_EQ(parent.sheet(), nullptr);
  // Signing out alone removes nothing.
  EXPECT_TRUE(removedAccounts.empty());
  // Lets the held answer through, with neither window nor session left.
  sandbox.ask("DELETE", "/failures");
  runUntil([&] { return !removedAccounts.empty(); });
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(ada)});
}

TEST_F(AccountViewTest, SaysWhatWentWrongAndCanBeUsedAgainAtOnce) {
  struct Case {
    Json answer;
    std::string text;
  };
  const auto refused = [](int status, const Json& body) { return Json{{"status", status}, {"body", body}}; };
  const Json silence = {{"silence", true}};
  const std::string newTransfer =
      "Your firm details changed. Review the transfer options and request a new code.";
  // The third answer is a success by its status, but its expiry cannot be read as a time. It must
  // be treated like a failed request.
  const Case requests[] = {
      {refused(409, {{"code", "transfer_required"}}), newTransfer},
      {refused(500, {}), "Couldn’t send the code. Check your connection and try again."},
      {refused(200, {{"challengeId", "7"}, {"maskedEmail", "a"}, {"expiresAt", "soon"}}),
       "Couldn’t send the code. Check your connection and try again."},
      {silence, "Couldn’t send the code. Check your connection and try again."},
      {refused(429, {}), "Please wait a minute before requesting another code."},
  };
  const std::string unconfirmed =
      "We couldn’t confirm whether your account was closed. Check your inbox for a receipt. If none arrived, "
      "try again with the same code.";
  // The cases called unconfirmed leave open whether the account was closed, so their text must not
  // claim either. Each case but the last has to leave the code field usable, because the next
  // round types into it.
  const Case confirmations[] = {
      {refused(400, {}), "The code is incorrect or expired. Check it or request another."},
      {refused(503, {{"code", "account_disable_failed"}, {"retryable", true}}),
       "We couldn’t close your account. Try again with the same code before it expires."},
      {refused(202, {{"status", "accepted"}}), unconfirmed},
      {refused(200, {{"status", "accepted"}, {"requestId", newUuid()}}), unconfirmed},
      {silence, unconfirmed},
      {refused(409, {{"code", "transfer_invalid"}}), newTransfer},
  };
  const auto answered = [&](const Case& one) {
    if (one.answer == silence) {
      // A null status means that the request has arrived and is unanswered. The clock may be
      // turned only then, or the time would pass before the wait for the answer began.
      const auto asked = [&] { return sandbox.ask("GET", "/requests").back().at("status").is_null(); };
      runUntil(asked);
      clock.turn(25s);
    }
    sees(one.text);
    // The window must be ready for another try before the next case starts.
    becomesIdle();
    sandbox.ask("DELETE", "/failures");
  };

  show("deletion");
  for (const auto& one : requests) {
    failing("profile?action=request-account-deletion", one.answer);
    chooseMember(1);
    press(kCodeButton);
    answered(one);
  }
  // The last request was answered with 429, after which the window makes the user wait a minute.
  clock.turn(60s);
  runReady();
  asksForACode();
  for (const auto& one : confirmations) {
    // Any six digits will do, since the answer is fixed in advance.
    type("000000");
    failing("profile?action=confirm-account-deletion", one.answer);
    closeAccount();
    answered(one);
  }
  // Not even an unclear answer may count as a closed account.
  EXPECT_TRUE(removedAccounts.empty());
}

TEST_F(AccountViewTest, LeadsTheKeyboardIntoASectionAndBackToItsRow) {
  // Waits for the focus and not just for the widget, which can be there earlier.
  const auto goesOnAt = [&](const std::string& id) {
    runUntil([&] { return find(id) && gtk_root_get_focus(GTK_ROOT(parent.sheet())) == find(id); });
  };
  show("account");
  for (const std::string section : {"Profile", "Usage & billing", "AI credits", "Notifications"}) {
    gtk_widget_grab_focus(find("account-open-" + section));
    press("account-open-" + section);
    goesOnAt("account-back");
    becomesIdle();
    // Asked again after loading, because drawing the rows must not take the focus away from the
    // button.
    goesOnAt("account-back");
    press("account-back");
    goesOnAt("account-open-" + section);
    becomesIdle();
  }
}

TEST_F(AccountViewTest, LeadsFromDataSharingToTheProfileThatHasIt) {
  show("privacy");
  press("account-back");
  // The section was opened directly, so there is no row to go back to. The focus goes to the
  // profile row instead.
  runUntil([&] {
    GtkWidget* profile = find("account-open-Profile");
    return profile && gtk_root_get_focus(GTK_ROOT(parent.sheet())) == profile;
  });
}

TEST_F(AccountViewTest, TellsOfANewNameOnceTheTokensHaveIt) {
  std::string name;
  // Reads the name at the moment of the notice. If the notice came before the tokens had the new
  // name, the old one would be caught here and the comparison below would fail.
  const auto changes = observe<AccountChanged>(
      [&](const auto&) { name = service->userAttributes().at("attributes").at("name"); });
  show("profile");
  // Only the given name is changed, so the family name must come through from the profile.
  gtk_editable_set_text(GTK_EDITABLE(find("account-given-name")), "Augusta");
  runReady();
  press("account-save-name");
  runUntil([&] { return !name.empty(); });
  EXPECT_EQ(name, "Augusta Lovelace");
}

TEST_F(AccountViewTest, StaysOnTheOverviewWhenBackIsPressedTwiceAtOnce) {
  show("profile");
  // Emitted directly, because `press` would run the work that is due between the two. The second
  // must arrive while the first is still under way.
  for (int i = 0; i < 2; ++i) g_signal_emit_by_name(find("account-back"), "clicked");
  becomesIdle();
  sees("Account");
}

TEST_F(AccountViewTest, TakesAPressOnASectionThatIsBeingLeft) {
  show("profile");
  // The second button belongs to the section that is being left, and its press must not stop the
  // way back or open anything.
  for (const auto* id : {"account-back", "account-edit-phone"}) g_signal_emit_by_name(find(id), "clicked");
  becomesIdle();
  sees("Account");
}

TEST_F(AccountViewTest, IsNotReplacedByOneOverAnotherWindow) {
  show("profile");
  const auto* open = parent.sheet();
  const ParentWindow settings;
  // An open window is not moved to another parent. The caller learns from the result that nothing
  // was shown.
  EXPECT_FALSE(presenter.present("deletion", settings.window(), *fence.authorization()));
  runReady();
  EXPECT_EQ(parent.sheet(), open);
  EXPECT_EQ(settings.sheet(), nullptr);
}

TEST_F(AccountViewTest, LeadsOutOfABindingConflictThroughSigningIn) {
  show("account");
  failing("profile", {{"status", 409}, {"body", {{"code", "account_binding_conflict"}}}});
  press("account-refresh");
  sees("Use your original sign-in method");
  // There is nothing to go back to in this state, and signing in another way is the one step
  // offered.
  EXPECT_EQ(find("account-back"), nullptr);
  savePicture(parent.sheet(), "account-conflict");
  press("account-switch");
  runUntil([&] { return parent.sheet() == nullptr; });
  EXPECT_EQ(state(), "signedOut");
}

TEST_F(AccountViewTest, ShowsWhatTheServiceSaysLetterByLetterOrNotAtAll) {
  // Read as markup, the label would not give these letters back, so the comparison shows that the
  // name is used as plain text.
  failing("profile",
          {{"status", 200}, {"body", {{"email", "a@b"}, {"organization", {{"name", "<b>A & B</b>"}}}}}});
  show("profile");
  sees("<b>A & B</b>");
  sandbox.ask("DELETE", "/failures");
  // The status is a success but the email is a number. The profile is then refused as a whole
  // instead of being shown in part.
  failing("profile", {{"status", 200}, {"body", {{"email", 7}}}});
  press("account-refresh");
  sees("Couldn’t load your profile.");
  EXPECT_EQ(find("account-name"), nullptr);
  sandbox.ask("DELETE", "/failures");
  // The failed load must not be final: the same button brings the profile back once the service
  // answers properly.
  press("account-refresh");
  sees("Lovelace & Hopper");
}
