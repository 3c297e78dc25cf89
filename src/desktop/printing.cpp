#include "desktop/printing.h"

#include <memory>
#include <utility>

#include "core/completion.h"
#include "desktop/bring_to_front.h"
#include "desktop/notice.h"
#include "platform/gobject.h"

namespace velmor {
namespace {

constexpr int kMostInARow = 2;
constexpr gint64 kQuiet = gint64{3} * G_USEC_PER_SEC;

/// What one site has printed of late.
struct Printing {
  Printing() { end.resolve(); }

  /// Each lasts until its dialog closes if the person would rather not, or until all is printed. The next may
  /// begin meanwhile.
  int operations = 0;
  Completion<> end;  // of them all
  int inARow = 0;
  gint64 latest = 0;
  bool isAwaited = false;  // By somebody who was there when its pages began to be drawn.

  bool isTooMuch() {
    const auto now = g_get_monotonic_time();
    const bool wasQuiet = now - std::exchange(latest, now) > kQuiet;
    inARow = wasQuiet ? 1 : inARow + 1;
    return inARow > kMostInARow;
  }
};

/// None while it is not shown.
GtkWindow* windowOf(WebKitWebView* view) {
  auto* root = gtk_widget_get_root(GTK_WIDGET(view));
  return GTK_IS_WINDOW(root) && gtk_widget_get_visible(GTK_WIDGET(root)) ? GTK_WINDOW(root) : nullptr;
}

/// None while the person is elsewhere.
GtkWindow* windowInUse(WebKitWebView* view) {
  auto* window = windowOf(view);
  return window && isInUse(window) ? window : nullptr;
}

using SharedPrinting = std::shared_ptr<Printing>;

/// One for all views of a session, because each window that a page opens would begin anew.
SharedPrinting printingOf(WebKitWebView* view) {
  constexpr auto kName = "velmor-printing";
  auto* session = G_OBJECT(webkit_web_view_get_network_session(view));
  if (const auto* known = static_cast<SharedPrinting*>(g_object_get_data(session, kName))) return *known;
  const auto printing = std::make_shared<Printing>();
  g_object_set_data_full(session, kName, new SharedPrinting(printing),
                         [](gpointer data) { delete static_cast<SharedPrinting*>(data); });
  return printing;
}

/// The library lets go of the operation at its end.
void follow(WebKitPrintOperation* operation, const SharedPrinting& printing) {
  if (printing->operations++ == 0) printing->end = {};
  g_object_set_data_full(G_OBJECT(operation), "velmor-printing", new SharedPrinting(printing),
                         [](gpointer data) {
                           const std::unique_ptr<SharedPrinting> kept(static_cast<SharedPrinting*>(data));
                           if (--(*kept)->operations == 0) (*kept)->end.resolve();
                           (*kept)->latest = g_get_monotonic_time();
                         });
}

/// The library's dialog has closed by then, as if all were well.
void tellFailure(WebKitPrintOperation* operation, GtkWindow* over) {
  connect<void(WebKitPrintOperation*, GError*)>(
      operation, "failed", [window = Ref<GtkWindow>::keep(over)](auto*, GError* error) {
        const bool isThere = gtk_widget_get_visible(GTK_WIDGET(window.get()));
        if (isThere) showNotice(window.get(), "Printing has failed", error->message);
      });
}

/// What the person asks for is no row of a script's.
void startAnewWithEachPress(WebKitWebView* view) {
  GtkEventController* presses = gtk_event_controller_legacy_new();
  gtk_event_controller_set_propagation_phase(presses, GTK_PHASE_CAPTURE);
  connect<gboolean(GtkEventControllerLegacy*, GdkEvent*)>(
      presses, "event", [printing = printingOf(view)](auto*, GdkEvent* event) -> gboolean {
        const auto type = gdk_event_get_event_type(event);
        const bool isPress = type == GDK_BUTTON_PRESS || type == GDK_KEY_PRESS || type == GDK_TOUCH_BEGIN;
        if (isPress) printing->inARow = 0;
        return FALSE;
      });
  gtk_widget_add_controller(GTK_WIDGET(view), presses);
}

}  // namespace

void printOnlyForThePerson(WebKitWebView* view) {
  startAnewWithEachPress(view);
  connect<gboolean(WebKitWebView*, WebKitPrintOperation*)>(
      view, "print", [printing = printingOf(view)](auto* printed, auto* operation) -> gboolean {
        const bool isAwaited = std::exchange(printing->isAwaited, false);
        auto* window = isAwaited ? windowOf(printed) : windowInUse(printed);
        if (printing->isTooMuch() || !window) return TRUE;
        follow(operation, printing);
        tellFailure(operation, window);
        return FALSE;
      });
}

void awaitPrint(WebKitWebView* view) { printingOf(view)->isAwaited = windowInUse(view) != nullptr; }

bool isPrinting(WebKitWebView* view) { return !printingOf(view)->end.settled(); }

Task<> printed(Ref<WebKitWebView> view) {
  while (isPrinting(view.get())) co_await printingOf(view.get())->end.wait();
}

void closePrintDialogs(GtkWindow* over) {
  GListModel* all = gtk_window_get_toplevels();
  // From the end, because closing one can take others out.
  for (guint at = g_list_model_get_n_items(all); at-- > 0;) {
    const auto window = Ref<GtkWindow>::adopt(GTK_WINDOW(g_list_model_get_item(all, at)));
    // All dialogs of this kind are the library's own. It destroys them itself.
    const bool isMeant = !over || isPartOf(window.get(), over);
    if (isMeant && GTK_IS_DIALOG(window.get()))
      gtk_dialog_response(GTK_DIALOG(window.get()), GTK_RESPONSE_CANCEL);
  }
}

}  // namespace velmor
