#include "research/scc_saved_presentation.h"

#include <initializer_list>
#include <optional>
#include <utility>
#include <vector>

#include "core/text.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

using Texts = std::vector<std::string>;

constexpr auto kBlankLine = "\n\n";

std::string joined(const Texts& texts, const char* separator) {
  std::string all;
  for (const auto& text : texts) {
    if (&text != &texts.front()) all += separator;
    all += text;
  }
  return all;
}

bool isReadable(const std::optional<std::string>& text) { return text && !trimmed(*text).empty(); }

std::optional<std::string> readable(const Json& object, const char* key) {
  auto text = optionalText(object, key);
  return isReadable(text) ? std::move(text) : std::nullopt;
}
void addReadable(Texts& texts, const Json& object, const char* key) {
  if (auto text = readable(object, key)) texts.push_back(*std::move(text));
}
/// The first that is there.
std::optional<std::string> readable(const Json& object, std::initializer_list<const char*> keys) {
  for (const auto* key : keys) {
    if (auto text = readable(object, key)) return text;
  }
  return std::nullopt;
}

bool is(const Json& object, const char* key, bool value) {
  return optionalFlag(object, key) == value || optionalInteger(object, key) == (value ? 1 : 0);
}

void addHeadnotes(Texts& entries, const Json& source) {
  const Json& headnotes = objectAt(source, "headnotes");
  const Json& blocks = objectsAt(headnotes, "blocks");
  if (blocks.empty()) return;
  Texts notes;
  for (const Json& block : blocks) addReadable(notes, block, "text");
  entries.push_back("SCC headnotes\n" + joined(notes, kBlankLine));
  if (is(headnotes, "truncated", true)) {
    entries.emplace_back("The saved headnotes reached the local capture limit.");
  }
}

std::string sourceText(const Json& source) {
  const auto citation = optionalText(source, "citation");
  Texts entries = {optionalText(source, "title").value_or(citation.value_or("SCC source"))};
  addReadable(entries, source, "citation");
  addHeadnotes(entries, source);
  for (const Json& paragraph : objectsAt(source, "paragraphs")) {
    const auto text = readable(paragraph, "text");
    if (!text) continue;
    const auto number = readable(paragraph, "paragraphNumber");
    entries.push_back((number ? "¶ " + *number : "Excerpt") + "\n" + *text);
  }
  return joined(entries, kBlankLine);
}

void addParagraphs(Texts& entries, const Json& match) {
  for (const auto* key : {"matchingParagraphs", "paragraphs"}) {
    const auto found = match.find(key);
    if (found == match.end() || !found->is_array()) continue;
    for (const Json& paragraph : *found) {
      const auto text = paragraph.is_string() ? std::optional(paragraph.get<std::string>())
                                              : readable(paragraph, {"text", "content"});
      if (isReadable(text)) entries.push_back(*text);
    }
    return;
  }
}

std::string matchText(const Json& match, std::size_t number) {
  const auto place = std::to_string(number);
  const auto heading =
      readable(match, {"title", "partyName", "citation", "case_name"}).value_or("Result " + place);
  Texts entries = {place + ". " + heading};
  if (readable(match, "citation") != heading) addReadable(entries, match, "citation");
  addReadable(entries, match, "summary");
  addParagraphs(entries, match);
  return joined(entries, kBlankLine);
}

const Json& matchesIn(const Json& capture) {
  for (const auto* key : {"resultConsolidation", "results"}) {
    const Json& results = objectAt(capture, key);
    if (results.is_object()) return objectsAt(results, "matches");
  }
  return objectsAt(capture, "matches");
}

bool isEmptyList(const Json& object, const char* key) {
  const auto list = object.find(key);
  return list != object.end() && list->is_array() && list->empty();
}

void addResults(Texts& sections, const Json& capture) {
  const Json& matches = matchesIn(capture);
  const bool hadOptions = is(capture, "withOptions", true);
  if (!matches.empty() && hadOptions) sections.emplace_back("Found with the options that you chose.");
  for (std::size_t i = 0; i < matches.size(); ++i) sections.push_back(matchText(matches[i], i + 1));
  if (!matches.empty()) return;
  if (readable(capture, "preview")) {
    addReadable(sections, capture, "preview");
  } else if (is(capture, "found", false)) {
    sections.emplace_back("SCC opened no judgement for this citation.");
  } else if (isEmptyList(capture, "items")) {
    sections.emplace_back(hadOptions ? "SCC found no matching judgement with the options that you chose."
                                     : "SCC found no matching judgement.");
  }
}

void addWarnings(Texts& sections, const Json& capture) {
  const Json& warnings = textsAt(capture, "warnings");
  if (!warnings.empty()) sections.push_back(joined(warnings.get<Texts>(), "\n"));
}

/// What was left out comes first: a part must not look like the whole.
void addFindings(Texts& sections, const Json& capture) {
  addWarnings(sections, capture);
  const Json& sources = capture["sources"];
  for (const Json& source : sources) sections.push_back(sourceText(source));
  if (sources.empty()) sections.emplace_back("No relevant SCC paragraphs were retained.");
}

void addCapturedPage(Texts& sections, const Json& capture) {
  if (is(capture, "truncated", true)) {
    sections.emplace_back("This saved capture is limited to 30,000 characters or 400 paragraphs.");
  }
  Texts facts;
  for (const auto* key : {"partyName", "court", "caseNumber", "date"}) addReadable(facts, capture, key);
  if (!facts.empty()) sections.push_back(joined(facts, "\n"));
  addReadable(sections, capture, "summary");
  if (readable(capture, "text")) {
    addReadable(sections, capture, "text");
  } else {
    addResults(sections, capture);
  }
  addWarnings(sections, capture);
  if (sections.size() == 1) {
    sections.emplace_back(
        "No readable text was included in this capture. Open its saved PDF or repeat the capture while "
        "connected.");
  }
}

}  // namespace

std::string SCCSavedPresentation::text(const Json& capture, const std::string& title) {
  Texts sections = {title};
  const bool isFindings =
      objectsAt(capture, "sources").is_array() && optionalInteger(capture, "contract_version") == 2;
  if (isFindings) {
    addFindings(sections, capture);
  } else {
    addCapturedPage(sections, capture);
  }
  return joined(sections, kBlankLine);
}

}  // namespace velmor
