#include "browser/scc_citations.h"

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"

namespace velmor {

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
  try {
    co_await with_.pages.until(hasOpened, holder, std::chrono::seconds(20));
  } catch (const DesktopFailure& failure) {
    if (failure.kind() != DesktopFailure::Kind::timeout) throw;
    co_return false;
  }
  co_return true;
}

}  // namespace velmor
