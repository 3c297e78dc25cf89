#pragma once

#include <string>

#include "browser/scc_workflow.h"

namespace velmor {

/// The research site's page for finding a judgement by its citation, for whoever holds the browser.
class SCCCitations {
 public:
  explicit SCCCitations(const SCCWorkflow& with) : with_(with) {}

  /// Looks the citation up. The site shows what it finds in a window of its own, which is the shown tab when
  /// this returns true; without one within 20 seconds it returns false. `SCC_READ_CITATION_RESULT` reads it.
  /// Throws `DesktopFailure::manual` when there are too many tabs for another.
  Task<bool> find(std::string citation, SCCHolder holder);

 private:
  SCCWorkflow with_;
};

}  // namespace velmor
