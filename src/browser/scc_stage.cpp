#include "browser/scc_stage.h"

#include <utility>

#include "browser/scc_site_pages.h"
#include "core/auth_failure.h"
#include "core/outcome.h"
#include "core/run_queue.h"
#include "core/text.h"
#include "desktop/bring_to_front.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kFocusMoves{1};

}  // namespace

SCCStage::SCCStage(Collaborators with)
    : with_(std::move(with)),
      typingElsewhere_([this](auto* window) { return !window_ || window != window_->window(); }, with_.clock),
      asked_(with_.clock.now()) {}

void SCCStage::show(const OfflineAccount& account, bool activate) {
  with_.accounts.ensureCurrent(account);
  if (with_.state.isDisconnecting) throw NativeAuthFailure::busy();
  if (!account_ || account_->generation != account.generation) {
    // First what can fail.
    auto configuration = configurationFor(account, with_.websiteData.of(account.ownerId));
    with_.reset();
    configuration_ = std::move(configuration);
    account_ = account;
    if (std::exchange(typist_, account.ownerId) != account.ownerId) texts_.input.clear();
    window_ = std::make_shared<SCCBrowserWindow>(with_.controls);
    say(kLoadingSite);
  }
  // The site may have closed the last one.
  if (with_.state.tabs.all().empty()) openTab("/");
  activate ? comeForward() : window_->showBehind();
  with_.tellOfRuns(account);
}

void SCCStage::comeForward() {
  // Who has only just asked is here, even if one window has lost the focus and the next not got it yet.
  const bool hasLeft = !hasActiveWindow() && with_.clock.now() - asked_ > kFocusMoves;
  hasLeft || typingElsewhere_.isLaterThan(asked_) ? window_->showBehind() : window_->bringToFront();
}

std::shared_ptr<const SCCTabConfiguration> SCCStage::configurationFor(
    const OfflineAccount& account, Ref<WebKitNetworkSession> session) const {
  const auto mayBrowse = [&accounts = with_.accounts, account] {
    return attempt([&] { accounts.ensureCurrent(account); });
  };
  const auto titled = [this] {
    if (window_) window_->redraw();
  };
  const auto isWatched = [this] { return window_ && window_->isActive(); };
  return std::make_shared<SCCTabConfiguration>(
      SCCTabHost{with_.state, mayBrowse, with_.openOutside, with_.arrived, with_.missed, with_.ended,
                 with_.unsaved, with_.crowded, titled, isWatched},
      std::move(session), with_.pageScript());
}

void SCCStage::openTab(const std::string& path) {
  const auto tab = std::make_shared<SCCWebTab>(configuration_, with_.clock);
  with_.state.tabs.add(tab);
  tab->load(scc_pages::addressOf(path));
}

void SCCStage::startAfresh(const std::string& path) {
  configuration_ = configurationFor(*account_, configuration_->session);
  with_.state.tabs.closeAll();
  openTab(path);
}

void SCCStage::tabsChanged() {
  if (!window_) return;
  const auto shown = std::dynamic_pointer_cast<SCCWebTab>(with_.state.tabs.active());
  window_->showPage(shown ? shown->widget() : nullptr);
  if (texts_.status == kViewingSource) texts_.status = kSiteIsReady;
  window_->redraw();
  const int popups = with_.state.tabs.popupCount();
  if (std::exchange(popups_, popups) == popups) return;
  // A site opens windows by itself, too. Who has clicked is there already.
  if (with_.state.isHeldByRun()) {
    window_->showBehind();
  } else if (with_.state.isBusy()) {
    comeForward();
  }
}

std::function<void()> SCCStage::returnToMainWindow() {
  const bool wasActive = window_ && window_->isActive();
  return [this, wasActive, before = std::weak_ptr(window_)] {
    const auto window = before.lock();
    if (wasActive || !window || window != window_ || !window->isActive()) return;
    window->hide();
    with_.showMainWindow();
  };
}

void SCCStage::change(const std::function<void(SCCWindowTexts&)>& change) {
  change(texts_);
  if (window_) window_->redraw();
}

void SCCStage::say(std::string text) {
  change([&](auto& texts) { texts.status = std::move(text); });
}

void SCCStage::sayOf(const std::string& words, std::string text) {
  say(trimmed(words) == trimmed(texts_.input) ? std::move(text) : "“" + words + "”: " + text);
}

void SCCStage::showActivity(std::string title) {
  const bool isOver = title.empty();
  change([&](auto& texts) {
    // The status line has told the remark already, and says more by now.
    texts.runs = {.queue = std::move(texts.runs.queue),
                  .title = std::move(title),
                  .remark = std::move(texts.runs.remark)};
  });
  if (isOver && account_) with_.tellOfRuns(*account_);
}

void SCCStage::offerCancelDownload(std::function<void()> cancel) {
  change([&](auto& texts) { texts.cancelDownload = std::move(cancel); });
}

void SCCStage::close() {
  with_.state.tabs.closeAll();
  account_.reset();
  configuration_.reset();
  texts_ = {.input = std::move(texts_.input), .status = std::move(texts_.status)};
  if (!window_) return;
  window_->hide();
  // Later, because the window itself may have asked.
  post([window = std::exchange(window_, nullptr)] {});
}

}  // namespace velmor
