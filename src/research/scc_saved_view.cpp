#include "research/scc_saved_view.h"

#include <utility>

#include "desktop/program_window.h"

namespace velmor {
namespace {

constexpr int kWidth = 900;
constexpr int kHeight = 700;
constexpr int kNarrowestList = 160;
constexpr int kUsualList = 320;
constexpr int kNarrowestDetail = 200;

GtkWidget* newWindow(GtkWidget* list, GtkWidget* detail) {
  GtkWidget* panes = gtk_paned_new(GTK_ORIENTATION_HORIZONTAL);
  gtk_paned_set_start_child(GTK_PANED(panes), list);
  gtk_paned_set_end_child(GTK_PANED(panes), detail);
  gtk_widget_set_size_request(list, kNarrowestList, -1);
  gtk_widget_set_size_request(detail, kNarrowestDetail, -1);
  // What the person gains in width serves reading.
  gtk_paned_set_resize_start_child(GTK_PANED(panes), FALSE);
  gtk_paned_set_shrink_start_child(GTK_PANED(panes), FALSE);
  gtk_paned_set_shrink_end_child(GTK_PANED(panes), FALSE);
  gtk_paned_set_position(GTK_PANED(panes), kUsualList);
  gtk_widget_set_vexpand(panes, TRUE);
  gtk_widget_add_css_class(panes, "screen");

  GtkWidget* window = programWindow("Saved SCC content", {panes});
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth, kHeight);
  keepFromMinimizing(window);
  return window;
}

}  // namespace

SCCSavedView::SCCSavedView(std::shared_ptr<SCCSavedModel> model, std::function<void()> close)
    : model_(std::move(model)),
      list_([this] { return model_->list(); }),
      detail_([this] {
        return Row{
            .kind = Row::Kind::document, .id = "scc-detail", .text = model_->detail(), .label = "Saved text"};
      }),
      window_(Ref<GtkWidget>::keep(newWindow(list_.widget(), detail_.widget()))),
      closing_(connectWhile<gboolean(GtkWindow*)>(window_.get(), "close-request",
                                                  [close = std::move(close)](auto*) {
                                                    close();
                                                    return TRUE;
                                                  })) {
  model_->onChange([this] {
    list_.redraw();
    detail_.redraw();
  });
  model_->askThrough([this](Question question) -> Task<bool> {
    co_return co_await ask(Ref<GtkWindow>::keep(window()), std::move(question));
  });
  gtk_window_present(window());
}

SCCSavedView::~SCCSavedView() {
  model_->onChange([] {});
  gtk_window_destroy(window());
}

}  // namespace velmor
