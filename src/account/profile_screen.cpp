/*
 * Lets the person change their given name and verify a phone number, and links to privacy and
 * deletion. The model holds what the service knows, while this screen holds what is being typed,
 * so that redrawing doesn't lose it. The phone card moves through three steps: a button, the
 * number editor, then the code editor once a code was sent. `editingPhone_` and `sentCode_` decide
 * which one rows() draws.
 */
#include "account/account_rows.h"
#include "account/account_screens.h"
#include "core/text.h"
#include "core/typed_code.h"

namespace velmor {
namespace {

using enum Row::Kind;

class ProfileScreen : public AccountScreen {
 public:
  explicit ProfileScreen(Context context) : context_(std::move(context)) {}

  std::vector<Row> rows() override {
    std::vector<Row> all;
    if (const auto& profile = context_.model->state().profile) {
      // Must come before the cards are built, as they read the fields it resets.
      startAfreshFor(profile->given_name.value_or(""));
      all = {nameCard(*profile), phoneCard(*profile)};
    }
    // Added with or without a profile, so privacy and deletion can be reached even when it didn't
    // load. It is disabled by `saving` alone, while the other cards go by busy().
    all.push_back({.kind = card,
                   .id = "account-more",
                   .enabled = !context_.model->state().saving,
                   .spacing = 6,
                   .rows = {account_rows::navigation(NativeAccountSection::privacy, context_),
                            {.kind = divider},
                            account_rows::navigation(NativeAccountSection::deletion, context_)}});
    return all;
  }

 private:
  /// What was typed belongs to the name that the service knew then.
  void startAfreshFor(const std::string& storedName) {
    // An unchanged name keeps the typed text through each redraw. Once "Ann" is stored as "Anna",
    // the field starts again from "Anna" and the phone editor closes.
    if (storedName_ == storedName) return;
    storedName_ = storedName;
    givenName_ = storedName;
    closePhoneEditor();
  }
  void closePhoneEditor() {
    editingPhone_ = sentCode_ = false;
    phone_.clear();
    code_.clear();
  }
  bool enabled() const { return !context_.model->state().busy(); }

  Row nameCard(const AccountProfile& profile) {
    // Blank text can't be saved, nor can the name that is already stored. With no stored name, any
    // text that isn't blank counts as a change.
    const bool mayUse = !trimmed(givenName_).empty() && profile.given_name != givenName_;
    const auto save = [this] { context_.model->updateName(givenName_); };
    Row all{.kind = card, .id = "account-name", .enabled = enabled(), .spacing = 12};
    all.rows = {{.text = "Account details", .style = "headline"},
                {.text = profile.email, .selectable = true}};
    if (profile.organization) {
      all.rows.push_back({.text = profile.organization->name, .icon = "AccountFirm-symbolic"});
    }
    all.rows.insert(all.rows.end(), {{.kind = divider},
                                     {.text = "Given name", .style = "subheadline secondary"},
                                     {.kind = entry,
                                      .id = "account-given-name",
                                      .text = givenName_,
                                      .placeholder = "Given name",
                                      .onPress = save,
                                      .onText = [this](const auto& text) { givenName_ = text; }}});
    if (!profile.family_name.value_or("").empty()) {
      all.rows.push_back({.text = "Family name  " + *profile.family_name});
    }
    all.rows.push_back({.kind = button,
                        .id = "account-save-name",
                        .text = "Save name",
                        .style = "prominent",
                        .enabled = mayUse,
                        .onPress = save});
    return all;
  }

  Row phoneCard(const AccountProfile& profile) {
    const bool verified = profile.phone_verified.value_or(false);
    Row all{.kind = card, .id = "account-phone", .enabled = enabled(), .spacing = 12};
    all.rows.push_back({.text = "Phone number", .style = "headline"});
    if (!profile.phone.value_or("").empty()) {
      all.rows.push_back(
          {.text = *profile.phone, .icon = verified ? "AccountDone-symbolic" : "call-start-symbolic"});
    }
    // Outside editing, the card ends with this one button.
    if (!editingPhone_) {
      all.rows.push_back({.kind = button,
                          .id = "account-edit-phone",
                          .text = verified ? "Change phone number" : "Verify phone number",
                          .onPress = [this, phone = profile.phone.value_or("")] {
                            // Editing starts from the stored number, copied into the handler
                            // because `profile` is only a reference during this call.
                            phone_ = phone;
                            editingPhone_ = true;
                          }});
      return all;
    }
    // Cancel is added below either editor, so both steps can be left.
    const auto editor = sentCode_ ? codeEditor() : numberEditor();
    all.rows.insert(all.rows.end(), editor.begin(), editor.end());
    all.rows.push_back({.kind = button, .id = "account-cancel-phone", .text = "Cancel", .onPress = [this] {
                          closePhoneEditor();
                        }});
    return all;
  }

  std::vector<Row> numberEditor() {
    const auto send = [this] {
      // Checked here too, since the text field shares this handler and isn't disabled along with
      // the button.
      if (!phone_.empty()) sending_ = spawn([this]() -> Task<> { co_await sendCode(); });
    };
    return {{.kind = entry,
             .id = "account-phone-number",
             .text = phone_,
             .placeholder = "Number with country code",
             .onPress = send,
             .onText = [this](const auto& text) { phone_ = text; }},
            {.kind = button,
             .id = "account-send-code",
             .text = "Send verification code",
             .style = "prominent",
             .enabled = !phone_.empty(),
             .onPress = send}};
  }

  std::vector<Row> codeEditor() {
    const auto verify = [this] {
      if (!code_.empty()) sending_ = spawn([this]() -> Task<> { co_await verifyCode(); });
    };
    return {{.text = "Enter the code sent to " + phone_ + "."},
            {.kind = entry,
             .id = "account-phone-code",
             .text = code_,
             .placeholder = "Verification code",
             .onPress = verify,
             .onText = [this](const auto& text) { code_ = text; }},
            {.kind = button,
             .id = "account-verify-phone",
             .text = "Verify number",
             .style = "prominent",
             .enabled = !code_.empty(),
             .onPress = verify},
            {.kind = button, .id = "account-other-code", .text = "Request another code", .onPress = [this] {
               // Leads back to the number editor with the number still filled in, so it can be
               // corrected before another code is sent.
               sentCode_ = false;
               code_.clear();
             }}};
  }

  Task<> sendCode() {
    const auto sending = context_.model->sendPhoneCode(phone_);
    // The code editor opens only if sending succeeded; otherwise the number stays on screen for
    // another try.
    sentCode_ = co_await sending;
    // The answer arrives long after the press was handled, and `sentCode_` belongs to this screen,
    // so it has to ask for the redraw itself.
    context_.redraw();
  }
  Task<> verifyCode() {
    const auto verifying = context_.model->verifyPhoneCode(codeIn(code_));
    // A rejected code leaves the editor open with the typed text in place.
    if (co_await verifying) closePhoneEditor();
    context_.redraw();
  }

  Context context_;
  // Empty until the first profile is shown, so that startAfreshFor() fills the field even when the
  // stored name is blank.
  std::optional<std::string> storedName_;
  std::string givenName_, phone_, code_;
  bool editingPhone_ = false;
  bool sentCode_ = false;
  // Shared by sending and verifying, which never appear on screen together.
  Held<> sending_;
};

}  // namespace

std::unique_ptr<AccountScreen> profileScreen(const AccountScreen::Context& context) {
  return std::make_unique<ProfileScreen>(context);
}

}  // namespace velmor
