#pragma once

#include <optional>
#include <string>
#include <vector>

#include "browser/scc_citations.h"
#include "browser/scc_judgment_pdf.h"
#include "browser/scc_search.h"
#include "browser/scc_sign_in.h"
#include "browser/scc_stored_source.h"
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

  /// See `SCCRunBrowser`. The source is looked for on the results that are shown, by its citation, and with
  /// the searches that found it, at most eight. Throws `DesktopFailure` or `OfflineError` with a text for the
  /// person, and `SCCExecutionFailure` when the site's filters cannot be read.
  Task<std::optional<SCCJudgment>> openStoredSource(Json source, std::vector<Json> queries, Json constraints,
                                                    OfflineAccount account, bool verify);

 private:
  struct Lookup {
    SCCStoredSource source;
    Json constraints;
    bool verify;
    SCCHolder holder;
  };
  /// With a judgement if one was to be verified.
  struct Opened {
    std::optional<SCCJudgment> judgment;
  };
  using Found = std::optional<Opened>;

  Task<Opened> openSignedIn(const Lookup& lookup, const std::vector<Json>& queries);
  Task<Opened> open(const Lookup& lookup, const std::vector<Json>& queries);
  Task<Found> openFromResults(const Lookup& lookup);
  Task<Found> openByCitation(const Lookup& lookup);
  Task<Found> readCitation(const Lookup& lookup);
  Task<Json> lookUp(const Lookup& lookup);
  Task<Found> findStoredSource(const Lookup& lookup, Json request);
  Task<Found> accept(const Lookup& lookup, const std::string& documentID, const Json& reply);
  Task<SCCJudgment> fetch(const Lookup& lookup, const std::string& documentID, const Json& reply);

  SCCWorkflow with_;
  Collaborators by_;
};

}  // namespace velmor
