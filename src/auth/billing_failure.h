#pragma once

#include "core/failure.h"

namespace velmor {

/// The failure of the account API. Its text is what the account window shows.
class NativeBillingFailure : public Failure {
 public:
  enum class Kind {
    http,  // refused, for a reason that has no kind of its own
    accountChanged,
    accountBindingConflict,
    deletionTransferChanged,
    accountDisableFailed,
    invalidRequest,
    invalidResponse,
  };

  explicit NativeBillingFailure(Kind kind);
  static NativeBillingFailure http(int status);

  Kind kind() const { return kind_; }
  /// Of the refusal, for `http`.
  int status() const { return status_; }

 private:
  NativeBillingFailure(Kind kind, int status);
  Kind kind_;
  int status_;
};

}  // namespace velmor
