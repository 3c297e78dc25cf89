#pragma once

#include <filesystem>

#include "browser/scc_stored_sources.h"

namespace velmor {

/// All that the research browser does by itself on the research site.
struct SCCWorkflows {
  struct Collaborators {
    SCCWorkflow workflow;
    SCCCredentialStore& logins;
    /// For PDFs on their way.
    std::filesystem::path transitFolder;
  };
  explicit SCCWorkflows(const Collaborators& with)
      : signIn(with.workflow, with.logins),
        search(with.workflow),
        citations(with.workflow),
        pdf(with.workflow, with.transitFolder),
        storedSources(with.workflow, {signIn, search, citations, pdf}) {}
  SCCWorkflows(const SCCWorkflows&) = delete;

  SCCSignIn signIn;
  SCCSearch search;
  SCCCitations citations;
  SCCJudgmentPdf pdf;
  SCCStoredSources storedSources;
};

}  // namespace velmor
