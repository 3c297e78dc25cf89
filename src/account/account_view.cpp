/*
 * Runs the account window: a stack of sections, the screen of the one on top, and a header and
 * body that are rebuilt from the model's state. Opening a section or going back changes the stack
 * first, then starts a refresh for the new top and redraws; the next body built replaces the
 * screen. Changes in the model come back as redraws. Session events can close the window, and
 * coming back from a billing page refreshes what it may have changed.
 */
#include "account/account_view.h"

#include <utility>

#include "account/account_rows.h"
#include "auth/billing_failure.h"
#include "auth/session.h"
#include "core/native_runtime.h"
#include "desktop/scrolling.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr int kWidth = 560;
constexpr int kHeight = 590;
constexpr auto kBack = "account-back";

}  // namespace

NativeAccountView::NativeAccountView(const Ref<GtkWindow>& over,
                                     const NativeAccountModel::Authorization& owner,
                                     NativeAccountSection section, const Collaborators& with,
                                     std::function<void()> close)
    : close_(std::move(close)),
      model_(std::make_shared<NativeAccountModel>(owner, with.account)),
      context_{.model = model_,
               .clock = with.account.clock,
               .redraw = [this] { redraw(); },
               .reload = [this] { reload(); },
               .open = [this](NativeAccountSection next) { open(next); },
               .openOutside = with.openOutside,
               .openBilling = [this](const std::string& url) { return openBilling(url); },
               .ask = [this](Question question) -> Task<bool> {
                 // The sheet does not exist yet when this context is made, so its window is looked
                 // up when a question is asked.
                 co_return co_await ask(Ref<GtkWindow>::keep(sheet_->window()), std::move(question));
               }} {
  // The overview is the empty path. A window opened straight at credits starts with a path of one,
  // so Back leads to the overview.
  if (section != NativeAccountSection::account) path_.push_back(section);
  // Comes before the row views, since body() calls into the screen.
  screen_ = AccountScreen::of(section, context_);
  header_ = std::make_unique<RowView>([this] { return header(); });
  body_ = std::make_unique<RowView>([this] { return body(); });
  scroller_ = scrolling(body_->widget());
  gtk_widget_add_css_class(scroller_, "screen");
  sheet_ = std::make_unique<Sheet>(Sheet::Setup{.parent = over,
                                                .title = "Velmor.Law account",
                                                .content = Ref<GtkWidget>::keep(scroller_),
                                                .width = kWidth,
                                                .height = kHeight,
                                                .header = Ref<GtkWidget>::keep(header_->widget())},
                                   [this] { done(); });
  gtk_window_set_resizable(sheet_->window(), FALSE);
  // Registered once the views exist, because a redraw uses both of them.
  model_->onChange([this] { redraw(); });
  observeSession();
  reload();
}

// Others may share the model, and a change that is still running can outlast the window. Without
// this, its next news would call a view that is gone.
NativeAccountView::~NativeAccountView() { model_->onChange({}); }

void NativeAccountView::observeSession() {
  // A lock closes the window at once, even while saving; it does not pass through done().
  observers_.push_back(observe<SessionLocked>([this](const auto&) { close_(); }));
  observers_.push_back(observe<SessionChanged>([this](const auto&) {
    // The event alone is no reason to close: the window stays as long as the model's session is
    // still the current one.
    if (!model_->isCurrent()) close_();
  }));
  // Not this window's own activity, which ends with every menu that opens.
  observers_.push_back(observe<RuntimeLifecycleChanged>([this](const RuntimeLifecycleChanged& event) {
    if (event.isActive) cameBack();
  }));
}

NativeAccountSection NativeAccountView::section() const {
  return path_.empty() ? NativeAccountSection::account : path_.back();
}

void NativeAccountView::open(NativeAccountSection section) {
  path_.push_back(section);
  showSection();
  header_->redrawAndLeadTo(kBack);
}

void NativeAccountView::back() {
  // A second press may come before the button of the first is gone.
  if (path_.empty()) return;
  // Must be read before the pop, since section() is the last entry of the path. It tells which row
  // of the section above to lead to.
  auto left = section();
  path_.pop_back();
  // Whoever came straight to data sharing finds it in the profile.
  if (path_.empty() && left == NativeAccountSection::privacy) left = NativeAccountSection::profile;
  showSection();
  body_->redrawAndLeadTo(account_rows::wayTo(left));
}

void NativeAccountView::showSection() {
  // The rows of the last section can be pressed until they are gone.
  leaving_ = true;
  // The scroller is shared by all sections, so the new one would otherwise start as far down as
  // the last was scrolled.
  gtk_adjustment_set_value(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scroller_)), 0);
  reload();
}

void NativeAccountView::reload() {
  // Asks for the section on top of the path, so the path has to be changed before this is called.
  // The redraw follows at once and does not wait for the answer.
  loading_ = spawn(model_, &NativeAccountModel::refresh, section());
  redraw();
}

