/*
 * Explains how personal data reaches outside AI providers and takes the person's decision. rows()
 * derives everything from the consent in the model's state: a status line, the disclosure, a
 * possible notice and the buttons that fit. Allowing and refusing go to the model directly;
 * turning off asks for confirmation first.
 */
#include "account/account_rows.h"
#include "account/account_screens.h"
#include "core/build_settings.h"

namespace velmor {
namespace {

using enum Row::Kind;

/// Whether personal data may go to outside AI providers.
class PrivacyScreen : public AccountScreen {
 public:
  explicit PrivacyScreen(Context context) : context_(std::move(context)) {}

  std::vector<Row> rows() override {
    const auto& state = context_.model->state();
    // Nothing is offered until the stored decision is known, so nobody decides on the basis of a
    // guess.
    if (!state.consent) return {};
    const auto& consent = *state.consent;
    Row all{.kind = card, .enabled = !state.busy(), .spacing = 12};
    // `allowed` has three states: on, off and not yet decided. The last has no status line.
    if (consent.allowed) {
      all.rows.push_back({.text = *consent.allowed ? "On for your account" : "Off for your account",
                          .icon = *consent.allowed ? "AccountDone-symbolic" : "AccountOff-symbolic",
                          .style = "headline"});
    }
    addDisclosure(all.rows);
    if (const auto notice = consent.notice()) {
      all.rows.push_back({.text = notice->headline, .icon = "dialog-warning-symbolic", .style = "headline"});
      all.rows.push_back(account_rows::disclosure(notice->message));
    }
    // addDecisions() leaves out the button for allowing in the same case, so this line tells the
    // person why it is missing.
    if (!consent.isCurrent()) {
      all.rows.push_back(
          {.text = "Update Velmor.Law to review the latest disclosure before you allow AI data sharing."});
    }
    addDecisions(all.rows, consent);
    return {all};
  }

 private:
  void addDisclosure(std::vector<Row>& rows) const {
    // Built on the configured origin, so the links follow whichever website this build belongs to.
    const std::string legal = std::string(build::kWebsiteOrigin) + "/legal/";
    rows.push_back(account_rows::disclosure(
        "Velmor.Law uses third-party AI to answer questions, research the law, draft, analyse "
        "documents and translate. We share only what’s needed from your questions, recent "
        "messages, case details and files. Web searches may also send queries to a search "
        "provider."));
    rows.push_back(account_rows::disclosure(
        "We ask your permission before sharing personal data with third-party AI providers. "
        "Your choice applies across devices."));
    rows.push_back(
        account_rows::pageLink("account-subprocessors", "Subprocessors", legal + "subprocessors", context_));
    rows.push_back(account_rows::pageLink("account-privacy-policy", "Privacy policy",
                                          legal + "privacy-policy", context_));
    rows.push_back({.kind = divider});
  }

  // Undecided gives "Allow" and "Don’t allow", off gives "Allow" alone, and on gives "Turn off"
  // alone. Only allowing needs a current disclosure; refusing and turning off stay possible
  // without one.
  void addDecisions(std::vector<Row>& rows, const AccountAIConsent& consent) {
    const auto add = [&](const char* id, const char* title, std::function<void()> decide) {
      rows.push_back(
          {.kind = button, .id = id, .text = title, .style = "large", .onPress = std::move(decide)});
    };
    // Copied into the handlers, so these two don't reach back into the screen.
    const auto model = context_.model;
    if (consent.allowed != true && consent.isCurrent()) {
      add("account-allow-ai", "Allow AI data sharing", [model] { model->setAIConsent(true); });
    }
    if (!consent.allowed) add("account-refuse-ai", "Don’t allow", [model] { model->setAIConsent(false); });
    if (consent.allowed == true) {
      // The task uses the screen while it waits for the answer, so the screen keeps hold of it in
      // `asking_`.
      add("account-stop-ai", "Turn off AI data sharing",
          [this] { asking_ = spawn([this]() -> Task<> { co_await turnOff(); }); });
    }
  }

  // Any answer but consent leaves sharing as it was.
  Task<> turnOff() {
    const bool sure = co_await context_.ask({.title = "Turn off AI data sharing?",
                                             .text = AccountAIConsent::turnOffWarning(),
                                             .refusal = "Keep sharing on",
                                             .consent = "Turn off sharing"});
    if (sure) context_.model->setAIConsent(false, true);
  }

  Context context_;
  Held<> asking_;
};

}  // namespace

std::unique_ptr<AccountScreen> privacyScreen(const AccountScreen::Context& context) {
  return std::make_unique<PrivacyScreen>(context);
}

}  // namespace velmor
