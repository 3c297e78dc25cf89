#include "content/content_http.h"

#include <gtest/gtest.h>

#include "content/content_world.h"
#include "core/offline_error.h"
#include "platform/crypto.h"
#include "platform/files.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const ContentResource kDocument{.kind = "caseDocument", .id = "D1", .caseId = "C1", .orderCoverage = "all"};

class Content : public testing::Test, protected ContentWorld {
 protected:
  /// The page with these assets; `with` replaces or adds members.
  static std::string page(const std::vector<std::string>& assets, const Json& with = Json::object()) {
    Json list = Json::array();
    for (const auto& id : assets) {
      list.push_back({{"id", id},
                      {"role", "page"},
                      {"url", "https://assets.velmor.test/" + id},
                      {"mimeType", "image/png"},
                      {"sizeBytes", 3}});
    }
    Json page = {{"version", 1},
                 {"ownerId", "ada"},
                 {"assets", list},
                 {"resource",
                  {{"kind", "caseDocument"},
                   {"id", "D1"},
                   {"caseId", "C1"},
                   {"revision", "r1"},
                   {"processingStatus", "ready"},
                   {"requiredArtifactCounts", {{"page", 2}}}}}};
    page.merge_patch(with);
    return page.dump();
  }
  /// Answers the requests with these pages, in turn, the last one again and again.
  void serve(std::vector<std::string> pages) {
    transport.answer = [this, pages](const auto&) {
      return ScriptedTransport::Answer{pages[std::min(transport.requests.size(), pages.size()) - 1]};
    };
  }
  std::string refusal() { return failureOf(http.fetchManifest(kDocument, account())); }
  bool leftNothing() const { return std::filesystem::is_empty(transit); }
};

}  // namespace

TEST_F(Content, JoinsThePagesOfAManifest) {
  serve({page({"a"}, {{"nextCursor", "second"}}), page({"b"})});
  const auto manifest = await(http.fetchManifest(kDocument, account()));
  ASSERT_EQ(manifest->assets.size(), 2U);
  EXPECT_EQ(manifest->assets[0].id + manifest->assets[1].id, "ab");
  EXPECT_EQ(manifest->nextCursor, std::nullopt);

  const auto& first = transport.requests[0];
  EXPECT_EQ(first.url, "https://api.velmor.test/mobile/v1/content-manifests");
  EXPECT_EQ(first.headers,
            (HttpHeaders{{"Authorization", "Bearer token"}, {"Content-Type", "application/json"}}));
  Json asked = {
      {"version", 1},
      {"orderCoverage", "all"},
      {"resource", {{"kind", "caseDocument"}, {"id", "D1"}, {"caseId", "C1"}, {"orderCoverage", "all"}}}};
  EXPECT_EQ(parseJson(textOf(first.body)), asked);
  asked["cursor"] = "second";
  EXPECT_EQ(parseJson(textOf(transport.requests[1].body)), asked);
  EXPECT_TRUE(leftNothing());
}

TEST_F(Content, RefusesManifestsThatDoNotFitTogether) {
  const Json more = {{"nextCursor", "more"}};
  const struct {
    std::vector<std::string> pages;
    std::string refusal;
  } rows[] = {
      {{page({"a"}, more)}, "pagination cursor repeated"},
      {{page({"a"}, more), page({"b"}, {{"resource", {{"revision", "r2"}}}})},
       "the revision changed during pagination"},
      {{page({"a", "b"}, {{"resource", {{"id", "D2"}}}})}, "service returned another resource"},
      {{page({"a"})}, "artifact counts do not match"},
  };
  for (const auto& row : rows) {
    transport.requests.clear();
    serve(row.pages);
    EXPECT_EQ(refusal(), "The content manifest is incomplete: " + row.refusal);
  }
  serve({page({"a", "b"}, {{"ownerId", "grace"}})});
  EXPECT_NE(refusal(), "success");
  EXPECT_TRUE(leftNothing());
}

TEST_F(Content, EndsPagesWithoutEnd) {
  transport.answer = [this](const auto&) {
    return ScriptedTransport::Answer{page({}, {{"nextCursor", std::to_string(transport.requests.size())}})};
  };
  EXPECT_EQ(refusal(), "The content manifest is incomplete: too many assets or pages");
  EXPECT_EQ(transport.requests.size(), 1001U);

  transport.requests.clear();
  const std::string wide(7 << 20, ' ');
  transport.answer = [&](const auto&) {
    return ScriptedTransport::Answer{page({}, {{"nextCursor", std::to_string(transport.requests.size())}}) +
                                     wide};
  };
  EXPECT_EQ(refusal(),
            "The content manifest is incomplete: The manifest exceeds the 32 MB descriptor limit.");
  EXPECT_EQ(transport.requests.size(), 5U);
}

