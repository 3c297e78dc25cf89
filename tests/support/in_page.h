#pragma once

#include <webkit/webkit.h>

#include <string>

#include "platform/gio.h"
#include "support/loop.h"

namespace velmor::test {

/// Runs a script in the page, or beside it in a world of its own, and gives what it returns, which must be a
/// text, a number or a flag.
inline std::string inPage(GtkWidget* page, const std::string& script, const char* world = nullptr) {
  auto* view = WEBKIT_WEB_VIEW(page);
  return await([](WebKitWebView* web, std::string body, const char* name) -> Task<std::string> {
    co_return co_await gioCall<std::string>(
        [&](auto* cancellable, auto ready, auto data) {
          webkit_web_view_call_async_javascript_function(web, body.c_str(), -1, nullptr, name, nullptr,
                                                         cancellable, ready, data);
        },
        [](GObject* source, GAsyncResult* result, GError** error) {
          const auto value = Ref<JSCValue>::adopt(
              webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(source), result, error));
          return value ? std::string(GText(jsc_value_to_string(value.get())).get()) : std::string();
        });
  }(view, script, world));
}

/// Keeps the page's process busy, whatever else it is told from now on.
inline void keepBusy(GtkWidget* page, const std::string& seconds = "Infinity") {
  const auto script = "for (const end = Date.now() + 1000 * " + seconds + "; Date.now() < end;);";
  webkit_web_view_evaluate_javascript(WEBKIT_WEB_VIEW(page), script.c_str(), -1, nullptr, nullptr, nullptr,
                                      nullptr, nullptr);
}

/// Begins a call of the program as its page does. `answerInPage` gives the answer.
inline void askFromPage(GtkWidget* page, const std::string& plugin, const std::string& method,
                        const std::string& options = "{}") {
  inPage(page, "window.answer = window.webkit.messageHandlers.velmorDesktop.postMessage({plugin: '" + plugin +
                   "', method: '" + method + "', options: " + options + "}).then(JSON.stringify, String)");
}
/// As JSON; a failure is "Error: " and its text.
inline std::string answerInPage(GtkWidget* page) { return inPage(page, "return await window.answer"); }

}  // namespace velmor::test
