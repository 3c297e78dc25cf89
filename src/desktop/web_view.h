#pragma once

#include <webkit/webkit.h>

#include "desktop/page_end.h"
#include "desktop/pdf_viewer.h"
#include "desktop/popover_presses.h"
#include "desktop/printing.h"
#include "platform/gobject.h"

namespace velmor {

/// Makes a web view with the given properties, names and values in turn. All web views come from here: making
/// one leaves another OpenGL context current than GTK believes, and on Wayland the next window that is drawn
/// would end the program.
template <class... Properties>
Ref<WebKitWebView> makeWebView(Properties... properties) {
  auto view =
      Ref<WebKitWebView>::keep(WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, properties..., nullptr)));
  gdk_gl_context_clear_current();
  // In each context, the library's own too: with any other model it writes what pages load to the disk, in
  // the clear.
  webkit_web_context_set_cache_model(webkit_web_view_get_context(view.get()),
                                     WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
  // The library's own widget for key bindings would take the focus after a page's last field, and keep it. It
  // would also keep all that is typed into pages, passwords too, where other programs read it as a screen
  // reader does.
  for (auto* own = gtk_widget_get_first_child(GTK_WIDGET(view.get())); own;
       own = gtk_widget_get_next_sibling(own)) {
    gtk_widget_set_can_focus(own, FALSE);
    if (!GTK_IS_TEXT_VIEW(own)) continue;
    gtk_text_view_set_editable(GTK_TEXT_VIEW(own), FALSE);
    // The menu key would open this text's own menu, in which nothing can be chosen.
    gtk_widget_action_set_enabled(own, "menu.popup", FALSE);
    // A text that can't be changed leads on with the Tab key, which belongs to the page.
    connect<void(GtkWidget*, GtkDirectionType)>(
        own, "move-focus", [](auto* text, auto) { g_signal_stop_emission_by_name(text, "move-focus"); });
  }
  preparePdfViewer(webkit_web_view_get_user_content_manager(view.get()));
  leaveOutReloadOfPdfs(view.get());
  leadOutOnce(GTK_WIDGET(view.get()));
  keepFromPopoverPresses(GTK_WIDGET(view.get()));
  printOnlyForThePerson(view.get());
  return view;
}

}  // namespace velmor
