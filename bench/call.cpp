/*
 * Compares 200 round trips from a page to native code through the program's page world with the
 * same number through a bare script message handler. Both pages send the same message from one web
 * process and time themselves, so the ratio shows what the program's own handling adds. The bare
 * page is built from the program's view, which therefore has to be open first.
 */
#include "app/page_world.h"
#include "bench/measure.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// A page in the same web process whose messages come straight to a handler that answers at once.
class PlainPage {
 public:
  // Returns once the empty document has loaded, so that a script run afterwards meets the page
  // that it will be timed in.
  explicit PlainPage(GtkWidget* neighbour)
      : view_(WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "related-view", neighbour, nullptr))) {
    auto* content = webkit_web_view_get_user_content_manager(view_);
    // The null stands for the default script world, where the page's own scripts find the handler.
    webkit_user_content_manager_register_script_message_handler_with_reply(content, "plain", nullptr);
    connect<gboolean(WebKitUserContentManager*, JSCValue*, WebKitScriptMessageReply*)>(
        content, "script-message-with-reply-received::plain",
        [](auto*, JSCValue* message, WebKitScriptMessageReply* reply) -> gboolean {
          // Echoes the message before the signal returns. TRUE tells WebKit that the reply is
          // taken care of.
          webkit_script_message_reply_return_value(reply, message);
          return TRUE;
        });
    gtk_window_set_child(GTK_WINDOW(frame_), GTK_WIDGET(view_));
    gtk_window_present(GTK_WINDOW(frame_));
    webkit_web_view_load_html(view_, "<!doctype html>", nullptr);
    runUntil([this] { return !webkit_web_view_is_loading(view_); });
  }
  ~PlainPage() { gtk_window_destroy(GTK_WINDOW(frame_)); }
  PlainPage(const PlainPage&) = delete;

  GtkWidget* widget() const { return GTK_WIDGET(view_); }

 private:
  GtkWidget* frame_ = gtk_window_new();
  WebKitWebView* view_;
};

/// Milliseconds that the page itself measures for 200 calls, one after another.
double timeCalls(GtkWidget* page, const std::string& handler, const std::string& message) {
  // The message is JavaScript source that the page evaluates at each call, so the cost of
  // JSON.stringify in one of the floors is counted 200 times as well.
  const std::string call = "window.webkit.messageHandlers." + handler + ".postMessage(" + message + ")";
  // Each await ends before the next call starts, so the time is a sum of 200 latencies and not of
  // calls that overlap.
  const std::string loop = "for (let i = 0; i < 200; ++i) await " + call + ";";
  return std::stod(
      inPage(page, "const start = performance.now();" + loop + "return performance.now() - start;"));
}

}  // namespace

int main() {
  PageWorld world;
  world.serve("VelmorArtifacts", "prime", [](PageCall call) -> Task<Json> { co_return call.options; });
  world.openPage();
  const PlainPage plain(world.page->widget());

  const std::string message = "{plugin: 'VelmorArtifacts', method: 'prime', options: {id: 7}}";
  const auto ours = [&] { return timeCalls(world.page->widget(), "velmorDesktop", message); };
  const auto object = [&] { return timeCalls(plain.widget(), "plain", message); };
  const auto text = [&] { return timeCalls(plain.widget(), "plain", "JSON.stringify(" + message + ")"); };
  bench::compareTimes("200 small calls of the page, against plain script messages", 60, ours, object, 1.3);
  bench::compareTimes("The same against plain messages of text, which are faster", 60, ours, text, 1.3);
}
