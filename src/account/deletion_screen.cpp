/*
 * Leads a person through closing an account: pick a successor in each firm, ask for a code by
 * mail, type it in, and answer a last question. The model holds the choices, the challenge and any
 * error, and the rows are built from these at each redraw. The screen itself holds the typed code
 * and the open question, both tied to one challenge, and a ticking task that keeps the resend
 * countdown moving.
 */
#include <algorithm>

#include "account/account_rows.h"
#include "account/account_screens.h"
#include "core/build_settings.h"
#include "core/typed_code.h"

namespace velmor {
namespace {

using enum Row::Kind;
using account_rows::disclosure;
using account_rows::letter;
using Firm = AccountDeletionOptions::Firm;

const std::string kPrivacy(build::kPrivacyAddress);
const std::string kBilling(build::kBillingAddress);
const std::string kSupport(build::kSupportAddress);

/// Closing the account for good: who takes over in each firm, a code from the mail, a last question.
class DeletionScreen : public AccountScreen {
 public:
  explicit DeletionScreen(Context context) : context_(std::move(context)) {
    // Redraws once a second so that "Resend in 12s" becomes 11 without any news from the model.
    // The loop has no end of its own; countdown_ holds it for the life of the screen.
    countdown_ = spawn([this]() -> Task<> {
      for (;;) {
        co_await context_.clock.sleep(std::chrono::seconds(1));
        context_.redraw();
      }
    });
  }

  std::vector<Row> rows() override {
    const auto& state = context_.model->state();
    // Has to come before the rows are built, or the entry would show a code typed for an earlier
    // challenge.
    startAfreshFor(state.challenge ? state.challenge->challengeId : "");
    // The whole card is disabled while the model is busy, so choices and code cannot change under
    // a running request.
    Row all{.kind = card, .id = "account-deletion", .enabled = !state.busy(), .spacing = 14};
    addWhatItMeans(all.rows);
    // Once there is a challenge, addConfirmation() shows the error next to the code instead, so it
    // appears once.
    if (state.error && !state.challenge) all.rows.push_back(account_rows::failure(*state.error));
    addFirms(all.rows, state);
    if (state.challenge) addConfirmation(all.rows, state);
    all.rows.push_back(codeButton(state));
    all.rows.push_back(
        {.text = "If you can’t access your inbox, contact " + kPrivacy + " for help verifying your identity.",
         .style = "footnote secondary"});
    all.rows.push_back(account_rows::pageLink("account-retention", "Privacy and retention",
                                              std::string(build::kServiceOrigin) + "/legal/privacy-policy",
                                              context_));
    return {all};
  }

 private:
  /// A code and what was typed go together.
  void startAfreshFor(const std::string& challenge) {
    // rows() runs at least once a second because of the countdown. Without this return, each run
    // would wipe what the person is typing and close the question.
    if (challenge_ == challenge) return;
    challenge_ = challenge;
    code_.clear();
    // A question still open was asked about the old code; its answer must not confirm with the new
    // one.
    asking_.cancel();
  }

  void addWhatItMeans(std::vector<Row>& rows) const {
    const std::vector<Row> meaning = {
        disclosure("Confirming closes your Velmor.Law account immediately on all devices. You’ll lose access "
                   "to your "
                   "work, saved downloads and unused credits. This can’t be undone."),
        disclosure("We retain your personal data for at least 30 days after disabling your account. You can "
                   "request an "
                   "export from " +
                   kPrivacy +
                   " during those 30 days. After review, we’ll permanently delete your data in the following "
                   "30 days "
                   "and email you when complete. Firm records and records we must keep by law may remain."),
        {.kind = divider},
        disclosure("Apple subscriptions renew separately. Cancel yours with Apple to stop future charges. "
                   "We’ll stop "
                   "personal web renewals. Firm plans are handled separately."),
        {.text = "Used Sign in with Apple? After receiving your deletion receipt, you can remove Velmor.Law "
                 "in your "
                 "Apple Account under Sign-In & Security → Sign in with Apple. Removing access may stop "
                 "private relay "
                 "emails.",
         .style = "footnote"},
        account_rows::pageLink("account-apple-subscriptions", "Manage Apple subscriptions",
                               std::string(build::kSubscriptionsPage), context_),
        {.kind = divider}};
    rows.insert(rows.end(), meaning.begin(), meaning.end());
  }

