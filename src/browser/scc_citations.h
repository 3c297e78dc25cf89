#pragma once

#include <string>

#include "browser/scc_workflow.h"

namespace velmor {

/// The research site's page for finding a judgement by its citation, for whoever holds the browser.
class SCCCitations {
 public:
  explicit SCCCitations(const SCCWorkflow& with) : with_(with) {}

  /// Looks the citation up. The site shows what it finds in a window of its own, which is the shown tab when
  /// this returns true; `SCC_READ_CITATION_RESULT` reads it. Returns false once the site says that it has
  /// none, and without a window within 20 seconds. Throws `DesktopFailure::manual` when there are too many
  /// tabs for another.
  Task<bool> find(std::string citation, SCCHolder holder);

 private:
  Task<> untilSiteHasNone(SCCHolder holder);

  SCCWorkflow with_;
};

}  // namespace velmor
