#include "content/content_get_cache.h"

#include <gtest/gtest.h>

#include "core/offline_error.h"

using namespace velmor;

namespace {

constexpr auto kOrigin = "https://api.velmor.test";

/// The detail of the refusal, or nothing.
std::string refusalOf(const std::string& url, const std::string& origin = kOrigin) {
  const std::string start = "The content asset is invalid: ";
  try {
    EXPECT_EQ(ContentGETCache::cacheKey(url, origin).id, "GET " + url);
    return "";
  } catch (const OfflineError& failure) {
    EXPECT_EQ(failure.text().substr(0, start.size()), start);
    return failure.text().substr(start.size());
  }
}

}  // namespace

TEST(ContentGETCache, KeepsWhatACaseIsMadeOf) {
  for (const std::string path : {"/cases/C1", "//Cases//C1/", "/documents/D1", "/judgements",
                                 "/statutes/a%20b", "/documents/D1?name=token&b=1"}) {
    EXPECT_EQ(refusalOf(kOrigin + path), "") << path;
  }
  EXPECT_EQ(refusalOf("https://api.velmor.test:443/cases/C1"), "");
  EXPECT_EQ(refusalOf("https://api.velmor.test/cases/C1", "https://api.velmor.test:443"), "");
}

TEST(ContentGETCache, RefusesAddressesThatSayWhy) {
  const struct {
    const char* refusal;
    std::vector<std::string> urls;
  } rows[] = {
      {"This URL cannot be cached.",
       {"http://api.velmor.test/cases/C1", "https://elsewhere.test/cases/C1",
        "https://api.velmor.test:8443/cases/C1", "https://ada@api.velmor.test/cases/C1",
        "https://api.velmor.test/cases/C1#top", "/cases/C1"}},
      {"This endpoint cannot be cached.",
       {"https://api.velmor.test", "https://api.velmor.test/profile/cases",
        "https://api.velmor.test/judgements/J1/download", "https://api.velmor.test/judgements/J1/%64ownload",
        "https://api.velmor.test/statutes/Events/1"}},
      {"An explicit workspace manifest is required.",
       {"https://api.velmor.test/documents/", "https://api.velmor.test/documents/workspace/W1"}},
      {"An explicit case or workspace manifest is required.", {"https://api.velmor.test/cases/"}},
      {"Credential URLs cannot be cached.",
       {"https://api.velmor.test/cases/C1?Access_Token=1",
        "https://api.velmor.test/cases/C1?a=1&X-Amz-Signature=1",
        "https://api.velmor.test/cases/C1?%74oken"}},
  };
  for (const auto& row : rows) {
    for (const auto& url : row.urls) EXPECT_EQ(refusalOf(url), row.refusal) << url;
  }
}

TEST(ContentGETCache, TakesSmallTextOnly) {
  const auto accepts = [](std::size_t size, const std::string& type) {
    try {
      const auto entry = ContentGETCache::entry("ada", {}, Bytes(size), type);
      EXPECT_EQ(entry.assets.at(0).mimeType, type);
      return true;
    } catch (const OfflineError&) {
      return false;
    }
  };
  EXPECT_TRUE(accepts(0, "application/json; charset=utf-8"));
  EXPECT_TRUE(accepts(4'194'304, "Text/Plain"));
  EXPECT_FALSE(accepts(4'194'305, "text/plain"));
  EXPECT_FALSE(accepts(1, "text/html"));
  EXPECT_FALSE(accepts(1, " application/json"));
}
