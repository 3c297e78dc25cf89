#include <gtest/gtest.h>

#include "content/content_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const std::string kIncomplete = "The content manifest is incomplete: ";

class Catalog : public testing::Test, protected ContentWorld {
 protected:
  /// Answers the requests with pages of these members, in turn, the last one again and again.
  void serve(const std::vector<Json>& pages) {
    std::vector<std::string> texts;
    for (const Json& members : pages) {
      Json page = {{"version", 1}, {"resources", Json::array()}, {"excluded", Json::array()}};
      page.update(members);
      texts.push_back(page.dump());
    }
    transport.requests.clear();
    transport.answer = [this, texts](const auto&) {
      return ScriptedTransport::Answer{texts[std::min(transport.requests.size(), texts.size()) - 1]};
    };
  }
  std::string refusal() { return failureOf(http.fetchCatalog("subscriptions", {}, {}, account())); }
  Json asked(std::size_t index) const { return parseJson(textOf(transport.requests.at(index).body)); }
};

}  // namespace

TEST_F(Catalog, JoinsItsPages) {
  serve({{{"resources", {{{"kind", "judgment"}, {"id", "J1"}}}}, {"nextCursor", "second"}},
         {{"resources", {{{"kind", "judgment"}, {"id", "J2"}}}},
          {"excluded", {{{"id", "X"}, {"title", "Sealed order"}, {"reason", "restricted"}}}}}});
  const auto catalog = await(http.fetchCatalog("case", "C1", "W1", account()));
  ASSERT_EQ(catalog->resources.size(), 2U);
  EXPECT_EQ(catalog->resources[0].id + catalog->resources[1].id, "J1J2");
  EXPECT_EQ(catalog->excluded.at(0).title, "Sealed order");
  EXPECT_EQ(catalog->nextCursor, std::nullopt);

  EXPECT_EQ(transport.requests[0].url, "https://api.velmor.test/mobile/v1/offline-catalog");
  Json request = {{"scope", "case"}, {"caseId", "C1"}, {"workspaceId", "W1"}};
  EXPECT_EQ(asked(0), request);
  request["cursor"] = "second";
  EXPECT_EQ(asked(1), request);
  EXPECT_TRUE(std::filesystem::is_empty(transit));
}

TEST_F(Catalog, AsksForACaseOnlyWhereThereIsOne) {
  serve({Json::object()});
  await(http.fetchCatalog("subscriptions", {}, "W1", account()));
  EXPECT_EQ(asked(0), (Json{{"scope", "subscriptions"}}));
}

TEST_F(Catalog, RefusesWhatItCannotRelyOn) {
  const Json excluded = {{"id", "X"}, {"title", "Order"}, {"reason", "restricted"}};
  const struct {
    Json page;
    std::string refusal;
  } rows[] = {
      {{{"version", 2}}, "catalog version"},
      {{{"nextCursor", "again"}}, "repeated catalog cursor"},
      {{{"excluded", Json(50'001, excluded)}}, "catalog limit"},
  };
  for (const auto& row : rows) {
    serve({row.page});
    EXPECT_EQ(refusal(), kIncomplete + row.refusal);
  }
  serve({{{"resources", {{{"kind", "unknown"}, {"id", "J"}}}}}});
  EXPECT_NE(refusal(), "success");
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{"", 503}; };
  EXPECT_EQ(refusal(), kIncomplete + "catalog returned 503");
  EXPECT_TRUE(std::filesystem::is_empty(transit));
}

TEST_F(Catalog, EndsPagesWithoutEnd) {
  transport.answer = [this](const auto&) {
    return ScriptedTransport::Answer{R"({"version":1,"resources":[],"excluded":[],"nextCursor":")" +
                                     std::to_string(transport.requests.size()) + "\"}"};
  };
  EXPECT_EQ(refusal(), kIncomplete + "catalog limit");
  EXPECT_EQ(transport.requests.size(), 1001U);
}
