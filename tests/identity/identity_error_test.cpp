#include "identity/identity_error.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"
#include "core/task.h"
#include "identity/ui_error.h"

using namespace velmor;

namespace {

using Kind = IdentityClientError::Kind;
using Reason = IdentityServiceReason;

template <class Failure>
std::exception_ptr failed(Failure failure) {
  return std::make_exception_ptr(std::move(failure));
}
std::exception_ptr refusal(Kind kind, std::optional<Reason> reason = {}) {
  return failed(IdentityClientError(kind, "", reason));
}

/// The code of the mapped failure; empty when it came back unchanged.
std::string codeOf(const std::exception_ptr& failure) {
  const auto mapped = mapIdentityError(failure);
  if (mapped == failure) return "";
  try {
    std::rethrow_exception(mapped);
  } catch (const NativeAuthUIError& error) {
    return error.code();
  }
}

}  // namespace

TEST(IdentityError, BecomesTheCodeOfTheSignInScreens) {
  const std::pair<Reason, const char*> cases[] = {
      {Reason::userNotFound, "UserNotFoundException"},
      {Reason::userNotConfirmed, "UserNotConfirmedException"},
      {Reason::usernameExists, "UsernameExistsException"},
      {Reason::aliasExists, "UsernameExistsException"},
      {Reason::codeDeliveryFailure, "CodeDeliveryFailureException"},
      {Reason::codeMismatch, "CodeMismatchException"},
      {Reason::codeExpired, "ExpiredCodeException"},
      {Reason::invalidPassword, "InvalidPasswordException"},
      {Reason::limitExceeded, "TooManyRequestsException"},
      {Reason::failedAttemptsLimitExceeded, "TooManyRequestsException"},
      {Reason::requestLimitExceeded, "TooManyRequestsException"},
      {Reason::serviceLimitExceeded, "TooManyRequestsException"},
      {Reason::passwordResetRequired, "PasswordResetRequiredException"},
      {Reason::userCancelled, "UserCancelledException"},
      {Reason::network, ""},
      {Reason::other, ""},
  };
  for (const auto& [reason, code] : cases) {
    EXPECT_EQ(codeOf(refusal(Kind::service, reason)), code) << static_cast<int>(reason);
    EXPECT_EQ(codeOf(refusal(Kind::notAuthorized, reason)), "NotAuthorizedException");
  }
  EXPECT_EQ(codeOf(refusal(Kind::sessionExpired)), "");
  EXPECT_EQ(codeOf(failed(NativeAuthFailure::busy())), "");
  EXPECT_EQ(codeOf(failed(Cancelled())), "");
}

TEST(IdentityError, FallsIntoAtMostOneClass) {
  enum Class { neither, network, expired };
  const std::pair<std::exception_ptr, Class> cases[] = {
      {refusal(Kind::service, Reason::network), network},
      {refusal(Kind::sessionExpired, Reason::network), network},
      {failed(NativeAuthUIError("TooManyRequestsException")), network},
      {failed(NativeAuthUIError("LimitExceededException")), network},
      {refusal(Kind::notAuthorized), expired},
      {refusal(Kind::signedOut), expired},
      {refusal(Kind::sessionExpired), expired},
      {failed(NativeAuthUIError("NotAuthorizedException")), expired},
      {failed(NativeAuthUIError("UserNotFoundException")), expired},
      {failed(NativeAuthUIError("notauthorizedexception")), neither},
      {refusal(Kind::service, Reason::userNotFound), neither},
      {failed(NativeAuthFailure::offline()), neither},
      {failed(Cancelled()), neither},
  };
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(AuthBridgeValues::isNetworkError(cases[i].first), cases[i].second == network) << i;
    EXPECT_EQ(AuthBridgeValues::isSessionExpired(cases[i].first), cases[i].second == expired) << i;
  }
}

TEST(UIError, TextsDependOnTheExactCode) {
  EXPECT_EQ(NativeAuthUIError("UserNotFoundException").text(), "The email or password is incorrect.");
  EXPECT_EQ(NativeAuthUIError("CodeMismatchException").text(),
            "The verification code is incorrect. Please try again.");
  EXPECT_EQ(NativeAuthUIError("codemismatchexception").text(),
            "Unable to complete this account request. Please try again.");
}
