/*
 * Sends control requests through a `ComputerUseAPI` that it holds by reference and doesn't own, so
 * that object must outlive the client.
 */
#pragma once

#include <string>

#include "runs/computer_use_api.h"
#include "runs/scc_run_client.h"

namespace velmor {

/// Asks the service itself.
class SCCServiceClient : public SCCRunClient {
 public:
  explicit SCCServiceClient(ComputerUseAPI& api) : api_(api) {}
  Task<Json> controlRequest(std::string method, std::string path, Json body, OfflineAccount account) override;

 private:
  ComputerUseAPI& api_;
};

}  // namespace velmor
