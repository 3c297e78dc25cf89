#pragma once

#include <exception>
#include <string>
#include <utility>

#include "core/cause.h"
#include "core/json.h"
#include "core/task.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// The service refused a request about a run, or nobody can read its reply.
class SCCControlFailure : public std::exception, public Traceable {
 public:
  explicit SCCControlFailure(std::string code, Json response = nullptr)
      : code_(std::move(code)), response_(std::move(response)) {}
  /// Callers tell failures apart by this alone.
  const std::string& code() const { return code_; }
  /// The reply, or null.
  const Json& response() const { return response_; }
  const char* what() const noexcept override { return code_.c_str(); }
  /// The service may write anything in place of a code.
  std::string cause() const override {
    const bool isCode =
        code_.size() <= 40 && code_.find_first_not_of("abcdefghijklmnopqrstuvwxyz_") == std::string::npos;
    return isCode ? code_ : "another's text";
  }

 private:
  std::string code_;
  Json response_;
};

/// The service is there, or at least somebody who refuses in its place.
struct SCCServiceAnswered {
  /// It has done something for a run, or refused to.
  bool hasServed = true;
};

/// The service's side of research runs, so that a test can play it.
class SCCRunClient {
 public:
  virtual ~SCCRunClient() = default;
  /// `path` is that of the operation, as in "runs"; `body` may be null. Gives the reply, an object. Throws
  /// `SCCControlFailure`; `OfflineError::accountChanged`; `HttpFailure` without an answer, also offline; and
  /// what the session fails with.
  virtual Task<Json> controlRequest(std::string method, std::string path, Json body,
                                    OfflineAccount account) = 0;
};

}  // namespace velmor
