#pragma once

#include <gtk/gtk.h>

#include <string_view>

#include "core/text.h"
#include "platform/gobject.h"

namespace velmor {

/// Makes one line of what is pasted into an entry. A line that was copied whole brings its end along, which a
/// password would keep although nobody sees it; and a name may come from a document that breaks it in two.
inline void pasteOneLine(GtkWidget* entry) {
  connect<void(GtkEditable*, const char*, int, int*)>(
      gtk_editable_get_delegate(GTK_EDITABLE(entry)), "insert-text",
      [](GtkEditable* text, const char* added, int length, int* place) {
        const auto all = length < 0 ? std::string_view(added) : std::string_view(added, length);
        if (all.find_first_of("\r\n") == std::string_view::npos) return;
        g_signal_stop_emission_by_name(text, "insert-text");
        gtk_editable_insert_text(text, trimmed(replaced(all, "[\r\n]+", " ")).c_str(), -1, place);
      });
}

}  // namespace velmor