  void addFirms(std::vector<Row>& rows, const AccountState& state) {
    // Firms that are already loaded stay visible during a later load or after an error. The
    // spinner and Retry are for when there is no list yet.
    if (state.deletionOptions) {
      const auto& firms = state.deletionOptions->firms;
      // The billing advice is for owners and appears once, however many firms the person owns.
      if (std::ranges::count(firms, Firm::Role::owner, &Firm::role) > 0) {
        rows.push_back(
            disclosure("Transferring firm ownership leaves payment authority with the current payer. The "
                       "firm plan will keep charging them until billing is changed."));
        rows.push_back(letter(kBilling, "Contact " + kBilling + " to arrange a billing handoff", context_));
        rows.push_back({.kind = divider});
      }
      for (const auto& firm : firms) rows.push_back(firmRow(firm, state));
    } else if (state.loading) {
      rows.push_back(
          {.kind = line, .spacing = 8, .rows = {{.kind = spinner}, {.text = "Checking firm memberships…"}}});
    } else if (state.error) {
      rows.push_back({.kind = button, .id = "account-retry", .text = "Retry", .onPress = context_.reload});
    }
  }

  Row firmRow(const Firm& firm, const AccountState& state) {
    Row all{.kind = column, .id = "account-firm-" + firm.organizationId, .spacing = 8};
    all.rows.push_back({.text = firm.name, .style = "headline"});
    const auto chosen = state.replacements.find(firm.organizationId);
    // Stays null while nobody is chosen, which leads to the picker below.
    const auto* successor = chosen == state.replacements.end() ? nullptr : firm.member(chosen->second);
    const auto scope = firm.transferScope();
    if (firm.members.empty()) {
      const bool isOwner = firm.role == Firm::Role::owner;
      all.rows.push_back({.text = "No other active member can take over " + scope + "."});
      all.rows.push_back(
          {.text =
               isOwner
                   ? "Add an eligible member in Manage organisation, then refresh, or contact us for help."
                   : "Ask the firm owner to add an eligible member, then refresh, or contact us for help."});
      all.rows.push_back(letter(kPrivacy, "Contact " + kPrivacy, context_));
    } else if (state.challenge && successor) {
      // After a code is requested the choice is shown as a sentence, so the person reads what
      // confirming will do. Changing it goes through a button.
      all.rows.push_back(
          disclosure("When you confirm, " + successor->label() + " will take over " + scope + "."));
      // The handler copies the firm's id and shares the model, because the firm itself belongs to
      // a state that may have been replaced by the time of the press.
      all.rows.push_back({.kind = button,
                          .id = "account-change-replacement",
                          .text = "Change replacement",
                          .onPress = [model = context_.model, id = firm.organizationId] {
                            model->selectReplacement("", id);
                          }});
    } else {
      all.rows.push_back({.text = "Choose a member to take over " + scope + " when you confirm."});
      all.rows.push_back({.text = "Replacement member", .style = "subheadline secondary"});
      all.rows.push_back(picker(firm, successor));
    }
    all.rows.push_back({.kind = divider});
    return all;
  }

