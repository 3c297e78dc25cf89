#include "research/scc_credential_sheet.h"

#include <utility>

#include "core/notifications.h"
#include "core/outcome.h"
#include "core/run_queue.h"
#include "desktop/row_view.h"
#include "desktop/sheet.h"
#include "research/scc_credential_view.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr auto kTitle = "SCC Online";
constexpr int kWidth = 480;

Row header() {
  return {.kind = line, .style = "header", .rows = {{.text = kTitle, .style = "headline", .wide = true}}};
}

}  // namespace

struct SCCCredentialSheet::Presentation {
  Presentation(const Ref<GtkWindow>& over, SCCCredentialStore& logins, const OfflineAccount& account,
               const std::optional<SCCCredentialSummary>& saved, const std::function<void()>& close)
      : view({.logins = logins,
              .account = account,
              .saved = saved,
              .redraw = [this] { body.redraw(); },
              .completed = close}),
        sheet({.parent = over,
               .title = kTitle,
               .content = Ref<GtkWidget>::keep(body.widget()),
               .width = kWidth,
               .header = Ref<GtkWidget>::keep(top.widget())},
              close) {
    gtk_widget_add_css_class(body.widget(), "screen");
    gtk_window_set_resizable(sheet.window(), FALSE);
  }

  SCCCredentialView view;
  RowView top{header};
  RowView body{[this] { return view.rows(); }};
  Sheet sheet;
  Observer accountChange;
};

bool SCCCredentialSheet::present(const Ref<GtkWindow>& over, const OfflineAccount& account,
                                 const std::optional<SCCCredentialSummary>& saved) {
  if (open_) return true;
  if (!over || hasSheet(over.get())) return false;
  open_ = std::make_shared<Presentation>(over, logins_, account, saved, [this] { close(); });
  // Whoever signs in next is not to find another person's login.
  open_->accountChange = observe<MobileAccountChanged>([this, account](const auto&) {
    if (!attempt([&] { accounts_.ensureCurrent(account); })) close();
  });
  return true;
}

void SCCCredentialSheet::close() {
  // Later, because the sheet itself may have asked.
  post([open = std::exchange(open_, nullptr)] {});
}

}  // namespace velmor
