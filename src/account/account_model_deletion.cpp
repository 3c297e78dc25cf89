// The end of an account: who takes over, the code from the mail, the last word.
#include <algorithm>
#include <utility>

#include "account/account_model.h"
#include "auth/billing_failure.h"
#include "core/identifiers.h"
#include "core/notifications.h"
#include "core/record_json.h"
#include "core/text.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
using Kind = NativeBillingFailure::Kind;

// Counted from when the answer arrives, not from the request.
constexpr auto kBetweenCodes = 60s;

namespace text {
constexpr auto kSelectionChanged = "Your transfer selection changed. Request a new code.";
constexpr auto kTooOften = "Please wait a minute before requesting another code.";
constexpr auto kNotSent = "Couldn’t send the code. Check your connection and try again.";
constexpr auto kWrongCode = "The code is incorrect or expired. Check it or request another.";
constexpr auto kUnconfirmed =
    "We couldn’t confirm whether your account was closed. Check your inbox for a receipt. If none arrived, "
    "try "
    "again with the same code.";
constexpr auto kClosed = "Account closed. Access has ended.";
}  // namespace text

/// The service's refusal, if that is what the failure was.
std::optional<NativeBillingFailure> refusalIn(const std::exception_ptr& failure) {
  // An exception_ptr shows its type only when thrown again. Anything but a NativeBillingFailure
  // gives none, and the callers then fall through to their general text.
  try {
    std::rethrow_exception(failure);
  } catch (const NativeBillingFailure& refusal) {
    return refusal;
  } catch (...) {
    return std::nullopt;
  }
}

}  // namespace

std::optional<Json> AccountState::transferPayload() const {
  // None means “not ready”, while an empty array is a valid answer: somebody without firms has
  // nothing to hand over and may go on.
  if (!deletionOptions) return std::nullopt;
  Json transfer = Json::array();
  for (const auto& firm : deletionOptions->firms) {
    const auto chosen = replacements.find(firm.organizationId);
    // Membership is checked again here, because options loaded later may no longer list the person
    // chosen. One firm without a valid choice makes the whole payload none.
    if (chosen == replacements.end() || !firm.member(chosen->second)) return std::nullopt;
    // The role's text is found by its position in the enum: owner is 0 and gives "owner", member
    // is 1 and gives "member". namesOf() must keep the order of the enum.
    transfer.push_back({{"organizationId", firm.organizationId},
                        {"replacementUserId", chosen->second},
                        {"role", namesOf(firm.role)[static_cast<std::size_t>(firm.role)]}});
  }
  return transfer;
}

void NativeAccountModel::selectReplacement(const std::string& userId, const std::string& organizationId) {
  if (!isUsable() || state_.busy() || !state_.deletionOptions) return;
  const auto& firms = state_.deletionOptions->firms;
  const auto firm = std::ranges::find(firms, organizationId, &AccountDeletionOptions::Firm::organizationId);
  if (firm == firms.end() || (!userId.empty() && !firm->member(userId))) return;
  const auto chosen = state_.replacements.find(organizationId);
  // Choosing the same person again ends here, before the code is made void. No entry counts as an
  // empty choice, so taking back nothing ends here too.
  if ((chosen == state_.replacements.end() ? "" : chosen->second) == userId) return;

  state_.replacements.erase(organizationId);
  if (!userId.empty()) state_.replacements[organizationId] = userId;
  // The exchange empties the challenge and tells whether there was one, so the error appears only
  // if a code was lost. `resendAfter` stays, and a new code may still have to wait.
  if (std::exchange(state_.challenge, std::nullopt)) state_.error = text::kSelectionChanged;
  tellListener();
}

Running<bool> NativeAccountModel::requestDeletionCode() {
  const auto transfer = state_.transferPayload();
  // With an answer at 10:00:00, a request at 10:00:59 is refused and one at 10:01:00 goes through.
  const bool tooSoon = state_.resendAfter && *state_.resendAfter > with_.clock.now();
  if (tooSoon || !transfer) return refused();
  return change(
      [this, transfer = *transfer]() -> Task<> {
        const auto answer =
            co_await with_.http.send("POST", "/profile?action=request-account-deletion",
                                     NativeBillingHTTP::Fields{{"transfer", transfer}}, owner_);
        auto challenge = fromJson<AccountClosureChallenge>(parseJson(textOf(answer)));
        // The id is checked before anything is stored, since confirmDeletion() sends it back. On
        // failure an earlier challenge and its waiting time stay.
        if (!isUuid(challenge.challengeId)) throw NativeBillingFailure(Kind::invalidResponse);
        if (!isCurrent()) co_return;
        state_.challenge = std::move(challenge);
        state_.resendAfter = with_.clock.now() + kBetweenCodes;
      },
      [this](std::exception_ptr failure) -> Task<> {
        const auto refusal = refusalIn(failure);
        if (refusal && refusal->kind() == Kind::deletionTransferChanged) {
          co_await loadDeletionOptions(true);
        } else if (refusal && refusal->status() == 429) {
          // No code came from this request, but the full minute starts again from now.
          state_.resendAfter = with_.clock.now() + kBetweenCodes;
          state_.error = text::kTooOften;
        } else if (isUsable()) {
          state_.error = text::kNotSent;
        }
      });
}

bool NativeAccountModel::isValidDeletionCode(std::string_view code) {
  // Compares characters directly, so the locale plays no part: "012345" is valid, while "12345"
  // and "12 456" are not.
  return code.size() == 6 &&
         std::ranges::all_of(code, [](char digit) { return digit >= '0' && digit <= '9'; });
}

Running<bool> NativeAccountModel::confirmDeletion(const std::string& code) {
  const auto transfer = state_.transferPayload();
  // The challenge and the transfer are dereferenced below, so both must be there first.
  if (!state_.challenge || !isValidDeletionCode(code) || !transfer) return refused();
  // Built before the change starts, so what is sent is what was chosen when the person confirmed.
  // The transfer goes along again with the code.
  const NativeBillingHTTP::Fields confirmation = {
      {"challengeId", asciiLowerCased(state_.challenge->challengeId)},
      {"code", code},
      {"confirm", true},
      {"transfer", *transfer}};
  // Success here means that the session is over, and perform() would then drop the notice. So this
  // goes through change() and sets the notice and sends AccountClosed itself.
  return change(
      [this, confirmation]() -> Task<> {
        const auto answer =
            co_await with_.http.post("/profile?action=confirm-account-deletion", confirmation, owner_);
        const bool accepted = optionalText(answer, "status") == "accepted" &&
                              isUuid(optionalText(answer, "requestId").value_or(""));
        // An account that was really closed has been signed out by now.
        if (!accepted || isCurrent()) throw NativeBillingFailure(Kind::invalidResponse);
        clearDeletionState();
        state_.notice = text::kClosed;
        notify(AccountClosed{});
      },
      [this](std::exception_ptr failure) -> Task<> {
        const auto refusal = refusalIn(failure);
        if (refusal && refusal->kind() == Kind::deletionTransferChanged) {
          co_await loadDeletionOptions(true);
        } else if (refusal && refusal->status() == 400) {
          // The challenge isn't cleared here, so another code can be tried against the same id.
          state_.error = text::kWrongCode;
        } else if (isUsable()) {
          // A lost connection or an unreadable answer leaves open whether the account was closed,
          // hence the cautious text. For accountDisableFailed the refusal's own text is shown
          // instead.
          const bool mayRepeat = refusal && refusal->kind() == Kind::accountDisableFailed;
          state_.error = mayRepeat ? refusal->text() : text::kUnconfirmed;
        }
      });
}

}  // namespace velmor
