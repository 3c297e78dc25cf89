#include "browser/scc_browser_state.h"

#include "core/auth_failure.h"

namespace velmor {

void SCCBrowserState::hold(const std::string& holderID, Kind kind) {
  if (isHeld()) throw NativeAuthFailure::busy(kBrowserBusy);
  holderID_ = holderID;
  kind_ = kind;
}

void SCCBrowserState::release(const std::string& holderID) {
  if (isHeldBy(holderID)) release();
}

bool SCCBrowserState::giveUpPDF(const std::shared_ptr<SCCPdfRequest>& request) {
  if (!request || pdf_ != request) return false;
  pdf_ = nullptr;
  return true;
}

}  // namespace velmor
