#pragma once

#include <webkit/webkit.h>

#include <functional>
#include <memory>
#include <utility>

#include "browser/scc_browser_state.h"
#include "core/clock.h"
#include "core/spawn.h"

namespace velmor {

/// What a page of the research site tells and asks with `alert` and `confirm`. The page stands still until it
/// has its answer, so while work goes on it gets one at once unless the person is there. Otherwise the
/// question waits for them. From the third in a row on they are answered unseen, until the site has been
/// quiet.
class SCCPageDialogs {
 public:
  /// `isWatched` tells whether the person is at the browser.
  SCCPageDialogs(GtkWidget* page, SCCBrowserState& state, std::function<bool()> isWatched, Clock& clock)
      : page_(page), state_(state), isWatched_(std::move(isWatched)), clock_(clock) {}

  void take(WebKitScriptDialog* dialog);
  /// Whether the page stands still until a person answers.
  bool awaitPerson() const;
  /// Refuses what the page asks now.
  void refuse();
  /// Whoever pressed "Print" in a dialog without its page would print from a view that is gone.
  void closePrinting() const;
  /// The same if work goes on and the person isn't there.
  void closePrintingIfLeft() const;

 private:
  using Dialog = std::shared_ptr<WebKitScriptDialog>;

  GtkWindow* window() const;
  bool mayWait() const;
  bool isLeft() const { return !mayWait() && !isWatched_(); }
  Task<> answer(Dialog dialog);
  Task<> refuseOnceLeft();

  GtkWidget* page_;
  SCCBrowserState& state_;
  const std::function<bool()> isWatched_;
  Clock& clock_;
  Held<> answer_;
};

}  // namespace velmor
