#pragma once

#include <string>

#include "core/worker.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Deletes an owner's key and then everything in their folder, whose name this is. After a failure, or when
/// the program ended in between, call it again.
Task<> removeAccount(Isolated<OfflineVault>& vault, MobileAccountCoordinator& accounts,
                     std::string directoryName);

}  // namespace velmor