void NativeAccountView::redraw() {
  header_->redraw();
  body_->redraw();
}

void NativeAccountView::done() {
  // The Done button is disabled while saving, but the sheet calls this too, so the check has to be
  // here as well.
  if (!model_->state().saving) close_();
}

bool NativeAccountView::openBilling(const std::string& url) {
  // A press that comes at the wrong time is dropped. The answer is still true because the billing
  // screen shows false as a page that could not be opened.
  if (!model_->isUsable() || model_->state().loading) return true;
  // The program may lose the focus before the call returns.
  awaitingBillingReturn_ = true;
  // A page that did not open leaves nothing to wait for, so the flag is taken back.
  awaitingBillingReturn_ = context_.openOutside(url);
  return awaitingBillingReturn_;
}

void NativeAccountView::cameBack() {
  // The exchange makes one visit count once, however often the program becomes active afterwards.
  // It is not reached while the model is unusable, so the flag then stays set.
  if (!model_->isUsable() || !std::exchange(awaitingBillingReturn_, false)) return;
  const auto shown = section();
  // Other sections are not reloaded, but the rest of the program is told in either case, as the
  // plan may have changed.
  if (shown == NativeAccountSection::subscriptions || shown == NativeAccountSection::credits) reload();
  notify(AccountChanged{});
}

Row NativeAccountView::header() {
  const auto& state = model_->state();
  Row all{.kind = line, .style = "header", .spacing = 16};
  // In a binding conflict the body is the same for all sections, so there is no way back to offer.
  if (!path_.empty() && !state.hasBindingConflict) {
    // The section that Back leads to: with subscriptions and credits on the path it is "Usage &
    // billing", with credits alone it is "Account".
    const auto above = path_.size() > 1 ? path_[path_.size() - 2] : NativeAccountSection::account;
    all.rows.push_back({.kind = button,
                        .id = kBack,
                        .text = titleOf(above),
                        .icon = "go-previous-symbolic",
                        .label = "Back to " + titleOf(above),
                        .style = "flat",
                        .enabled = !state.saving,
                        .onPress = [this] { back(); }});
  }
  all.rows.push_back({.wide = true});
  // The spinner takes the place of Refresh, so the header offers no second refresh while one is
  // running or something is being saved.
  if (state.busy()) {
    all.rows.push_back({.kind = spinner});
  } else if (!state.hasBindingConflict) {
    all.rows.push_back({.kind = button,
                        .id = "account-refresh",
                        .icon = "view-refresh-symbolic",
                        .label = "Refresh",
                        .style = "flat",
                        .onPress = [this] { reload(); }});
  }
  all.rows.push_back({.kind = button,
                      .id = "account-done",
                      .text = "Done",
                      .style = "flat headline",
                      .enabled = !state.saving,
                      .onPress = [this] { done(); }});
  return all;
}

std::string NativeAccountView::title() const {
  const auto& state = model_->state();
  if (state.hasBindingConflict) return "Use your original sign-in method";
  // The title comes from the consent once it is loaded; until then the section's fixed title
  // stands in.
  if (section() == NativeAccountSection::privacy && state.consent) return state.consent->title();
  return titleOf(section());
}

Row NativeAccountView::body() {
  // Until the model loads the new section, its news are those of the last one, and were told there.
  const bool isNews = !std::exchange(leaving_, false);
  // The old screen is destroyed here, while its rows are being replaced, and not in open() or
  // back(): those can be called from a row of that screen. What was typed into it goes with it.
  if (!isNews) screen_ = AccountScreen::of(section(), context_);
  const auto& state = model_->state();
  Row all{.kind = column, .id = titleOf(section()), .style = "page", .spacing = 18};
  all.rows.push_back({.kind = heading, .text = title(), .style = "title"});
  // The end of an account shows what went wrong where it happened.
  if (isNews && state.error && (section() != NativeAccountSection::deletion || state.hasBindingConflict)) {
    all.rows.push_back(account_rows::failure(*state.error));
  }
  if (isNews && state.notice) {
    all.rows.push_back(
        {.kind = alert, .text = *state.notice, .icon = "AccountDone-symbolic", .style = "secondary"});
  }
  // A conflict hides the section altogether: the screen is not asked for its rows, and the one
  // action left is to switch the sign-in method.
  if (state.hasBindingConflict) {
    all.rows.push_back(
        {.text = NativeBillingFailure(NativeBillingFailure::Kind::accountBindingConflict).text()});
    all.rows.push_back({.kind = button,
                        .id = "account-switch",
                        .text = "Use another sign-in method",
                        .style = "prominent",
                        .enabled = !state.saving && model_->isCurrent(),
                        .onPress = [model = model_] { model->switchSignInMethod(); }});
    return all;
  }
  // Asked anew at each redraw, so a screen has to keep in its own fields what should last longer
  // than one set of rows.
  const auto rows = screen_->rows();
  all.rows.insert(all.rows.end(), rows.begin(), rows.end());
  return all;
}

}  // namespace velmor
