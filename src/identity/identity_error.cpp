/*
 * Turns failures of the identity client into the coded errors of the sign-in screens and answers
 * questions about failures of either form. Each function learns the type by rethrowing the pointer
 * inside a try, so the pointer must not be null. Failures without a code pass through the mapping
 * unchanged, which keeps a network, certificate or lost-answer reason readable afterwards.
 */
#include "identity/identity_error.h"

#include "identity/ui_error.h"

namespace velmor {
namespace {

/// None for a refusal that the sign-in screens do not tell apart.
const char* codeFor(const IdentityClientError& error) {
  // The kind goes before the reason: a notAuthorized error gets this code whatever reason it
  // carries. For the other kinds the reason decides, and a missing one counts as other.
  if (error.kind() == IdentityClientError::Kind::notAuthorized) return "NotAuthorizedException";
  switch (error.reason().value_or(IdentityServiceReason::other)) {
    case IdentityServiceReason::userNotFound:
      return "UserNotFoundException";
    case IdentityServiceReason::userNotConfirmed:
      return "UserNotConfirmedException";
    case IdentityServiceReason::usernameExists:
    case IdentityServiceReason::aliasExists:
      return "UsernameExistsException";
    case IdentityServiceReason::codeDeliveryFailure:
      return "CodeDeliveryFailureException";
    case IdentityServiceReason::codeMismatch:
      return "CodeMismatchException";
    case IdentityServiceReason::codeExpired:
      return "ExpiredCodeException";
    case IdentityServiceReason::invalidPassword:
      return "InvalidPasswordException";
    case IdentityServiceReason::limitExceeded:
    case IdentityServiceReason::failedAttemptsLimitExceeded:
    case IdentityServiceReason::requestLimitExceeded:
    case IdentityServiceReason::serviceLimitExceeded:
      return "TooManyRequestsException";
    case IdentityServiceReason::passwordResetRequired:
      return "PasswordResetRequiredException";
    case IdentityServiceReason::userCancelled:
      return "UserCancelledException";
    // These are listed one by one instead of under a default, so that a compiler can warn when a
    // new reason has no case.
    case IdentityServiceReason::invalidParameter:
    case IdentityServiceReason::resourceNotFound:
    case IdentityServiceReason::tokenRefused:
    case IdentityServiceReason::network:
    case IdentityServiceReason::certificate:
    case IdentityServiceReason::answerLost:
    case IdentityServiceReason::other:
      return nullptr;
  }
  // Reached only by a value that matches none of the cases.
  return nullptr;
}

bool isFor(IdentityServiceReason reason, const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const IdentityClientError& error) {
    return error.reason() == reason;
  } catch (...) {
    return false;
  }
}

}  // namespace

std::exception_ptr mapIdentityError(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const IdentityClientError& error) {
    const char* code = codeFor(error);
    // Without a code the same pointer goes back, so the caller keeps the original kind, reason and
    // text.
    return code ? std::make_exception_ptr(NativeAuthUIError(code)) : failure;
  } catch (...) {
    return failure;
  }
}

bool AuthBridgeValues::isNetworkError(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const NativeAuthUIError& error) {
    // Being told to slow down is treated like a bad connection. The four limit reasons get here
    // through the code that codeFor() gives them, so they count once mapIdentityError() has run.
    return error.code() == "TooManyRequestsException" || error.code() == "LimitExceededException";
  } catch (...) {
    return isFor(IdentityServiceReason::network, failure) || isRefusedCertificate(failure) ||
           isAnswerLost(failure);
  }
}

bool AuthBridgeValues::isRefusedCertificate(const std::exception_ptr& failure) {
  return isFor(IdentityServiceReason::certificate, failure);
}

bool AuthBridgeValues::isAnswerLost(const std::exception_ptr& failure) {
  return isFor(IdentityServiceReason::answerLost, failure);
}

bool AuthBridgeValues::isSessionExpired(const std::exception_ptr& failure) {
  // Asked first, so that trouble with the connection is never taken for the end of a session,
  // whatever kind the error has.
  if (isNetworkError(failure)) return false;
  try {
    std::rethrow_exception(failure);
  } catch (const NativeAuthUIError& error) {
    return error.code() == "NotAuthorizedException" || error.code() == "UserNotFoundException";
  } catch (const IdentityClientError& error) {
    using enum IdentityClientError::Kind;
    // Here the kind alone decides. It covers errors that were never mapped, and also signedOut and
    // sessionExpired, which have no code of their own and stay as they are unless their reason has
    // one.
    return error.kind() == notAuthorized || error.kind() == signedOut || error.kind() == sessionExpired;
  } catch (...) {
    return false;
  }
}

}  // namespace velmor
