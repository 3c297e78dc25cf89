#include "desktop/browser_sign_in.h"

#include <stdexcept>
#include <utility>

#include "core/dates.h"
#include "core/outcome.h"
#include "desktop/sheet.h"

namespace velmor {
namespace {

/// Browsers ask before they open an address of ours, and not everybody answers.
constexpr std::chrono::seconds kLongestSignOut{10};
/// The provider's pages remember a person for an hour, and somebody may take as long to sign in there.
constexpr std::chrono::hours kLongestVisit{2};
constexpr auto kVisitor = "desktop.signInBrowserVisitedSince";

Ref<GtkWidget> notice() {
  auto widget = Ref<GtkWidget>::keep(adw_status_page_new());
  auto* page = ADW_STATUS_PAGE(widget.get());
  adw_status_page_set_icon_name(page, "web-browser-symbolic");
  adw_status_page_set_title(page, "Continue in your browser");
  adw_status_page_set_description(
      page, "Finish there, and let it open Velmor.Law if it asks. This window closes by itself.");
  return widget;
}

}  // namespace

BrowserSignIn::BrowserSignIn(const NetworkState& network, Preferences& preferences,
                             std::function<bool(const std::string&)> open, Clock& clock)
    : network_(network), preferences_(preferences), open_(std::move(open)), clock_(clock) {
  const auto since = isoDate(preferences_.text(kVisitor).value_or(""));
  if (since) visitor_ = {.since = *since, .signedOut = {}, .limit = {}, .end = {}};
}

Task<std::string> BrowserSignIn::present(Page page) {
  const bool mustWait = page.signOut && knowsVisitor();
  // The browser would show the page as soon as it can, and may still know the former person.
  if (mustWait && !network_.connected()) throw WebSignInUnreachable();
  if (mustWait) signOut(*page.signOut);
  Waiting waiting{.isAnswer = page.isAnswer, .answer = {}};
  struct Listed {
    std::vector<Waiting*>& all;
    Waiting* one;
    ~Listed() { std::erase(all, one); }
  };
  waiting_.push_back(&waiting);
  const Listed listed{waiting_, &waiting};
  const auto open = [&] {
    if (!open_(page.url)) {
      waiting.answer.fail(std::runtime_error("no browser opens the sign-in page"));
    } else if (page.signOut) {
      expectVisitor();
    }
  };
  Held<> opening;
  if (mustWait) {
    opening = spawn([&]() -> Task<> {
      co_await visitorSignedOut();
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

void BrowserSignIn::signOut(const SignOut& page) {
  if (!knowsVisitor() || visitor_->limit || !network_.connected()) return;
  visitor_->limit = clock_.now() + kLongestSignOut;
  visitor_->end = page.end;
  if (open_(page.url)) attempt([this] { preferences_.remove(kVisitor); });
}

void BrowserSignIn::expectVisitor() {
  visitor_ = {.since = clock_.date(), .signedOut = {}, .limit = {}, .end = {}};
  // A disk that refuses this must keep nobody from signing in.
  attempt([this] { preferences_.set(kVisitor, isoText(visitor_->since)); });
}

bool BrowserSignIn::knowsVisitor() const {
  if (!visitor_ || visitor_->signedOut.settled()) return false;
  return visitor_->limit ? clock_.now() < *visitor_->limit : clock_.date() - visitor_->since < kLongestVisit;
}

Task<> BrowserSignIn::visitorSignedOut() const {
  const auto wait = [](Completion<> signedOut) -> Task<> { co_await signedOut.wait(); };
  co_await outcome(within(clock_, *visitor_->limit - clock_.now(), wait(visitor_->signedOut)));
  co_await stopIfCancelled();
}

bool BrowserSignIn::deliver(const std::string& address) {
  for (const Waiting* page : waiting_) {
    if (page->isAnswer(address)) return page->answer.resolve(address);
  }
  const bool isSignOut =
      visitor_ && visitor_->limit && address.starts_with(visitor_->end) && visitor_->signedOut.resolve();
  return isSignOut && waiting_.empty();
}

}  // namespace velmor
