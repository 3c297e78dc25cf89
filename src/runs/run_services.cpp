/*
 * Builds the parts of research runs, hands them to one another, and passes the calls of the run
 * queue on to the part that does the work.
 */
#include "runs/run_services.h"

#include "core/outcome.h"

namespace velmor {

// Members are built in the order of their declaration in the class, whatever the order here. A
// part may use only those declared above it, so moving one in the header can break this.
// `activity` is not listed because its own defaults are enough.
RunServices::RunServices(const Collaborators& with, SCCRunClient& client)
    : store({with.vault, with.captures, with.accounts, with.fence, with.clock}),
      messages(store, client),
      findings({store, with.captures, with.accounts, with.clock}),
      skips({store, activity, with.browser, with.accounts}),
      ending({store, skips, findings, messages, with.browser, with.accounts, with.network, with.clock}),
      searches({store, activity, skips, messages, with.browser, with.accounts, with.clock}),
      executions({store, activity, client, skips, searches, findings, messages, ending, with.browser,
                  with.accounts, with.clock}),
      worker({store, activity, skips, messages, executions, with.accounts, with.network}),
      suspension({store, activity, worker, messages, with.browser, with.accounts, with.network, with.clock}),
      display(store, activity, with.browser),
      pruning(store, with.vault),
      commands(
          {store, activity, skips, ending, worker, with.browser, with.accounts, with.network, with.clock}),
      sources({store, activity, worker, with.captures, with.browser, with.accounts}) {}

Task<> RunServices::refreshBrowserStatus(OfflineAccount account) {
  co_await display.refreshBrowserStatus(account);
}

Task<> RunServices::resumeWaitingRuns(OfflineAccount account) {
  co_await suspension.resumeWaitingRuns(account);
}

// The reply of the command is dropped; this caller learns only that it ended or failed.
Task<> RunServices::skipSearch(Json options, OfflineAccount account) {
  co_await commands.skipSearch(std::move(options), account);
}

}  // namespace velmor
