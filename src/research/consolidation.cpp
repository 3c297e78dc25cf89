/*
 * Merges the matches of several searches into one list of cases with their relevant paragraphs.
 * `consolidate` takes the matches in order, skips unverified ones, settles the key of the case and
 * adds paragraphs and then the source to a shared `Found`. The key must be settled first, because
 * the ids of source and paragraphs are hashes built on it. `findings` finally ranks the selected
 * paragraphs and groups them by case. The order of results matters: the first case under a
 * citation gets the plain key.
 */
#include "research/consolidation.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>

#include "core/desktop_policy.h"
#include "core/text.h"
#include "platform/crypto.h"
#include "research/found_paragraphs.h"
#include "research/headnotes.h"
#include "research/query_plan.h"
#include "research/record_fields.h"
#include "research/relevance.h"
#include "research/same_case.h"
#include "research/scc_judgment.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestId = 1024;
constexpr std::size_t kShortestParagraph = 30;
constexpr std::size_t kLongestParagraph = 30'000;
// For a match that states no rank. It then adds 1/40 = 0.025 to a paragraph's score.
constexpr std::int64_t kUsualRank = 40;
constexpr int kHighlightScore = 2;

constexpr auto kKinds = std::to_array<std::string_view>({"judgment", "headnote", "digest_note", "excerpt"});
/// How the site begins what it says around judgements. Further on, a judge can be unable to subscribe to a
/// view, and a lease can be granted with all rights reserved.
constexpr auto kNotices = std::to_array<std::string_view>(
    {"subscribe to", "please login", "©", "copyright scc", "all rights reserved."});

// Missing and empty text look the same to callers.
std::string textAt(const Json& record, const char* key) { return optionalText(record, key).value_or(""); }

std::string sourceIDFor(const std::string& key) { return "source-" + sha256Hex(key); }

std::optional<std::string> titleIn(const Json& metadata) {
  auto title = optionalText(metadata, "partyName");
  return title ? title : optionalText(metadata, "title");
}

/// A document of a results page.
struct Match {
  // The members are initialized from top to bottom and later ones use earlier ones, so their order
  // must stay. The references point into the search results, which have to outlive the Match.
  // `consolidate` replaces `key` and `sourceID` once it knows the case.
  const Json& record;
  const Json& metadata = objectAt(record, "metadata");
  const Json& identity = objectAt(metadata, "identity");
  std::string doi = textAt(metadata, "doi");
  std::string citation = textAt(record, "citation");
  std::optional<std::string> title = titleIn(metadata);
  std::string key = textAt(identity, "key");
  std::string sourceID = sourceIDFor(key);
  // At least 1, so that dividing by it is possible and adds no more than 1 to a score.
  std::int64_t rank = std::max<std::int64_t>(optionalInteger(metadata, "rank").value_or(kUsualRank), 1);

  /// Whether the page script has verified which judgement it is, and nothing speaks against it.
  bool isVerified() const {
    return !doi.empty() && !isLongerThan(doi, kLongestId) && !citation.empty() &&
           SCCJudgment::identifies(identity, doi, citation) && !key.empty() && !isLongerThan(key, kLongestId);
  }
};

struct Paragraph {
  std::string text, normalizedText, kind, number;
  std::optional<std::int64_t> ordinal;
  double score = 0;

  /// The same wherever it was found.
  std::string idWithin(const std::string& sourceID) const {
    // A numbered paragraph is known by its number, so small differences in its text do not make
    // two of it. Without a number the normalized text decides. The zero byte keeps the two parts
    // of the hashed text apart.
    return sha256Hex(sourceID + '\0' + (number.empty() ? normalizedText : "para:" + number));
  }
};

