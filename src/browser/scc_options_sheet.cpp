#include "browser/scc_options_sheet.h"

#include <utility>

#include "desktop/scrolling.h"

namespace velmor {
namespace {

constexpr int kWidth = 620;
constexpr int kHeight = 760;

}  // namespace

SCCOptionsSheet::SCCOptionsSheet(const Ref<GtkWindow>& over, const Json& options, const Json& facets,
                                 SCCSearchOptions::Apply apply, const std::function<void()>& onCancel)
    : options_(options, facets, std::move(apply)),
      sheet_({.parent = over,
              .title = "SCC search options",
              .content = content(),
              .width = kWidth,
              .height = kHeight},
             onCancel) {}

Ref<GtkWidget> SCCOptionsSheet::content() {
  GtkWidget* scrolled = scrolling(form_.widget());
  gtk_widget_set_vexpand(scrolled, TRUE);
  auto column = Ref<GtkWidget>::keep(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0));
  gtk_widget_add_css_class(column.get(), "screen");
  gtk_box_append(GTK_BOX(column.get()), scrolled);
  gtk_box_append(GTK_BOX(column.get()), buttons_.widget());
  return column;
}

}  // namespace velmor
