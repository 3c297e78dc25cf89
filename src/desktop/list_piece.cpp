#include "desktop/list_piece.h"

#include <algorithm>
#include <string>
#include <vector>

#include "desktop/scrolling.h"

namespace velmor {
namespace {

/// Gives the focus to the first in the row that takes it.
gboolean enter(GtkWidget* row) {
  for (auto* part = gtk_widget_get_first_child(row); part; part = gtk_widget_get_next_sibling(part)) {
    if (gtk_widget_grab_focus(part) || enter(part)) return TRUE;
  }
  return FALSE;
}

/// For the arrow keys, which lead from row to row: on the row itself the Enter key would do nothing.
GtkWidget* rowAround(GtkWidget* content) {
  static const GType type = g_type_register_static_simple(
      GTK_TYPE_BOX, "VelmorListRow", sizeof(GtkBoxClass),
      [](gpointer ours, gpointer) { GTK_WIDGET_CLASS(ours)->grab_focus = enter; }, sizeof(GtkBox), nullptr,
      G_TYPE_FLAG_NONE);
  auto* row = static_cast<GtkWidget*>(g_object_new(type, "orientation", GTK_ORIENTATION_VERTICAL, nullptr));
  gtk_box_append(GTK_BOX(row), content);
  return row;
}

}  // namespace

ListPiece::ListPiece(const Used& used)
    : RowPiece(scrolling(gtk_list_view_new(nullptr, nullptr)), used),
      ids_(Ref<GtkStringList>::adopt(gtk_string_list_new(nullptr))) {
  const auto factory = Ref<GtkListItemFactory>::adopt(gtk_signal_list_item_factory_new());
  const auto on = [&](const char* signal, std::function<void(GtkListItem*)> handler) {
    return connectWhile<void(GtkListItemFactory*, GtkListItem*)>(
        factory.get(), signal, [handler = std::move(handler)](auto*, GtkListItem* place) { handler(place); });
  };
  filling_ = on("bind", [this](GtkListItem* place) { fill(place); });
  leaving_ = on("teardown", [this](GtkListItem* place) { pieces_.erase(place); });

  auto* view = GTK_LIST_VIEW(gtk_scrolled_window_get_child(GTK_SCROLLED_WINDOW(widget())));
  const auto all = Ref<GtkNoSelection>::adopt(gtk_no_selection_new(G_LIST_MODEL(g_object_ref(ids_.get()))));
  gtk_list_view_set_model(view, GTK_SELECTION_MODEL(all.get()));
  gtk_list_view_set_factory(view, factory.get());
  gtk_widget_add_css_class(GTK_WIDGET(view), "records");  // A drop-down holds a list view of its own.
  gtk_widget_set_vexpand(widget(), TRUE);
}

void ListPiece::update() {
  updateIds();
  // An empty list would take the focus to where nobody sees it.
  gtk_widget_set_can_focus(widget(), row().rows.empty() ? FALSE : TRUE);
  for (const auto& [place, piece] : pieces_) fill(place);
}

void ListPiece::fill(GtkListItem* place) {
  const auto position = gtk_list_item_get_position(place);
  // GTK keeps some places for later whose row is gone.
  if (position == GTK_INVALID_LIST_POSITION) return;
  const Row& shown = row().rows[position];
  auto& piece = pieces_[place];
  // GTK also asks when a row has only moved.
  if (piece && piece->fits(shown)) {
    piece->show(shown);
    return;
  }
  piece = RowPiece::of(shown, used());
  gtk_list_item_set_child(place, rowAround(piece->widget()));
  // Only what is in the row can be used.
  gtk_list_item_set_activatable(place, FALSE);
  gtk_list_item_set_selectable(place, FALSE);
  // GTK 4.12 brought it. Before, only rows that can be selected take the focus.
  if (g_object_class_find_property(G_OBJECT_GET_CLASS(place), "focusable")) {
    g_object_set(place, "focusable", FALSE, nullptr);
  }
}

void ListPiece::updateIds() {
  const auto& rows = row().rows;
  const std::size_t before = g_list_model_get_n_items(G_LIST_MODEL(ids_.get()));
  const auto stays = [&](std::size_t was, std::size_t is) {
    return rows[is].id == gtk_string_list_get_string(ids_.get(), static_cast<guint>(was));
  };
  const auto least = std::min(before, rows.size());
  std::size_t above = 0;
  while (above < least && stays(above, above)) ++above;
  std::size_t below = 0;
  while (below < least - above && stays(before - 1 - below, rows.size() - 1 - below)) ++below;

  std::vector<const char*> added;
  for (std::size_t i = above; i < rows.size() - below; ++i) added.push_back(rows[i].id.c_str());
  added.push_back(nullptr);
  gtk_string_list_splice(ids_.get(), static_cast<guint>(above), static_cast<guint>(before - above - below),
                         added.data());
}

}  // namespace velmor
