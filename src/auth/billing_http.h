#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "auth/session.h"
#include "auth/session_fence.h"
#include "core/bytes.h"
#include "core/json.h"
#include "core/task.h"
#include "platform/http.h"

namespace velmor {

/// The service's account API: profile, credits, preferences, consent and the end of an account.
///
/// Each request belongs to the session for which the caller was authorized: once that one is over, nothing
/// is sent and no answer given, but `NativeBillingFailure::Kind::accountChanged` thrown. Besides
/// `NativeBillingFailure`, the failures of reading the session and of the network come through. When the
/// service tells that the account no longer exists, all that this device keeps of it is removed first.
class NativeBillingHTTP {
 public:
  using Authorization = NativeAuthSessionFence::Authorization;
  using Fields = Json::object_t;

  /// What this needs of the authentication service.
  struct Session {
    const NativeAuthSessionFence& fence;
    AsyncFunction<NativeSessionSnapshot(bool forceRefresh)> read;
    /// Goes on when the caller is cancelled, as the end of a session cancels much.
    AsyncFunction<void(std::string ownerId)> eraseAccount;
  };

  NativeBillingHTTP(HttpClient& http, Session session) : http_(http), session_(std::move(session)) {}

  /// Gives the body of the answer, at most 1 MiB. `path` begins with "/" and may carry a query.
  Task<Bytes> send(std::string method, std::string path, std::optional<Fields> body,
                   Authorization authorization);

  // These give the answer as an object, an empty one when there is no body.
  Task<Json> get(std::string path, Authorization authorization);
  Task<Json> post(std::string path, Fields body, Authorization authorization);
  Task<Json> put(std::string path, Fields body, Authorization authorization);
  Task<Json> patch(std::string path, Fields body, Authorization authorization);
  Task<Json> remove(std::string path, Fields body, Authorization authorization);

  /// For a change of what the tokens tell of the person.
  Task<> renewTokens(Authorization authorization);

  /// Whether the account that once registered this proof has been erased. Needs no session.
  Task<bool> erasureStatus(std::string proof);

 private:
  Task<std::string> tokenOf(Authorization authorization, bool forceRefresh);
  void requireCurrent(const Authorization& authorization) const;

  HttpClient& http_;
  Session session_;
};

}  // namespace velmor
