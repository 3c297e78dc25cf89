#include "browser/scc_citations.h"

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"

namespace velmor {
namespace {

constexpr std::chrono::milliseconds kBetweenLooks{250};

}  // namespace

Task<bool> SCCCitations::find(std::string citation, SCCHolder holder) {
  co_await with_.pages.navigate(scc_pages::kCitation, holder);
  with_.state.tabs.makeRoom();
  const auto parsed = co_await with_.pages.send("SCC_PARSE_CITATION", {{"citation", citation}}, holder);
  const int count = with_.state.tabs.popupCount();
  const Json request{{"citation", citation}, {"parsed", parsed}};
  co_await with_.pages.send("SCC_FIND_BY_CITATION", {{"request", request}}, holder);

  // A new window stands idle without an address at first.
  const auto hasOpened = [this, count] {
    const auto tab = with_.state.tabs.active();
    return with_.state.tabs.popupCount() > count && tab && !tab->isLoading() &&
           DesktopPolicy::isResearchSiteURL(tab->address());
  };
  const Part<> none([this, holder]() -> Task<> { co_await untilSiteHasNone(holder); });
  const auto isDone = [&] { return hasOpened() || none.ended(); };
  try {
    co_await with_.pages.until(isDone, holder, std::chrono::seconds(20));
  } catch (const DesktopFailure& failure) {
    if (failure.kind() != DesktopFailure::Kind::timeout) throw;
    co_return false;
  }
  co_return hasOpened();
}

/// Only the page with the form tells. That any other can't is no failure.
Task<> SCCCitations::untilSiteHasNone(SCCHolder holder) {
  while (true) {
    co_await with_.clock.sleep(kBetweenLooks);
    const auto reply =
        co_await outcome(with_.pages.send("SCC_READ_EXECUTION_PROGRESS", Json::object(), holder), {});
    co_await stopIfCancelled();
    if (reply.succeeded() && optionalFlag(reply.value(), "failed") == true) co_return;
  }
}

}  // namespace velmor
