/*
 * Checks the form for search options by working its rows as a person would and reading the JSON
 * that it hands over. Options holds the view together with what was last saved: row() looks a row
 * up by its id, the row's callback makes the change, and save() presses the button. A refused save
 * shows as null, as long as nothing was saved before.
 */
#include "browser/scc_search_options.h"

#include <gtest/gtest.h>

#include "support/rows.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// Looks depth first, at the row itself before its children. An id that is nowhere gives a default
// Row with an empty id.
Row find(const Row& in, const std::string& id) {
  if (in.id == id) return in;
  for (const auto& row : in.rows) {
    if (auto found = find(row, id); !found.id.empty()) return found;
  }
  return {};
}

struct Options {
  explicit Options(const char* before, const char* facets = "[]")
      : view(parseJson(before), parseJson(facets),
             [this](Json options, bool) { saved = std::move(options); }) {}

  // The form is asked for each time, so no row is kept from before a change.
  Row row(const std::string& id) { return find(view.form(), id); }
  Json save() {
    find(view.buttons(), "scc-save").onPress();
    return saved;
  }

  // Nothing clears it, so a refused save after an accepted one would still return the earlier
  // JSON. Declared before view, which writes to it.
  Json saved;
  SCCSearchOptions view;
};

}  // namespace

TEST(SCCSearchOptions, GiveBackWhatThePersonLeavesAlone) {
  const char* const usual = R"({"facetPaths": [], "includeSynonyms": false, "maxParagraphsPerDocument": 8,
    "maxResults": 40, "searchMode": "allWords", "searchWithin": [], "sortOrder": "relevance", "topDocuments": 3})";
  EXPECT_EQ(Options("{}").save(), parseJson(usual));
  const char* const chosen = R"({"facetPaths": [["Bombay"], ["Foreign", "Kenya"]], "includeSynonyms": true,
    "maxParagraphsPerDocument": 1, "maxResults": 500, "searchMode": "boolean", "searchWithin": ["rent", "notice"],
    "sortOrder": "coramLargest", "topDocuments": 0, "yearFrom": 2015, "yearTo": 2020})";
  EXPECT_EQ(Options(chosen).save(), parseJson(chosen));
}

TEST(SCCSearchOptions, TakeWhatThePersonChanges) {
  Options options("{}", R"([{"path": ["High Courts", "Bombay"], "countText": "12"}, {"path": []}])");
  options.row("scc-sort").onChoose(1);
  options.row("scc-term-0").onText("rent");
  options.row("scc-term-1").onText("notice");
  // The emptied first term must not be saved as a blank, so notice alone remains.
  options.row("scc-term-0").onText("");
  options.row("scc-year-from").onText("2015");
  // Too high a number is no error: 9000 is saved as 500.
  options.row("scc-maxResults").onText("9000");
  EXPECT_EQ(options.row("scc-facet-0").text, "High Courts › Bombay 12");
  EXPECT_EQ(options.row("scc-facet-1").id, "");
  options.row("scc-facet-0").onPress();

  const auto saved = options.save();
  EXPECT_EQ(saved["sortOrder"], "chronologicalLatest");
  EXPECT_EQ(saved["searchWithin"], Json{"notice"});
  EXPECT_EQ(saved["yearFrom"], 2015);
  EXPECT_FALSE(saved.contains("yearTo"));
  EXPECT_EQ(saved["maxResults"], 500);
  EXPECT_EQ(saved["facetPaths"], Json::array({Json::array({"High Courts", "Bombay"})}));
}

TEST(SCCSearchOptions, SayWhatIsNoNumber) {
  struct Case {
    const char *id, *wrong, *right;
  };
  Options options("{}");
  // Spaces around a number do no harm, and an empty or blank field counts as no entry. The first
  // year stays at 2001 for the checks below: an end in 2000 is refused, the same year is accepted.
  for (const auto& [id, wrong, right] : {Case{"scc-year-from", "20x1", "2001 "},
                                         {"scc-year-to", "20011", ""},
                                         {"scc-maxResults", "many", " "}}) {
    options.row(id).onText(wrong);
    EXPECT_TRUE(options.save().is_null());
    EXPECT_TRUE(textOf({options.view.buttons()}).starts_with("“" + std::string(wrong) + "” is not a ")) << id;
    options.row(id).onText(right);
  }
  options.row("scc-year-to").onText("2000");
  EXPECT_TRUE(options.save().is_null()) << "No search would find anything.";
  options.row("scc-year-to").onText("2001");
  EXPECT_EQ(options.save()["yearFrom"], 2001);
}
