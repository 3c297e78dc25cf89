/*
 * Checks which tab is shown as tabs are added, closed or left over from a workflow, and when a tab
 * counts as being at a page. The fixture holds the SCCTabs under test, and add() puts in a played
 * tab that stands at the root of the site.
 */
#include "browser/scc_tabs.h"

#include <gtest/gtest.h>

#include "support/played_tab.h"

using namespace velmor;
using namespace velmor::test;

namespace {

struct Tabs : testing::Test {
  std::shared_ptr<PlayedTab> add() {
    const auto tab = std::make_shared<PlayedTab>(onSite("/"));
    tabs.add(tab);
    return tab;
  }
  SCCTabs tabs;
};

}  // namespace

TEST_F(Tabs, ShowTheLastOneWhenTheShownOneIsClosed) {
  const auto first = add();
  const auto second = add();
  const auto third = add();
  tabs.activate(first);
  // The last tab takes over, not the neighbour: third and not second.
  tabs.close(tabs.active());
  EXPECT_TRUE(first->closed);
  EXPECT_EQ(tabs.active(), third);
  tabs.close(second);
  EXPECT_EQ(tabs.active(), third);
  tabs.close(third);
  EXPECT_EQ(tabs.active(), nullptr);
}

TEST_F(Tabs, LeaveWithTheWorkflowThatOpenedThem) {
  const auto other = add();
  const auto start = add();
  tabs.activate(start);
  const auto before = tabs.all();
  // Nothing was opened since the list was taken, so nothing is closed.
  tabs.closeWorkflowTabs(start, before);
  EXPECT_EQ(tabs.active(), start);

  const auto viewer = std::make_shared<PlayedTab>();
  tabs.addPopup(viewer);
  tabs.closeWorkflowTabs(start, before);
  EXPECT_TRUE(viewer->closed);
  EXPECT_EQ(tabs.active(), start);
  EXPECT_EQ(tabs.all(), (std::vector<SCCTabs::Tab>{other, start}));

  const auto popup = std::make_shared<PlayedTab>();
  tabs.addPopup(popup);
  tabs.close(start);
  // With start gone there is nowhere to return to, so popup stays open although it is not in the
  // list. The count of popups is 2 because it still includes the closed viewer.
  tabs.closeWorkflowTabs(start, {other});
  EXPECT_FALSE(popup->closed);
  EXPECT_EQ(tabs.popupCount(), 2);
}

TEST_F(Tabs, AreAtAPageOnlyOnTheResearchSite) {
  EXPECT_FALSE(isAt(nullptr, "/"));
  EXPECT_FALSE(isAt(std::make_shared<PlayedTab>(), "/"));
  EXPECT_FALSE(
      isAt(std::make_shared<PlayedTab>("https://other.test/Members/Print.aspx"), "/Members/Print.aspx"));
  const auto tab = std::make_shared<PlayedTab>(onSite("/Members/Print.aspx?id=1"));
  // The query does not matter, but the case of the path does.
  EXPECT_TRUE(isAt(tab, "/Members/Print.aspx"));
  EXPECT_FALSE(isAt(tab, "/members/print.aspx"));
}
