#include "desktop/row_view.h"

#include <string>
#include <utility>

#include "desktop/focus.h"
#include "desktop/row_piece.h"
#include "desktop/style_sheet.h"

namespace velmor {
namespace {

/// The focus and what is around it, up to the view; empty when it is elsewhere.
std::vector<Ref<GtkWidget>> placeOfFocus(GtkWidget* view, GtkWidget* focus) {
  std::vector<Ref<GtkWidget>> place;
  if (!gtk_widget_is_ancestor(focus, view)) return place;
  for (GtkWidget* widget = focus; widget != view; widget = gtk_widget_get_parent(widget)) {
    place.push_back(Ref<GtkWidget>::keep(widget));
  }
  return place;
}

/// The widget itself or the first one below it that fits.
template <class Fits>
GtkWidget* findWidget(GtkWidget* widget, const Fits& fits) {
  if (fits(widget)) return widget;
  for (auto* child = gtk_widget_get_first_child(widget); child; child = gtk_widget_get_next_sibling(child)) {
    if (auto* found = findWidget(child, fits)) return found;
  }
  return nullptr;
}

/// Where a person goes on in a group of rows that has changed: in an entry to fill in, or else in what is
/// new.
GtkWidget* nextPlace(GtkWidget* group) {
  GtkWidget* empty = findWidget(group, [](GtkWidget* each) {
    return GTK_IS_TEXT(each) && gtk_widget_get_mapped(each) &&
           *gtk_editable_get_text(GTK_EDITABLE(each)) == 0;
  });
  if (empty) return empty;
  return findWidget(group, [](GtkWidget* each) {
    // Whatever was there before has been laid out.
    const bool isNew = gtk_widget_get_mapped(each) && gtk_widget_get_width(each) == 0;
    return isNew && gtk_widget_get_focusable(each) && gtk_widget_is_sensitive(each) && !GTK_IS_LABEL(each);
  });
}

/// To the row in its place, or else to what is around the list.
void leadOnFromGoneRow(GtkWidget* list) {
  for (GtkWidget* room : {list, GTK_WIDGET(gtk_widget_get_root(list))}) {
    if (gtk_widget_child_focus(room, GTK_DIR_TAB_FORWARD)) return;
  }
}

GtkWidget* widgetNamed(GtkWidget* view, const std::string& name) {
  return findWidget(view, [&](GtkWidget* each) { return name == gtk_widget_get_name(each); });
}

/// The widget of a row that came back after it went away with the focus.
GtkWidget* sameRow(GtkWidget* view, GtkWidget* before) {
  const std::string id = gtk_widget_get_name(before);
  return id.empty() || id == G_OBJECT_TYPE_NAME(before) ? nullptr : widgetNamed(view, id);
}

/// For a new widget, which has no place yet: a scrolled window around it would move to its own top. Unless
/// the person `isLed` there, whatever has got the focus meanwhile keeps it.
void giveFocusOnceLaidOut(GtkWidget* widget, bool isLed = false) {
  const auto next = [](GtkWidget* widget, GdkFrameClock*, gpointer isLed) -> gboolean {
    if (gtk_widget_get_mapped(widget) && gtk_widget_get_width(widget) == 0) return G_SOURCE_CONTINUE;
    if (isLed || !focusAround(widget)) giveFocus(widget);
    return G_SOURCE_REMOVE;
  };
  gtk_widget_add_tick_callback(widget, next, GINT_TO_POINTER(isLed), nullptr);
}

}  // namespace

RowView::RowView(std::function<Row()> screen)
    : screen_(std::move(screen)), root_(Ref<GtkWidget>::keep(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0))) {
  useStyleSheet();
  gtk_widget_add_css_class(root_.get(), "rows");
  pieces_ = std::make_unique<RowPieces>(GTK_BOX(root_.get()), [this] { redraw(); });
  draw();
}

RowView::~RowView() { drawing_.cancel(); }

GtkWidget* RowView::find(const std::string& id) const { return widgetNamed(root_.get(), id); }

void RowView::redraw() {
  if (std::exchange(waits_, true)) return;
  drawing_ = spawn([this]() -> Task<> {
    waits_ = false;
    draw();
    co_return;
  });
}

void RowView::redrawAndLeadTo(const std::string& id) {
  next_ = id;
  redraw();
}

void RowView::draw() {
  GtkWidget* focus = focusAround(root_.get());
  if (focus) place_ = placeOfFocus(root_.get(), focus);
  pieces_->show({screen_()});
  if (GtkWidget* next = next_.empty() ? nullptr : find(std::exchange(next_, ""))) {
    place_.clear();
    gtk_root_set_focus(gtk_widget_get_root(next), nullptr);
    return giveFocusOnceLaidOut(next, true);  // GTK may first move the focus by itself.
  }
  // What has the focus may be lost to another view of the window, which then remembers it.
  focusAround(root_.get()) ? place_.clear() : restoreFocus();
}

/// Back to where the person was, or else to what has taken its place.
void RowView::restoreFocus() {
  if (place_.empty()) return;
  if (!gtk_widget_is_ancestor(place_.front().get(), root_.get())) {
    GtkWidget* same = sameRow(root_.get(), place_.front().get());
    if (same && gtk_widget_is_sensitive(same)) {
      place_.clear();
      return giveFocusOnceLaidOut(same);
    }
  }
  for (const auto& widget : place_) {
    if (!gtk_widget_is_ancestor(widget.get(), root_.get())) continue;
    if (!gtk_widget_is_sensitive(widget.get())) {
      // Disabled with all that is around it, it comes back soon.
      if (!gtk_widget_is_sensitive(gtk_widget_get_parent(widget.get()))) return;
      continue;
    }
    if (widget.get() == place_.front().get()) {
      giveFocus(widget.get());
      return place_.clear();
    }
    if (GTK_IS_LIST_VIEW(widget.get())) {
      leadOnFromGoneRow(widget.get());
      return place_.clear();
    }
    if (GtkWidget* next = nextPlace(widget.get())) {
      giveFocusOnceLaidOut(next);
      return place_.clear();
    }
    break;
  }
  // Nothing else asks for the person, so they go on there when it comes back.
  place_.erase(place_.begin() + 1, place_.end());
}

}  // namespace velmor
