#include "desktop/secret_entry.h"

#include <string>

#include "platform/gobject.h"

namespace velmor {
namespace {

/// GTK reads the text from here when a screen reader asks for it.
const char* shownText(GtkEditable* entry) {
  GtkEditable* typed = gtk_editable_get_delegate(entry);
  const char* text = gtk_editable_get_text(typed);
  if (gtk_text_get_visibility(GTK_TEXT(typed))) return text;
  std::string dots;
  for (glong i = g_utf8_strlen(text, -1); i > 0; --i) dots += "●";
  char* shown = g_strdup(dots.c_str());
  g_object_set_data_full(G_OBJECT(entry), "velmor-shown", shown, g_free);
  return shown;
}

GType secretEntryType() {
  GTypeQuery usual;
  g_type_query(GTK_TYPE_PASSWORD_ENTRY, &usual);
  const GTypeInfo info{.class_size = static_cast<guint16>(usual.class_size),
                       .instance_size = static_cast<guint16>(usual.instance_size)};
  const GType made =
      g_type_register_static(GTK_TYPE_PASSWORD_ENTRY, "VelmorSecretEntry", &info, G_TYPE_FLAG_NONE);
  const GInterfaceInfo editable{.interface_init = [](gpointer methods, gpointer) {
    static_cast<GtkEditableInterface*>(methods)->get_text = shownText;
  }};
  g_type_add_interface_static(made, GTK_TYPE_EDITABLE, &editable);
  return made;
}

/// Ends what GTK has connected to tell a screen reader of each character. It does so whenever the entry comes
/// into a window, and always after us.
void keepFromReaders(GtkWidget* entry, GtkEditable* typed) {
  gpointer teller = g_object_get_data(G_OBJECT(entry), "accessible-text-data");
  if (!teller) return;
  // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): flags are joined
  constexpr auto kMatch = GSignalMatchType(G_SIGNAL_MATCH_ID | G_SIGNAL_MATCH_DATA);
  for (const char* signal : {"insert-text", "delete-text"}) {
    g_signal_handlers_disconnect_matched(typed, kMatch, g_signal_lookup(signal, GTK_TYPE_EDITABLE), 0,
                                         nullptr, nullptr, teller);
  }
}

}  // namespace

GtkWidget* secretEntry() {
  static const GType type = secretEntryType();
  auto* entry = GTK_WIDGET(g_object_new(type, "show-peek-icon", TRUE, nullptr));
  GtkEditable* typed = gtk_editable_get_delegate(GTK_EDITABLE(entry));
  connect<void(GtkEditable*, const char*, int, int*)>(
      typed, "insert-text", [entry](auto* text, auto&&...) { keepFromReaders(entry, text); });
  connect<void(GtkEditable*, int, int)>(typed, "delete-text",
                                        [entry](auto* text, auto&&...) { keepFromReaders(entry, text); });
  return entry;
}

}  // namespace velmor