  // Successor may be null, and then the first option, "Choose a member", stays selected.
  Row picker(const Firm& firm, const Firm::Member* successor) const {
    Row choices{.kind = choice,
                .id = "account-replacement",
                .label = "Replacement member for " + firm.name,
                .options = {"Choose a member"}};
    // Runs parallel to the options, with an empty id for "Choose a member", so the index of an
    // option finds its member.
    std::vector<std::string> ids = {""};
    for (const auto& member : firm.members) {
      // Compares addresses, so the successor must point into this firm's own list. The index is
      // taken before the id is added: the first member gets 1 and the second 2, as 0 is "Choose a
      // member".
      if (&member == successor) choices.chosen = ids.size();
      choices.options.push_back(member.label());
      ids.push_back(member.userId);
    }
    // Holds its own copy of the ids, so the index still fits the options it was shown with, even
    // if the members have changed since.
    choices.onChoose = [model = context_.model, ids, firm = firm.organizationId](std::size_t index) {
      model->selectReplacement(ids.at(index), firm);
    };
    return choices;
  }

  void addConfirmation(std::vector<Row>& rows, const AccountState& state) {
    // Both halves are needed: the transfers must be settled and the code valid. The field keeps
    // the text just as typed; codeIn() is applied here and again when it is sent.
    const bool complete = state.transferPayload() && NativeAccountModel::isValidDeletionCode(codeIn(code_));
    rows.push_back({.text = "Enter the six-digit code sent to " + state.challenge->maskedEmail +
                            ". It expires in 10 minutes."});
    rows.push_back({.kind = entry,
                    .id = "account-deletion-code",
                    .text = code_,
                    .placeholder = "Email verification code",
                    .onText = [this](const auto& text) { code_ = text; }});
    // A failure at this stage also offers the support address, since the person may be stuck with
    // a code that is not accepted.
    if (state.error) {
      rows.push_back(account_rows::failure(*state.error));
      rows.push_back(letter(kSupport, "Contact " + kSupport, context_));
    }
    // The question runs as a task in asking_, which is how a new challenge can cancel it.
    rows.push_back({.kind = button,
                    .id = "account-close",
                    .text = "Close account and request deletion",
                    .style = "prominent danger",
                    .enabled = complete,
                    .onPress = [this] { asking_ = spawn([this]() -> Task<> { co_await close(); }); }});
  }

  Task<> close() {
    // Read before the question is asked, as it decides whether the text mentions transfers.
    const bool transfers = !context_.model->state().replacements.empty();
    const bool sure = co_await context_.ask(
        {.title = "Close your account and request deletion?",
         .text =
             transfers
                 ? "Your selected transfers take effect and access ends immediately. This won’t cancel your "
                   "Apple subscription."
                 : "Access ends immediately. This won’t cancel your Apple subscription.",
         .consent = "Close account"});
    // The code is read after the answer. It still belongs to the challenge the question was about,
    // because a new one cancels this task. After a no, nothing is sent and the typed code stays.
    if (sure) context_.model->confirmDeletion(codeIn(code_));
  }

  Row codeButton(const AccountState& state) const {
    // Taken once and used twice, so that without a waiting time the difference is exactly zero and
    // the button is free.
    const auto now = context_.clock.now();
    const auto seconds =
        std::chrono::ceil<std::chrono::seconds>(state.resendAfter.value_or(now) - now).count();
    // The seconds were rounded up: with 0.2 s left the button still says 1s and stays disabled,
    // and it is freed when the time has really passed.
    const bool mayAsk = seconds <= 0;
    // The waiting time goes before the other labels. When it is over, the button still needs
    // settled transfers, so no code is sent while a successor is missing.
    return {.kind = button,
            .id = "account-send-deletion-code",
            .text = !mayAsk           ? "Resend in " + std::to_string(seconds) + "s"
                    : state.challenge ? "Resend code"
                                      : "Email verification code",
            .enabled = mayAsk && state.transferPayload(),
            .onPress = [model = context_.model] { model->requestDeletionCode(); }};
  }

  Context context_;
  std::string challenge_;
  std::string code_;
  // Both tasks use the fields above. Declared after them, they are destroyed first.
  Held<> asking_;
  Held<> countdown_;
};

}  // namespace

std::unique_ptr<AccountScreen> deletionScreen(const AccountScreen::Context& context) {
  return std::make_unique<DeletionScreen>(context);
}

}  // namespace velmor