TEST_F(Content, AsksOnceMoreWithAnotherTokenAfterARefusal) {
  transport.answer = [](const HttpRequest& request) {
    const bool isNew = request.headers.front().second == "Bearer another";
    return isNew ? ScriptedTransport::Answer{page({"a", "b"})} : ScriptedTransport::Answer{"", 401};
  };
  EXPECT_EQ(refusal(), "success");
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{"", 401}; };
  EXPECT_EQ(refusal(), OfflineError::unauthorized().text());
  EXPECT_EQ(transport.requests.size(), 4U);
}

TEST_F(Content, TellsWhyTheServiceRefused) {
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{"", 403}; };
  EXPECT_EQ(refusal(), OfflineError::unauthorized().text());
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{"", 503}; };
  EXPECT_EQ(refusal(), "The content manifest is incomplete: service returned 503");
  // A firewall knows nothing of the account.
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{R"({"message":"Forbidden"})", 403}; };
  EXPECT_EQ(refusal(), "The content manifest is incomplete: service can't be asked now");
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{R"({"code":"forbidden"})", 403}; };
  EXPECT_EQ(refusal(), OfflineError::unauthorized().text());
}

TEST_F(Content, DownloadsAssets) {
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{"abc"}; };
  const auto download = [&](const ContentAsset& asset) {
    const auto file = await(http.downloadAsset(asset, account()));
    return std::string(textOf(readFile(file.path(), 10)));
  };
  const ContentAsset linked{.id = "a",
                            .url = "https://assets.velmor.test/a?signature=1",
                            .sizeBytes = 3,
                            .httpHeaders = {{{"IF-match", "\"1\""}}}};
  EXPECT_EQ(download(linked), "abc");
  EXPECT_EQ(transport.requests.back().url, "https://assets.velmor.test/a?signature=1");
  EXPECT_EQ(transport.requests.back().headers, (HttpHeaders{{"If-Match", "\"1\""}}));
  EXPECT_EQ(download({.id = "b", .inlineBase64 = "eHl6", .sizeBytes = 3}), "xyz");
  EXPECT_EQ(transport.requests.size(), 1U);
  EXPECT_TRUE(leftNothing());
}

TEST_F(Content, RefusesAssetsThatAreNotAsAnnounced) {
  const auto refusal = [&](const ContentAsset& asset, int status = 200,
                           const std::string& type = "application/pdf", const std::string& body = "abc") {
    transport.answer = [=](const auto&) { return ScriptedTransport::Answer{body, status, type}; };
    return failureOf(http.downloadAsset(asset, account()));
  };
  const std::string invalid = "The content asset is invalid: ";
  const std::string lost = "The connection to the server was lost.";
  const ContentAsset linked{
      .id = "a", .url = "https://assets.velmor.test/a", .mimeType = "application/PDF; a=b", .sizeBytes = 3};
  const std::string expired = invalid + "Download link expired. Retry to renew it.";
  EXPECT_EQ(refusal(linked, 403), expired);
  const auto error = [](const std::string& code) { return "<Error><Code>" + code + "</Code></Error>"; };
  EXPECT_EQ(refusal(linked, 400, "application/xml", error("ExpiredToken")), expired);
  EXPECT_EQ(refusal(linked, 400, "application/xml", error("InvalidArgument")), invalid + "a");
  EXPECT_EQ(refusal(linked, 404), invalid + "a");
  EXPECT_EQ(refusal(linked, 302), lost);
  for (const int passing : {407, 408, 412, 425}) {
    EXPECT_EQ(refusal(linked, passing), invalid + "storage returned " + std::to_string(passing));
  }

  auto asset = linked;
  asset.sizeBytes = 4;
  for (const std::string file : {"application/pdf", "application/octet-stream"}) {
    EXPECT_EQ(refusal(asset, 200, file), invalid + "a");
  }
  for (const std::string notice : {"text/plain", "application/json", "application/xhtml+xml", ""}) {
    EXPECT_EQ(refusal(asset, 200, notice), lost);
    EXPECT_EQ(refusal(linked, 200, notice), "success");
  }
  asset = linked;
  asset.url = "https://elsewhere.test/a";
  EXPECT_EQ(refusal(asset), invalid + "The asset URL is outside the approved HTTPS hosts.");
  asset = linked;
  asset.httpHeaders = {{{"Cookie", "1"}}};
  EXPECT_EQ(refusal(asset), invalid + "The manifest requested a disallowed HTTP header.");
  EXPECT_EQ(refusal({.id = "b", .inlineBase64 = "eHl6", .sizeBytes = 2}), invalid + "b");
  EXPECT_TRUE(leftNothing());
}

TEST_F(Content, BelongsToTheAccountThatAskedForIt) {
  serve({page({"a", "b"})});
  transport.gate.emplace();
  const auto asked = spawn([this]() -> Task<> { co_await http.fetchManifest(kDocument, account()); });
  runUntil([&] { return !transport.requests.empty(); });
  accounts.deactivate();
  // It ends although the service has not answered.
  EXPECT_THROW(await(asked), OfflineError);
  signIn("ada");
  EXPECT_TRUE(leftNothing());
}
