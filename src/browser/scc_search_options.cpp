/*
 * Keeps the state of the search options form and turns it back into options. The constructor reads
 * saved options and the facets of a search into members, numbers as text so that half-typed input
 * survives. `form` and `buttons` build rows whose callbacks write straight into those members, so
 * the object must stay in place and outlive its rows. A press on a button runs `fault` first, and
 * only when that finds nothing does `options` build the JSON that goes to `apply_`.
 */
#include "browser/scc_search_options.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/decimal_number.h"
#include "core/text.h"
#include "research/record_fields.h"
#include "research/search_request.h"

namespace velmor {
namespace {

using enum Row::Kind;
using Options = std::vector<std::pair<std::string, std::string>>;

// The first text of each pair is the value kept in the options, the second is what the person
// reads. The list is static because the callback of `choiceOf` keeps a reference to it.
const Options& modes() {
  static const Options all = {{"allWords", "All words"},
                              {"phrase", "Exact phrase"},
                              {"anyWords", "Any words"},
                              {"boolean", "Boolean"}};
  return all;
}
const Options& orders() {
  static const Options all = {{"relevance", "Relevance"},
                              {"chronologicalLatest", "Latest first"},
                              {"chronologicalOldest", "Oldest first"},
                              {"headingAsc", "Title A–Z"},
                              {"headingDesc", "Title Z–A"},
                              {"partyNameAsc", "Party A–Z"},
                              {"partyNameDesc", "Party Z–A"},
                              {"courtNameAsc", "Court A–Z"},
                              {"courtNameDesc", "Court Z–A"},
                              {"coramSmallest", "Smallest bench"},
                              {"coramLargest", "Largest bench"}};
  return all;
}

std::string numberText(const Json& options, const char* key, const std::string& otherwise = "") {
  const auto number = optionalInteger(options, key);
  return number ? std::to_string(*number) : otherwise;
}

// Anything but a list of texts gives an empty path, which the constructor takes as a facet to
// leave out.
std::vector<std::string> pathOf(const Json& path) {
  return isTextList(path) ? path.get<std::vector<std::string>>() : std::vector<std::string>();
}

/// As a person types it, maybe with a blank after it.
std::optional<std::int64_t> numberIn(const std::string& text) { return decimalNumber(trimmed(text)); }

Row labelled(const std::string& label, Row control) {
  control.label = label;
  if (control.kind == choice) control.text = label;
  return {.kind = line, .spacing = 12, .rows = {{.text = label, .wide = true}, std::move(control)}};
}

// `value` must be a member that outlives the row, as the callback writes to it. A value that is
// not in the list puts `chosen` one past the last place, and it stays as it is until the person
// picks another.
Row choiceOf(const std::string& id, const std::string& label, const Options& all, std::string& value) {
  Row list{.kind = choice, .id = id};
  for (const auto& [name, text] : all) list.options.push_back(text);
  const auto chosen = std::ranges::find(all, value, &Options::value_type::first);
  list.chosen = static_cast<std::size_t>(chosen - all.begin());
  list.onChoose = [&all, &value](std::size_t place) {
    if (place < all.size()) value = all[place].first;
  };
  return labelled(label, std::move(list));
}

// Takes over each text as typed, without a check, so that a year can be half written; `fault`
// looks at it when a button is pressed.
Row entryFor(const std::string& id, const std::string& label, std::string& value) {
  return labelled(label, {.kind = entry, .id = id, .text = value, .onText = [&value](const auto& typed) {
                            value = typed;
                          }});
}

}  // namespace

SCCSearchOptions::SCCSearchOptions(const Json& options, const Json& facets, Apply apply)
    : mode_(optionalText(options, "searchMode").value_or("allWords")),
      sort_(optionalText(options, "sortOrder").value_or("relevance")),
      yearFrom_(numberText(options, "yearFrom")),
      yearTo_(numberText(options, "yearTo")),
      synonyms_(optionalFlag(options, "includeSynonyms").value_or(false)),
      within_(pathOf(textsAt(options, "searchWithin"))),
      numbers_({{"maxResults", "Results", 1, 500, numberText(options, "maxResults", "40")},
                {"topDocuments", "Documents to extract", 0, 20, numberText(options, "topDocuments", "3")},
                {"maxParagraphsPerDocument", "Paragraphs per document", 1, 50,
                 numberText(options, "maxParagraphsPerDocument", "8")}}),
      apply_(std::move(apply)) {
  // The path is what identifies a filter, so a facet without one gets no toggle. A missing count
  // only leaves its text empty.
  for (const auto& facet : facets) {
    const auto path = pathOf(textsAt(facet, "path"));
    if (!path.empty()) facets_.push_back({path, optionalText(facet, "countText").value_or("")});
  }
  const auto chosen = options.find("facetPaths");
  if (chosen == options.end() || !chosen->is_array()) return;
  // Paths chosen earlier are kept even when `facets` does not list them. They have no toggle then,
  // but `options` still returns them.
  for (const auto& path : *chosen) selected_.insert(pathOf(path));
}

Row SCCSearchOptions::form() {
  Row rows{.kind = column, .style = "form", .spacing = 16};
  rows.rows = {{.kind = heading, .text = "SCC search options", .style = "title"},
               choiceOf("scc-mode", "Search mode", modes(), mode_),
               choiceOf("scc-sort", "Sort results", orders(), sort_),
               {.kind = toggle,
                .id = "scc-synonyms",
                .text = "Include synonyms and word stems",
                .on = synonyms_,
                .onPress = [this] { synonyms_ = !synonyms_; }},
               entryFor("scc-year-from", "From year", yearFrom_),
               entryFor("scc-year-to", "To year", yearTo_),
               terms()};
  // By reference, because the entry keeps a reference to `number.text`; a copy would be gone by
  // the time the person types.
  for (auto& number : numbers_) {
    rows.rows.push_back(entryFor(std::string("scc-") + number.key, number.label, number.text));
  }
  rows.rows.push_back({.kind = heading, .text = "Court and source filters", .style = "headline"});
  rows.rows.push_back(filters());
  return rows;
}

/// A line for each term, and an empty one for the next.
Row SCCSearchOptions::terms() {
  Row lines{.kind = column, .spacing = 4, .rows = {{.text = "Search within results, one term per line"}}};
  for (std::size_t i = 0; i <= within_.size(); ++i) {
    lines.rows.push_back({.kind = entry,
                          .id = "scc-term-" + std::to_string(i),
                          .text = i < within_.size() ? within_[i] : "",
                          .label = "Search within results",
                          .onText = [this, i](const auto& typed) {
                            // The callback keeps the place and not a reference, since growing the
                            // list can move its texts. Typing in the empty line makes room for the
                            // new term. A term that is cleared stays as an empty text, so the
                            // other lines keep their ids.
                            if (i >= within_.size()) within_.resize(i + 1);
                            within_[i] = typed;
                          }});
  }
  return lines;
}

Row SCCSearchOptions::filters() {
  if (facets_.empty()) {
    return {.text = "Run a search first to load SCC’s current filters.", .style = "secondary"};
  }
  Row list{.kind = column, .spacing = 8};
  for (std::size_t i = 0; i < facets_.size(); ++i) {
    const auto& [path, count] = facets_[i];
    std::string name;
    // The parts are joined from the outermost in, so the path "Courts", "Supreme Court" reads
    // "Courts › Supreme Court", with the count after it.
    for (const auto& part : path) name += (name.empty() ? "" : " › ") + part;
    list.rows.push_back({.kind = toggle,
                         .id = "scc-facet-" + std::to_string(i),
                         .text = name.append(" ").append(count),
                         .on = selected_.contains(path),
                         .onPress = [this, path] {
                           // `erase` returns 0 if the path was not selected, and only then is it
                           // added, so each press turns the filter over.
                           if (selected_.erase(path) == 0) selected_.insert(path);
                         }});
  }
  return list;
}

Row SCCSearchOptions::buttons() {
  // Both buttons go the same way and differ only in `now`: false to save, true to apply to the
  // current results as well. A fault ends the press before `apply_` is reached, and the text in
  // `fault_` shows when the buttons are built again.
  const auto apply = [this](bool now) {
    return [this, now] {
      fault_ = fault();
      if (!fault_.empty()) return;
      // The copy keeps the function alive even if the call takes this object away.
      const auto chosen = apply_;
      chosen(options(), now);
    };
  };
  Row rows{.kind = column, .style = "form", .spacing = 12};
  if (!fault_.empty()) rows.rows.push_back({.kind = alert, .text = fault_, .style = "danger"});
  // Applying is enabled only with facets at hand, whereas options can be saved before any search.
  rows.rows.push_back(
      {.kind = line,
       .rows = {{.kind = button, .id = "scc-save", .text = "Save options", .onPress = apply(false)},
                {.wide = true},
                {.kind = button,
                 .id = "scc-apply",
                 .text = "Apply filters to current results",
                 .style = "prominent",
                 .enabled = !facets_.empty(),
                 .onPress = apply(true)}}});
  return rows;
}

std::string SCCSearchOptions::fault() const {
  for (const auto& text : {yearFrom_, yearTo_}) {
    const auto year = numberIn(text);
    // An empty year means no limit. " 2019 " passes because blanks are trimmed, while "abc" gives
    // no number and 1650 is out of range, so both are named as faults.
    if (trimmed(text).empty() || (year && SCCRequest::isYear(*year))) continue;
    return "“" + text + "” is not a year. Enter one from 1700 to 2100, or none.";
  }
  // Compared only when both years are given; the same year twice is a valid range.
  if (const auto from = numberIn(yearFrom_), to = numberIn(yearTo_); from && to && *from > *to) {
    return "“From year” is later than “To year”.";
  }
  for (const auto& number : numbers_) {
    // Only the form of the number matters here. 900 results pass, and `options` brings them down
    // to 500.
    if (trimmed(number.text).empty() || numberIn(number.text)) continue;
    return "“" + number.text + "” is not a number.";
  }
  return "";
}

Json SCCSearchOptions::options() const {
  Json chosen = {{"searchMode", mode_},
                 {"sortOrder", sort_},
                 {"includeSynonyms", synonyms_},
                 {"searchWithin", Json::array()},
                 {"facetPaths", selected_}};
  for (const auto& term : within_) {
    // Leaves out the lines that the person has cleared.
    if (!term.empty()) chosen["searchWithin"].push_back(term);
  }
  if (const auto year = numberIn(yearFrom_)) chosen["yearFrom"] = *year;
  if (const auto year = numberIn(yearTo_)) chosen["yearTo"] = *year;
  for (const auto& number : numbers_) {
    if (const auto value = numberIn(number.text)) {
      // Keeps each number within its own limits: 0 becomes 1 for "maxResults" but stays 0 for
      // "topDocuments", which may be none. An emptied entry leaves its key out, so a form built
      // from these options shows the default again, such as 40 results.
      chosen[number.key] = std::clamp(*value, number.least, number.most);
    }
  }
  return chosen;
}

}  // namespace velmor
