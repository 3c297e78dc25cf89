#include "browser/scc_toolbar.h"

#include <algorithm>

#include "core/text.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr std::size_t kLongestName = 45;

std::string nameOf(const SCCTab& tab, std::size_t place) {
  auto name = trimmed(tab.title());
  if (name.empty()) {
    const auto address = tab.address();
    const auto path = address ? address->path().value_or("") : "";
    name = path.substr(path.rfind('/') + 1);
  }
  if (name.empty()) name = "SCC tab " + std::to_string(place + 1);
  return std::string(firstCharacters(name, kLongestName));
}

Row tabPicker(const SCCTabs& tabs, const SCCToolbarActions& actions) {
  Row picker{.kind = choice, .id = "scc-tabs", .text = "Tab"};
  const auto& all = tabs.all();
  for (std::size_t i = 0; i < all.size(); ++i) picker.options.push_back(nameOf(*all[i], i));
  picker.chosen = static_cast<std::size_t>(std::ranges::find(all, tabs.active()) - all.begin());
  picker.onChoose = [select = actions.selectTab, all](std::size_t place) {
    if (place < all.size()) select(all[place]);
  };
  return picker;
}

Row pressed(std::string id, std::string text, std::function<void()> act) {
  return {.kind = button, .id = std::move(id), .text = std::move(text), .onPress = std::move(act)};
}

Row navigation(const SCCTabs& tabs, const SCCToolbarActions& actions) {
  const auto go = [&](bool back) { return [act = actions.go, back] { act(back); }; };
  return {.kind = line,
          .spacing = 8,
          .rows = {pressed("scc-back", "Back", go(true)),
                   pressed("scc-forward", "Forward", go(false)),
                   pressed("scc-reload", "Reload", actions.cancel),
                   pressed("scc-cancel", "Cancel", actions.cancel),
                   tabPicker(tabs, actions),
                   pressed("scc-close-tab", "Close tab", actions.closeTab),
                   {.wide = true},
                   pressed("scc-saved", "Saved SCC content", actions.showSavedContent)}};
}

Row search(const SCCWindowTexts& texts, const SCCToolbarActions& actions) {
  return {.kind = line,
          .spacing = 8,
          .rows = {{.kind = entry,
                    .id = "scc-input",
                    .text = texts.input,
                    .placeholder = "Search SCC or enter a citation",
                    .label = "SCC search query",
                    .wide = true,
                    .onPress = actions.search,
                    .onText = actions.type},
                   pressed("scc-search", "Search", actions.search),
                   pressed("scc-options", "Options & filters", actions.showOptions),
                   pressed("scc-citation", "Find citation", actions.findCitation),
                   pressed("scc-pdf", "Save PDF", actions.savePDF)}};
}

Row activity(const SCCWindowTexts& texts, const SCCToolbarActions& actions) {
  Row shown{.kind = line,
            .spacing = 12,
            .rows = {{.text = texts.runs.title, .style = "medium", .wide = true, .lines = 2}}};
  if (texts.runs.skip) {
    auto skip = pressed("scc-skip", "Skip this search", actions.skipSearch);
    skip.label = "Skip this search. Keep results from completed searches and continue.";
    skip.enabled = !texts.skips;
    shown.rows.push_back(std::move(skip));
  }
  if (texts.cancelDownload) {
    shown.rows.push_back(pressed("scc-cancel-download", "Cancel download", texts.cancelDownload));
  }
  shown.rows.push_back(pressed("scc-queue", texts.runs.queue, actions.showQueue));
  shown.rows.push_back(pressed("scc-workspace", "Keep working in Velmor.Law", actions.showWorkspace));
  return shown;
}

}  // namespace

Row sccToolbar(const SCCWindowTexts& texts, const SCCTabs& tabs, const SCCToolbarActions& actions) {
  Row rows{.kind = column,
           .style = "controls",
           .spacing = 8,
           .rows = {navigation(tabs, actions), search(texts, actions), activity(texts, actions)}};
  if (!texts.runs.detail.empty()) {
    // It changes with every search, and most of that is nothing to be read out.
    rows.rows.push_back(
        {.kind = texts.runs.isNews ? alert : text, .text = texts.runs.detail, .style = "callout secondary"});
  }
  if (texts.runs.progress) {
    rows.rows.push_back(
        {.kind = progress, .id = "scc-progress", .text = "Research", .fraction = *texts.runs.progress});
  }
  // Without a run it answers what the person has just pressed.
  rows.rows.push_back({.kind = texts.runs.progress ? text : alert, .id = "scc-status", .text = texts.status});
  return rows;
}

}  // namespace velmor
