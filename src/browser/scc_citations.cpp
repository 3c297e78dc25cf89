#include "browser/scc_citations.h"

#include "browser/scc_site_pages.h"
#include "browser/scc_site_policy.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"

namespace velmor {

Task<bool> SCCCitations::find(std::string citation, SCCRun run) {
  co_await with_.pages.navigate(scc_pages::kCitation, run);
  makeRoom();
  const auto parsed = co_await with_.pages.send("SCC_PARSE_CITATION", {{"citation", citation}}, run);
  const int count = with_.state.tabs.popupCount();
  const Json request{{"citation", citation}, {"parsed", parsed}};
  co_await with_.pages.send("SCC_FIND_BY_CITATION", {{"request", request}}, run);

  // A new window stands idle without an address at first.
  const auto hasOpened = [this, count] {
    const auto tab = with_.state.tabs.active();
    return with_.state.tabs.popupCount() > count && tab && !tab->isLoading() &&
           DesktopPolicy::isResearchSiteURL(tab->address());
  };
  try {
    co_await with_.pages.until(hasOpened, run, std::chrono::seconds(20));
  } catch (const DesktopFailure& failure) {
    if (failure.kind() != DesktopFailure::Kind::timeout) throw;
    co_return false;
  }
  co_return true;
}

/// Without room for the window of a hit, a judgement would seem to be missing.
void SCCCitations::makeRoom() {
  auto& tabs = with_.state.tabs;
  const auto isFull = [&tabs] { return !SCCSitePolicy::mayOpenWindow("", tabs.all().size(), false); };
  if (!isFull()) return;
  // Each lookup leaves the form that it was typed into.
  for (const auto& tab : std::vector(tabs.all())) {
    if (tab != tabs.active() && isAt(tab, scc_pages::kCitation)) tabs.close(tab);
  }
  if (isFull()) throw DesktopFailure::manual("Close a tab in this window, then look up the citation again.");
}

}  // namespace velmor