// Gives nothing for a paragraph that is too short or too long, marked as missing, of an unknown
// kind, a notice of the site or not relevant. Otherwise the score adds up: relevance 3, a
// highlight and rank 4 give 3 + 2 + 0.25 = 5.25.
std::optional<Paragraph> relevantParagraph(const Json& record, const Match& match,
                                           const Relevance& relevance) {
  Paragraph paragraph{.text = trimmed(textAt(record, "text")),
                      .kind = optionalText(record, "kind").value_or("excerpt"),
                      .ordinal = optionalInteger(record, "ordinal")};
  // Less one, because the test is for longer than: 30 characters pass and 29 do not.
  if (!isLongerThan(paragraph.text, kShortestParagraph - 1) ||
      isLongerThan(paragraph.text, kLongestParagraph) || optionalFlag(record, "missing") == true ||
      std::ranges::find(kKinds, paragraph.kind) == kKinds.end()) {
    return std::nullopt;
  }
  paragraph.normalizedText = SCCRunPolicy::normalizedQuery(paragraph.text);
  const auto begins = [&](std::string_view notice) { return paragraph.normalizedText.starts_with(notice); };
  // Compared with the normalized text, so an entry in `kNotices` has to be written the way
  // `normalizedQuery` leaves text.
  if (std::ranges::any_of(kNotices, begins)) return std::nullopt;
  const auto score = relevance.score(paragraph.normalizedText);
  if (!score) return std::nullopt;

  // Other kinds get no number and are told apart by their text, so that a headnote numbered 3 is
  // not merged with paragraph 3 of the judgement.
  if (paragraph.kind == "judgment") paragraph.number = trimmed(textAt(record, "number"));
  const int highlight = textAt(record, "matchSource") == "sccHighlight" ? kHighlightScore : 0;
  paragraph.score = *score + highlight + 1.0 / static_cast<double>(match.rank);
  return paragraph;
}

Json recordOf(const Paragraph& paragraph, const std::string& id, const Match& match) {
  Json record = {{"id", id},
                 {"text", paragraph.text},
                 {"kind", paragraph.kind},
                 {"documentId", match.doi},
                 {"provenance", Json::array()}};
  if (!paragraph.number.empty()) record["paragraphNumber"] = paragraph.number;
  if (paragraph.ordinal) record["ordinal"] = *paragraph.ordinal;
  return record;
}

void addSighting(Json& provenance, const Paragraph& paragraph, const std::string& queryID,
                 const Match& match) {
  // One entry for a query and document together; if the same pair comes again, the first rank
  // stays. Reading both keys directly relies on entries being written just below.
  const auto isThis = [&](const Json& entry) {
    return entry["queryId"] == queryID && entry["documentId"] == match.doi;
  };
  if (std::ranges::any_of(provenance, isThis)) return;
  provenance.push_back({{"queryId", queryID},
                        {"documentId", match.doi},
                        {"sourceRank", match.rank},
                        {"kind", paragraph.kind},
                        {"ordinal", paragraph.ordinal.value_or(0)},
                        {"paragraphNumber", paragraph.number}});
}

void add(Paragraph paragraph, const std::string& queryID, const Match& match, Found& found) {
  const auto id = paragraph.idWithin(match.sourceID);
  auto& known = found.paragraphs[id];
  // Null means that the map has just created the entry. The first sighting settles text, kind and
  // number; later ones add their query and provenance.
  if (known.record.is_null()) {
    known.record = recordOf(paragraph, id, match);
    known.id = id;
    known.sourceID = match.sourceID;
    known.normalizedText = std::move(paragraph.normalizedText);
  }
  known.queryIDs.insert(queryID);
  // The best score counts, not the sum, so being found by many queries does not raise a paragraph
  // by itself.
  known.score = std::max(known.score, paragraph.score);
  addSighting(known.record["provenance"], paragraph, queryID, match);
}

Json recordOf(const Match& match) {
  Json record = {{"id", match.sourceID},
                 {"doi", match.doi},
                 {"title", match.title.value_or(match.citation)},
                 {"citation", match.citation},
                 {"court", textAt(match.metadata, "court")},
                 {"date", textAt(match.metadata, "date")},
                 {"identity", match.identity},
                 {"contentType", optionalText(match.record, "type").value_or("document")}};
  // The settled key, which can differ from the one on the page. `keyIn` reads it from here when it
  // compares later matches.
  record["identity"]["key"] = match.key;
  const auto link = textAt(match.record, "link");
  // Other links are left out, and the record then has no `url`.
  if (DesktopPolicy::isResearchSiteURL(Url::parse(link))) record["url"] = link;
  return record;
}

