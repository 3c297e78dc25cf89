#include "research/scc_judgment.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "core/text.h"
#include "platform/crypto.h"
#include "platform/pdf.h"
#include "research/record_fields.h"
#include "research/same_case.h"

namespace velmor {
namespace {

constexpr std::size_t kSearchedCharacters = 3600;
constexpr std::size_t kShortestParty = 4;

bool isText(const Json& object, const char* key, std::string_view text) {
  return !text.empty() && optionalText(object, key) == text;
}

bool holdsDocument(const Json& source, const std::string& documentID) {
  if (isText(source, "doi", documentID)) return true;
  const auto& ids = textsAt(source, "documentIds");
  return std::ranges::find(ids, Json(documentID)) != ids.end();
}

/// What stays equal however a reporter, a page or a printer writes it. Only numbers stay apart.
std::string matchingForm(std::string_view text) {
  auto form = replaced(lowerCased(text), "supreme court cases", "scc");
  form = replaced(form, "[^\\p{L}\\p{N}]+", " ");
  return replaced(form, "(?<!\\p{N}) | (?!\\p{N})", "");
}

/// "(2019) 4 SCC 12" does not stand where the page says "(2019) 4 SCC 123".
bool cites(const std::string& page, const std::string& citation) {
  if (citation.empty()) return false;
  for (auto at = page.find(citation); at != std::string::npos; at = page.find(citation, at + 1)) {
    const auto end = at + citation.size();
    if (end == page.size() || std::isdigit(static_cast<unsigned char>(page[end])) == 0) return true;
  }
  return false;
}

bool namesBothParties(const std::string& page, const std::string& title) {
  constexpr std::string_view kSeparator = " v. ";
  const auto between = title.find(kSeparator);
  if (between == std::string::npos) return false;
  const auto second = title.substr(between + kSeparator.size());
  if (second.find(kSeparator) != std::string::npos) return false;
  return std::ranges::all_of(std::to_array({title.substr(0, between), second}), [&](const std::string& name) {
    const auto party = matchingForm(name);
    return characterCount(party) >= kShortestParty && page.find(party) != std::string::npos;
  });
}

bool saysItsName(const std::string& firstPage, const SCCJudgment& judgment) {
  const auto page = matchingForm(firstPage);
  return cites(page, matchingForm(judgment.citation)) || namesBothParties(page, judgment.title);
}

}  // namespace

bool SCCJudgment::identifies(const Json& identity, const std::optional<std::string>& documentID,
                             const std::optional<std::string>& citation) {
  return optionalInteger(identity, "version") == 1 && optionalFlag(identity, "verified") == true &&
         optionalText(identity, "documentId") == documentID && optionalText(identity, "citation") == citation;
}

bool SCCJudgment::isVerified(const Json& source, const std::string& documentID, const Json& reply) {
  const auto& identity = objectAt(source, "identity");
  const auto key = optionalText(identity, "key").value_or("");
  const auto doi = optionalText(source, "doi").value_or("");
  const auto citation = optionalText(source, "citation").value_or("");
  const auto& open = objectAt(reply, reply.contains("sourceIdentity") ? "sourceIdentity" : "identity");
  const auto& judgment = objectAt(reply, "judgment");
  const bool isComplete = !key.empty() && !doi.empty() && !citation.empty() && !documentID.empty();
  return isComplete && isText(source, "id", "source-" + sha256Hex(key)) &&
         identifies(identity, doi, citation) && holdsDocument(source, documentID) &&
         identifies(open, documentID, citation) && isText(open, "key", key) &&
         isText(judgment, "kind", "scc_judgment") && isText(judgment, "documentId", documentID) &&
         optionalFlag(judgment, "truncated") == false &&
         !areDifferentDays(optionalText(identity, "date").value_or(""),
                           optionalText(open, "date").value_or(""));
}

Task<std::optional<SCCJudgment>> checkedJudgment(DownloadedJudgment download) {
  constexpr std::string_view kStart = "%PDF-";
  const auto& [source, documentID, reply, pdf, expectedPages] = download;
  if (!SCCJudgment::isVerified(source, documentID, reply) || !textOf(*pdf).starts_with(kStart)) {
    co_return std::nullopt;
  }
  const int pages = co_await pdfPageCount(pdf);
  if (pages < 1 || pages != expectedPages.value_or(pages)) co_return std::nullopt;

  // Lines end where the page was full, also in the middle of what we look for.
  const auto text = co_await pdfFirstPageText(pdf);
  const auto firstPage = singleSpaced(firstCharacters(text, kSearchedCharacters));
  if (firstPage.find("Reader copy from SCC Online") != std::string::npos) co_return std::nullopt;

  const auto title = optionalText(source, "title").value_or("");
  SCCJudgment judgment{*optionalText(source, "id"), title, *optionalText(source, "citation"), pdf};
  if (!expectedPages && !saysItsName(firstPage, judgment)) co_return std::nullopt;
  if (title.empty()) judgment.title = judgment.citation;
  co_return judgment;
}

}  // namespace velmor
