/*
 * Chooses the text a person reads for each kind of account failure and hands it to `Failure` at
 * construction, along with keeping the kind and the status. For `http` the status decides the
 * text; for the other kinds it plays no part.
 */
#include "auth/billing_failure.h"

namespace velmor {
namespace {

using Kind = NativeBillingFailure::Kind;

constexpr auto kGeneral = "We couldn't update your account. Please try again.";

const char* textFor(int status) {
  switch (status) {
    case 403:
    case 404:
      return "This option is unavailable for this account or app version.";
    case 409:
      return "Another plan or payment is already active or pending. Refresh your account.";
    default:
      return kGeneral;
  }
}

const char* textFor(Kind kind, int status) {
  switch (kind) {
    case Kind::http:
      return textFor(status);
    case Kind::accountChanged:
      return "Sign in again to continue.";
    case Kind::accountBindingConflict:
      return "This email is already registered with a different sign-in method. Use the method you chose "
             "when you created your Velmor.Law account.";
    case Kind::deletionTransferChanged:
      return "Your firm details changed. Review the transfer options and request a new code.";
    case Kind::accountDisableFailed:
      return "We couldn’t close your account. Try again with the same code before it expires.";
    case Kind::invalidRequest:
    case Kind::invalidResponse:
      return kGeneral;
  }
  // Each kind returns above. A new kind needs its own case there, since reaching this line is
  // undefined behaviour.
  __builtin_unreachable();
}

}  // namespace

// Kinds made this way carry the status 0; a real one comes in through `http`.
NativeBillingFailure::NativeBillingFailure(Kind kind) : NativeBillingFailure(kind, 0) {}
NativeBillingFailure::NativeBillingFailure(Kind kind, int status)
    : Failure(textFor(kind, status)), kind_(kind), status_(status) {}

NativeBillingFailure NativeBillingFailure::http(int status) { return {Kind::http, status}; }

}  // namespace velmor
