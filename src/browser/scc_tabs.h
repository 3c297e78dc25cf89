#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "browser/scc_tab.h"

namespace velmor {

/// Tells the person, in whatever window they are, that there are as many tabs as there may be.
inline constexpr auto kNoMoreTabs =
    "SCC can't open another tab. Close one in the SCC Online window, then try again.";

/// The tabs of the research browser in their order. As long as there are any, one of them is shown.
class SCCTabs {
 public:
  using Tab = std::shared_ptr<SCCTab>;

  /// `changed` is told when other tabs are there, or another one is shown.
  explicit SCCTabs(std::function<void()> changed = [] {}) : changed_(std::move(changed)) {}

  const std::vector<Tab>& all() const { return tabs_; }
  /// None without tabs.
  Tab active() const { return active_; }
  bool has(const Tab& tab) const;
  /// Then the site opens no more windows.
  bool isFull() const;

  /// The new tab is shown.
  void add(Tab tab);
  /// The same for a window that the site has opened.
  void addPopup(Tab tab);
  /// How many windows the site has opened since the program began. Whoever expects one compares.
  int popupCount() const { return popupCount_; }

  void activate(const Tab& tab);
  /// In place of the tab that was shown, the last one is.
  void close(const Tab& tab);
  void closeAll();
  /// For a window that the site is to open, in place of the forms that citations were typed into. Throws
  /// `DesktopFailure::manual` when these aren't enough: without the window, a judgement would seem to be
  /// missing.
  void makeRoom();
  /// For the end of a workflow that began in `start` when there were these tabs: closes those that came since
  /// and shows `start` again. Without any, or when `start` has gone, everything stays.
  void closeWorkflowTabs(const Tab& start, const std::vector<Tab>& before);

 private:
  std::function<void()> changed_;
  std::vector<Tab> tabs_;
  Tab active_;
  int popupCount_ = 0;
};

/// Whether the tab shows the research site's page of exactly this path, or loads it. No tab shows none.
bool isAt(const SCCTabs::Tab& tab, std::string_view path);

}  // namespace velmor
