#include "browser/scc_operations.h"

#include <utility>

#include "browser/scc_pdf_request.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/identifiers.h"

namespace velmor {

void SCCOperations::start(AsyncFunction<void()> work) {
  if (state_.operationID) return;
  const auto id = newUuid();
  state_.operationID = id;
  operation_ = spawn([this, id, work = std::move(work)]() -> Task<> {
    const auto done = co_await outcome(work());
    co_await stopIfCancelled();
    if (state_.operationID != id) co_return;
    state_.operationID.reset();
    if (!done.succeeded()) window_.say(userText(done.failure(), DesktopFailure::unsupported().text()));
  });
}

void SCCOperations::cancel(bool reload) {
  operation_.cancel();
  state_.operationID.reset();
  state_.runID.reset();
  state_.autonomousHost = false;
  for (const auto& tab : state_.tabs.all()) {
    tab->stop();
    if (reload) tab->reload();
  }
  if (const auto pdf = std::exchange(state_.pdf, nullptr)) {
    pdf->fail(DesktopFailure::cancelled());
  }
  window_.say("Cancelled");
}

SCCManualRun::SCCManualRun(SCCBrowserState& state, const OfflineAccount& account)
    : state_(state), run_{account, newUuid()} {
  if (state_.runID) throw NativeAuthFailure::busy();
  state_.runID = run_.id;
  state_.workflowWarnings.clear();
}

SCCManualRun::~SCCManualRun() {
  if (state_.runID == run_.id) state_.runID.reset();
}

}  // namespace velmor