/// Cases that begin on one page of a report share its citation. In the keys of the later ones, the id of
/// their document follows it.
constexpr char kBehindCitation = '|';
// "K|D" gives "K". Without a bar, `find` returns `npos` and the whole key is the citation.
std::string citationIn(const std::string& key) { return key.substr(0, key.find(kBehindCitation)); }

// Called for matches with the same citation. Without a title there is nothing to tell the cases
// apart, so they count as one.
bool isSameCase(const Match& match, const Json& source) {
  return !match.title ||
         (areSameParties(textAt(source, "title"), *match.title) &&
          !areDifferentDays(textAt(source["identity"], "date"), textAt(match.identity, "date")));
}

/// The key by which the findings know this case, whichever search has found it.
std::string keyIn(const Found& found, const Match& match) {
  std::optional<std::string> same;
  for (const auto& [id, source] : found.sources) {
    const auto key = textAt(source.record["identity"], "key");
    if (citationIn(key) != citationIn(match.key)) continue;
    // A document already filed under a case decides at once. Agreement of parties and date is just
    // remembered, because a later source may still hold the document itself.
    if (source.documentIDs.contains(match.doi)) return key;
    if (isSameCase(match, source.record)) same = key;
  }
  if (same) return *same;
  // `match.sourceID` still comes from the page's own key here. If another case holds it, key "K"
  // and document "D" give "K|D"; if not, "K" stays.
  const bool isTaken = found.sources.contains(match.sourceID);
  return isTaken ? citationIn(match.key) + kBehindCitation + match.doi : match.key;
}

void addSource(const Match& match, Found& found) {
  auto& source = found.sources[match.sourceID];
  if (source.record.is_null()) source.record = recordOf(match);
  source.documentIDs.insert(match.doi);
  auto headnotes = SCCRunPolicy::headnoteBlocks(objectAt(match.record, "headnotes"), match.doi);
  // Several documents of a case may bring headnotes. The longest are kept, and at equal length the
  // earlier ones.
  if (!headnotes || headnotes->characters <= source.headnoteCharacters) return;
  source.headnoteCharacters = headnotes->characters;
  source.record["headnotes"] = std::move(headnotes->record);
}

Json findings(Found found) {
  std::map<std::string, Json> paragraphs;
  int rank = 0;
  // Ranks run from 1 across all cases in the order of `selected`, so one case may hold 1 and 4.
  // The pointers lead into `found`, hence the record is copied before it is changed.
  for (const auto* const paragraph : selected(found)) {
    auto record = paragraph->record;
    record["queryIds"] = paragraph->queryIDs;
    record["rank"] = ++rank;
    paragraphs[paragraph->sourceID].push_back(std::move(record));
  }
  Json sources = Json::array();
  // The map sorts by source id, so the order of the cases says nothing about relevance; the ranks
  // of the paragraphs do.
  for (auto& [id, chosen] : paragraphs) {
    // The source exists, because `consolidate` adds one for every match that contributed a
    // paragraph.
    auto& [record, documentIDs, characters] = found.sources[id];
    record["documentIds"] = documentIDs;
    record["paragraphs"] = std::move(chosen);
    sources.push_back(std::move(record));
  }
  return sources;
}

}  // namespace

Json SCCRunPolicy::consolidate(const Json& results, const Json& plan) {
  const Relevance relevance(plan);
  Found found;
  for (const auto& result : results) {
    const auto queryID = textAt(result, "queryId");
    for (const auto& record : objectsAt(result, "matches")) {
      Match match{record};
      if (!match.isVerified()) continue;
      // Both are replaced before a paragraph is added, since `add` builds ids from `sourceID`.
      match.key = keyIn(found, match);
      match.sourceID = sourceIDFor(match.key);
      bool tells = false;
      for (const auto& candidate : objectsAt(record, "matchingParagraphs")) {
        auto paragraph = relevantParagraph(candidate, match, relevance);
        if (!paragraph) continue;
        add(*std::move(paragraph), queryID, match, found);
        tells = true;
      }
      // A match without a relevant paragraph leaves no trace: neither its document nor its
      // headnotes are recorded.
      if (tells) addSource(match, found);
    }
  }
  return findings(std::move(found));
}

}  // namespace velmor
