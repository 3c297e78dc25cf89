#pragma once

#include "offline/offline_runtime.h"
#include "runs/run_services.h"

namespace velmor {

/// Takes up research and downloads where a lost network, sleep or the end of the program has left them, for
/// the current account. Needs a session.
Task<> resumeInterruptedWork(RunServices& runs, OfflineRuntime& offline,
                             const MobileAccountCoordinator& accounts);

}  // namespace velmor
