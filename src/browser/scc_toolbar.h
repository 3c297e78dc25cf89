#pragma once

#include <functional>
#include <string>

#include "browser/scc_stage.h"

namespace velmor {

/// What a person can do in the research browser's window, beside what its page offers.
struct SCCToolbarActions {
  std::function<void(bool back)> go;
  /// Ends whatever goes on and loads the pages anew.
  std::function<void()> cancel;
  std::function<void(const SCCTabs::Tab& tab)> selectTab;
  std::function<void()> closeTab;

  std::function<void(const std::string& text)> type;
  std::function<void()> search, showOptions, findCitation, savePDF, showSavedContent;

  std::function<void()> skipSearch, showQueue, showWorkspace;
};

/// The rows above the page. No state.
Row sccToolbar(const SCCWindowTexts& texts, const SCCTabs& tabs, const SCCToolbarActions& actions);

}  // namespace velmor
