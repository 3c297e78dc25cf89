#include "browser/scc_tabs.h"

#include <algorithm>
#include <utility>

#include "core/desktop_policy.h"

namespace velmor {

bool SCCTabs::has(const Tab& tab) const { return std::ranges::find(tabs_, tab) != tabs_.end(); }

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

void SCCTabs::closeWorkflowTabs(const Tab& start, std::size_t count) {
  if (tabs_.size() <= count || !has(start)) return;
  active_ = start;
  const std::vector<Tab> added(tabs_.begin() + static_cast<std::ptrdiff_t>(count), tabs_.end());
  tabs_.resize(count);
  for (const auto& tab : added) tab->close();
  changed_();
}

bool isAt(const SCCTabs::Tab& tab, std::string_view path) {
  const auto address = tab ? tab->address() : std::nullopt;
  return DesktopPolicy::isResearchSiteURL(address) && address->path() == path;
}

}  // namespace velmor
