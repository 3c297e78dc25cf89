#pragma once

#include <webkit/webkit.h>

#include <string>
#include <utility>
#include <vector>

#include "core/completion.h"
#include "core/json.h"
#include "core/task.h"

namespace velmor {

/// The world in which the page script runs: the site's own scripts see nothing of it.
inline constexpr auto kSCCWorld = "VelmorSCC";

/// Reaches the page script in a web view, which must live as long as this.
class SCCScriptRuntime {
 public:
  /// `adapter` is the script's text, for pages that have come without it.
  SCCScriptRuntime(WebKitWebView* view, std::string adapter) : view_(view), adapter_(std::move(adapter)) {}
  ~SCCScriptRuntime() { pageHasGone(); }
  SCCScriptRuntime(const SCCScriptRuntime&) = delete;

  /// See `SCCTab::call`.
  Task<Json> send(Json message);
  /// Ends what still waits for the page, because the library may never do so.
  void pageHasGone();

 private:
  using Text = Completion<std::string>;
  Text evaluate(const std::string& script, const std::string& message);

  WebKitWebView* view_;
  const std::string adapter_;
  std::vector<Text> calls_;
};

}  // namespace velmor
