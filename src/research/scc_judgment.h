#pragma once

#include <memory>
#include <optional>
#include <string>

#include "core/bytes.h"
#include "core/json.h"
#include "core/task.h"

namespace velmor {

/// The PDF of a judgement from the research site, known to belong to a source of saved findings.
struct SCCJudgment {
  std::string sourceID, title, citation;
  /// Exactly as downloaded.
  std::shared_ptr<const Bytes> original;

  /// Whether the page script has verified that a document is the judgement with this id and citation.
  static bool identifies(const Json& identity, const std::optional<std::string>& documentID,
                         const std::optional<std::string>& citation);

  /// Whether the document that the site has open, by its page script's reply, is the source's judgement.
  /// `documentID` is the one under which it was opened.
  static bool isVerified(const Json& source, const std::string& documentID, const Json& reply);
};

/// What the research browser fetched for a source of saved findings.
struct DownloadedJudgment {
  Json source;
  std::string documentID;
  /// Of the page script, about the open document.
  Json reply;
  std::shared_ptr<const Bytes> pdf;
  /// As the site announced them for its print copy.
  std::optional<int> expectedPages;
};

/// None unless the open document is verified and the PDF is readable, whole, and of this very judgement.
/// Fails only as `runProgram` does.
Task<std::optional<SCCJudgment>> checkedJudgment(DownloadedJudgment download);

}  // namespace velmor
