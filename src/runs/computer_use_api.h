#pragma once

#include <string>

#include "core/json.h"
#include "platform/http.h"
#include "platform/network_state.h"
#include "platform/request_with_token.h"
#include "runs/scc_run_client.h"

namespace velmor {

/// The service's API for research. Main loop only.
class ComputerUseAPI final : public SCCRunClient {
 public:
  struct Collaborators {
    HttpClient& http;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    /// Asked anew for every request.
    TokenSource idToken;
  };
  explicit ComputerUseAPI(Collaborators with) : with_(std::move(with)) {}

  struct Request {
    std::string method;
    /// Without a slash at its start, as in "scc/runs".
    std::string path;
    /// Null when there is none.
    Json body;
  };
  struct Reply {
    int status;
    /// An object. Null for anything else, as when a gateway fails in place of the service.
    Json object;
  };
  /// Any status is an answer. Throws `HttpFailure`, at once when offline and also when somebody else answers;
  /// `OfflineError::accountChanged` as soon as the account ends; and what the session fails with.
  Task<Reply> request(Request request, OfflineAccount account);

  Task<Json> controlRequest(std::string method, std::string path, Json body, OfflineAccount account) override;

 private:
  Task<Reply> send(Request request, OfflineAccount account);

  Collaborators with_;
};

}  // namespace velmor
