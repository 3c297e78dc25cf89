#include "desktop/browser_sign_in.h"

#include <stdexcept>
#include <utility>

#include "core/outcome.h"
#include "desktop/sheet.h"

namespace velmor {
namespace {

/// Browsers ask before they open an address of ours, and not everybody answers.
constexpr std::chrono::seconds kLongestSignOut{10};
/// The page that signs the former person out and has not opened yet, and the address that it ends with.
constexpr auto kOwedSignOut = "desktop.owedBrowserSignOut";

Ref<GtkWidget> notice() {
  auto widget = Ref<GtkWidget>::keep(adw_status_page_new());
  auto* page = ADW_STATUS_PAGE(widget.get());
  adw_status_page_set_icon_name(page, "web-browser-symbolic");
  adw_status_page_set_title(page, "Continue in your browser");
  adw_status_page_set_description(page, "Finish there. This window closes by itself.");
  return widget;
}

}  // namespace

BrowserSignIn::BrowserSignIn(const NetworkState& network, Preferences& preferences,
                             std::function<bool(const std::string&)> open)
    : network_(network), preferences_(preferences), open_(std::move(open)) {
  const auto owed = preferences_.texts(kOwedSignOut);
  if (owed && owed->size() == 2)
    signOut_ = {.url = owed->front(), .end = owed->back(), .ended = {}, .limit = {}};
}

Task<std::string> BrowserSignIn::present(Page page) {
  const bool mustWait = isSigningOut();
  // The browser would show the page as soon as it can, and may still know the former person.
  if (mustWait && !network_.connected()) throw WebSignInUnreachable();
  if (mustWait && !signOut_->limit) openSignOut();
  Waiting waiting{.isAnswer = page.isAnswer, .answer = {}};
  struct Listed {
    std::vector<Waiting*>& all;
    Waiting* one;
    ~Listed() { std::erase(all, one); }
  };
  waiting_.push_back(&waiting);
  const Listed listed{waiting_, &waiting};
  const auto open = [&] {
    if (!open_(page.url)) waiting.answer.fail(std::runtime_error("no browser opens the sign-in page"));
  };
  Held<> opening;
  if (mustWait) {
    opening = spawn([&]() -> Task<> {
      co_await signedOut();
      open();
    });
  } else {
    // Only the active window may send the browser to the front, and the sheet is not active yet when it
    // appears.
    open();
  }
  const Sheet sheet(
      {.parent = page.parent, .title = page.title, .content = notice(), .width = 420, .height = 360},
      [&] { waiting.answer.fail(WebSignInClosed()); });
  co_return co_await waiting.answer.wait();
}

void BrowserSignIn::signOut(const std::string& url, const std::string& end) {
  signOut_ = {.url = url, .end = end, .ended = {}, .limit = {}};
  if (network_.connected()) return openSignOut();
  // A disk that refuses this must not keep the person signed in.
  attempt([&] { preferences_.set(kOwedSignOut, Json::array({url, end})); });
}

void BrowserSignIn::openSignOut() {
  signOut_->limit = Clock::system().now() + kLongestSignOut;
  if (open_(signOut_->url)) attempt([this] { preferences_.remove(kOwedSignOut); });
}

bool BrowserSignIn::isSigningOut() const {
  if (!signOut_ || signOut_->ended.settled()) return false;
  return !signOut_->limit || Clock::system().now() < *signOut_->limit;
}

Task<> BrowserSignIn::signedOut() const {
  const auto wait = [](Completion<> ended) -> Task<> { co_await ended.wait(); };
  auto& clock = Clock::system();
  co_await outcome(within(clock, *signOut_->limit - clock.now(), wait(signOut_->ended)));
  co_await stopIfCancelled();
}

bool BrowserSignIn::deliver(const std::string& address) {
  for (const Waiting* page : waiting_) {
    if (page->isAnswer(address)) return page->answer.resolve(address);
  }
  const bool isSignOut =
      signOut_ && signOut_->limit && address.starts_with(signOut_->end) && signOut_->ended.resolve();
  return isSignOut && waiting_.empty();
}

}  // namespace velmor
