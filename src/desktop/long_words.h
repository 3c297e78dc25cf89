#pragma once

#include <gtk/gtk.h>

#include "platform/gobject.h"

namespace velmor {

/// Lets a label break a name or an address that is longer than its line. A hyphen would look like a part of
/// it.
inline void breakLongWords(GtkLabel* label) {
  gtk_label_set_wrap(label, TRUE);
  gtk_label_set_wrap_mode(label, PANGO_WRAP_WORD_CHAR);
  const Owned<PangoAttrList, pango_attr_list_unref> attributes(pango_attr_list_new());
  pango_attr_list_insert(attributes.get(), pango_attr_insert_hyphens_new(FALSE));
  gtk_label_set_attributes(label, attributes.get());
}

}  // namespace velmor
