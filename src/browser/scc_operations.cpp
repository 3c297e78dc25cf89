#include "browser/scc_operations.h"

#include <utility>

#include "browser/scc_pdf_request.h"
#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "platform/within_capacity.h"

namespace velmor {

void SCCOperations::start(AsyncFunction<void()> work) {
  if (state_.operationID) return;
  const auto id = newUuid();
  state_.operationID = id;
  operation_ = spawn([this, id, work = std::move(work)]() -> Task<> {
    const auto done = co_await outcome(withinCapacity(work()));
    co_await stopIfCancelled();
    if (state_.operationID != id) co_return;
    state_.operationID.reset();
    if (!done.succeeded()) window_.say(userText(done.failure(), DesktopFailure::unsupported().text()));
  });
}

void SCCOperations::cancel(bool reload) {
  const bool onlyReloads = reload && !state_.isBusy() && !state_.awaitsPDF() && !state_.tabs.all().empty();
  operation_.cancel();
  state_.operationID.reset();
  state_.release();
  for (const auto& tab : state_.tabs.all()) {
    tab->stop();
    if (reload) tab->reload();
  }
  if (const auto pdf = state_.pdf(); state_.giveUpPDF(pdf)) {
    pdf->fail(DesktopFailure::cancelled());
    window_.offerCancelDownload({});
  }
  window_.say(onlyReloads ? kLoadingSite : "Cancelled");
}

SCCManualHold::SCCManualHold(SCCBrowserState& state, const OfflineAccount& account)
    : state_(state), holder_{account, newUuid()} {
  state_.hold(*holder_.id, SCCBrowserState::Kind::person);
}

SCCManualHold::~SCCManualHold() { state_.release(*holder_.id); }

}  // namespace velmor
