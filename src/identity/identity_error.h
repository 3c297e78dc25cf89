#pragma once

#include <exception>
#include <optional>
#include <string>
#include <utility>

#include "core/cause.h"

namespace velmor {

/// The identity provider's reason for a refusal; `network` when it could not be reached, `certificate` when
/// something in its place, or a wrong date, allowed no secure connection, and `answerLost` when it may have
/// done what it was asked.
enum class IdentityServiceReason {
  userNotFound,
  userNotConfirmed,
  usernameExists,
  aliasExists,
  codeDeliveryFailure,
  codeMismatch,
  codeExpired,
  invalidPassword,
  invalidParameter,
  limitExceeded,
  failedAttemptsLimitExceeded,
  requestLimitExceeded,
  serviceLimitExceeded,
  passwordResetRequired,
  userCancelled,
  resourceNotFound,
  tokenRefused,
  network,
  certificate,
  answerLost,
  other,
};

/// The failure of every identity client operation. Its description is for developers and stands in the log,
/// so it never holds anything from outside.
class IdentityClientError : public std::exception, public Traceable {
 public:
  enum class Kind {
    configuration,
    service,
    unknown,
    validation,
    notAuthorized,
    invalidState,
    signedOut,
    sessionExpired
  };

  IdentityClientError(Kind kind, std::string description, std::optional<IdentityServiceReason> reason = {})
      : kind_(kind), description_(std::move(description)), reason_(reason) {}

  Kind kind() const { return kind_; }
  std::optional<IdentityServiceReason> reason() const { return reason_; }
  const char* what() const noexcept override { return description_.c_str(); }
  std::string cause() const override { return description_; }

 private:
  Kind kind_;
  std::string description_;
  std::optional<IdentityServiceReason> reason_;
};

/// Gives an identity client's refusal as the `NativeAuthUIError` of the sign-in screens, and any other
/// failure as it is.
std::exception_ptr mapIdentityError(const std::exception_ptr& failure);

/// The two classes of failures after which a session is treated differently. No failure is in both.
struct AuthBridgeValues {
  /// The provider was out of reach or asked us to wait: a remembered person stays signed in, offline.
  static bool isNetworkError(const std::exception_ptr& failure);
  /// Among these: the provider's certificate was refused.
  static bool isRefusedCertificate(const std::exception_ptr& failure);
  /// Among these: the provider may have done what it was asked.
  static bool isAnswerLost(const std::exception_ptr& failure);
  /// The provider no longer accepts the session.
  static bool isSessionExpired(const std::exception_ptr& failure);
};

}  // namespace velmor
