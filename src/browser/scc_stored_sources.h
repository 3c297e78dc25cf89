#pragma once

#include <optional>
#include <vector>

#include "browser/scc_citations.h"
#include "browser/scc_judgment_pdf.h"
#include "browser/scc_search.h"
#include "browser/scc_sign_in.h"
#include "browser/scc_workflow.h"
#include "research/scc_judgment.h"

namespace velmor {

/// Finds the sources of saved findings on the research site again.
class SCCStoredSources {
 public:
  struct Collaborators {
    SCCSignIn& signIn;
    SCCSearch& search;
    SCCCitations& citations;
    SCCJudgmentPdf& pdf;
  };
  SCCStoredSources(const SCCWorkflow& with, const Collaborators& by) : with_(with), by_(by) {}

  /// See `SCCRunBrowser`. Throws `DesktopFailure` or `OfflineError` with a text for the person.
  Task<std::optional<SCCJudgment>> openStoredSource(Json source, std::vector<Json> queries, Json constraints,
                                                    OfflineAccount account, bool verify);

 private:
  SCCWorkflow with_;
  Collaborators by_;
};

}  // namespace velmor
