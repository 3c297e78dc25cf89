#include "browser/scc_tabs.h"

#include <algorithm>
#include <utility>

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"

namespace velmor {
namespace {

constexpr std::size_t kMostTabs = 12;

}  // namespace

bool SCCTabs::has(const Tab& tab) const { return std::ranges::find(tabs_, tab) != tabs_.end(); }
bool SCCTabs::isFull() const { return tabs_.size() >= kMostTabs; }

void SCCTabs::add(Tab tab) {
  tabs_.push_back(tab);
  active_ = std::move(tab);
  changed_();
}

void SCCTabs::addPopup(Tab tab) {
  ++popupCount_;
  add(std::move(tab));
}

void SCCTabs::activate(const Tab& tab) {
  if (!has(tab) || tab == active_) return;
  active_ = tab;
  changed_();
}

void SCCTabs::close(const Tab& tab) {
  const auto place = std::ranges::find(tabs_, tab);
  if (place == tabs_.end()) return;
  const Tab closed = std::move(*place);
  tabs_.erase(place);
  if (closed == active_) active_ = tabs_.empty() ? nullptr : tabs_.back();
  closed->close();
  changed_();
}

void SCCTabs::closeAll() {
  active_ = nullptr;
  for (const auto& tab : std::exchange(tabs_, {})) tab->close();
  changed_();
}

void SCCTabs::makeRoom() {
  if (!isFull()) return;
  for (const auto& tab : std::vector(tabs_)) {
    if (tab != active_ && isAt(tab, scc_pages::kCitation)) close(tab);
  }
  if (isFull()) throw DesktopFailure::manual(kNoMoreTabs);
}

void SCCTabs::closeWorkflowTabs(const Tab& start, const std::vector<Tab>& before) {
  const auto isNew = [&](const Tab& tab) { return std::ranges::find(before, tab) == before.end(); };
  if (!has(start) || std::ranges::none_of(tabs_, isNew)) return;
  activate(start);
  for (const auto& tab : std::vector(tabs_)) {
    if (isNew(tab)) close(tab);
  }
}

bool isAt(const SCCTabs::Tab& tab, std::string_view path) {
  const auto address = tab ? tab->address() : std::nullopt;
  return DesktopPolicy::isResearchSiteURL(address) && address->path() == path;
}

}  // namespace velmor
