/*
 * Has the page's process evaluate a script and ends once that is answered.
 */
#include "desktop/sign_of_life.h"

#include "core/outcome.h"
#include "platform/gio.h"

namespace velmor {

Task<> signOfLife(Ref<WebKitWebView> view) {
  co_await outcome(gioCall<void>(
      [view](auto* cancellable, auto ready, auto data) {
        webkit_web_view_evaluate_javascript(view.get(), "", 0, nullptr, nullptr, cancellable, ready, data);
      },
      [](GObject* asked, GAsyncResult* result, GError** error) {
        // The value is of no use, but it is ours and has to be released.
        const auto nothing = Ref<JSCValue>::adopt(
            webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(asked), result, error));
      }));
}

}  // namespace velmor
