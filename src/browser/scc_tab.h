#pragma once

#include <optional>
#include <string>

#include "core/json.h"
#include "core/task.h"
#include "core/url.h"

namespace velmor {

/// One tab of the research browser as the workflows see it, so that a test can play the site. Whoever holds
/// it may do so after it was closed: then it has no address, and calls end at once.
class SCCTab {
 public:
  virtual ~SCCTab() = default;

  /// None before the first page has come, as in a window that the site has just opened. The address of a load
  /// that the program began counts from its beginning, that of any other once its page arrives.
  virtual std::optional<Url> address() const = 0;
  /// Ends for every load, also for one that gets no answer. A tab that isn't loading need not have a page.
  virtual bool isLoading() const = 0;
  /// Whether the site sent the page in place of one that it could not give.
  virtual bool isErrorPage() const = 0;
  /// Whether the latest load brought nothing, or only that the site can't answer now. What the tab shows may
  /// be an older page.
  virtual bool hasFailed() const = 0;
  /// What the page calls itself; empty when it has no name.
  virtual std::string title() const = 0;
  /// Takes the place of whatever the tab shows or loads.
  virtual void load(const std::string& url) = 0;

  /// Gives the message to the page's script and returns its answer, of any type. Throws `DesktopFailure`:
  /// `manual`, with a text for the person, when the script fails; `cancelled` as soon as the page has gone;
  /// `unsupported` for an answer that nobody could use. Cancelling ends the wait, not the script.
  virtual Task<Json> call(Json message) = 0;

  /// Leaves the page as far as it has come.
  virtual void stop() = 0;
  virtual void reload() = 0;
  /// One step through the pages that were shown here, if there is one.
  virtual void go(bool back) = 0;
  virtual void close() = 0;

  /// The request by which the program found the results that the page shows, or has filtered them, for
  /// whoever filters them later; null for any other page. Of results that were loaded again only the `query`
  /// is left.
  Json search;
};

}  // namespace velmor
