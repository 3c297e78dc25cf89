#include "core/url.h"

#include <gtest/gtest.h>

#include <random>

using namespace velmor;

namespace {

/// The parts in one line, so that a table of odd addresses stays readable; "-" is a part that is not there.
std::string parts(std::string_view text) {
  const auto url = Url::parse(text);
  if (!url) return "refused";
  const auto part = [](const std::optional<std::string>& value) { return " " + value.value_or("-"); };
  return url->scheme() + part(url->user()) + part(url->password()) + part(url->host()) + " " +
         (url->port() ? std::to_string(*url->port()) : "-") + " " + url->encodedPath() +
         part(url->encodedQuery()) + part(url->fragment());
}

}  // namespace

TEST(Url, TakesAddressesApartAsTheyWereWritten) {
  const std::pair<const char*, const char*> cases[] = {
      {"https://app.test/a/b?c=d#e", "https - - app.test - /a/b c=d e"},
      {"HTTPS://App.Test/%2f%2F", "HTTPS - - App.Test - /%2f%2F - -"},
      {"https://app.test", "https - - app.test -  - -"},
      {"https://app.test?a#b?c#d", "https - - app.test -  a b?c#d"},
      {"https://app.test:443/", "https - - app.test 443 / - -"},
      {"capacitor://localhost:0/", "capacitor - - localhost 0 / - -"},
      {"capacitor://localhost:/", "capacitor - - localhost - / - -"},
      {"capacitor://%6Cocalhost/", "capacitor - - %6Cocalhost - / - -"},
      {"https://a:b@c:d@host/", "https a b@c:d host - / - -"},
      {"https://@host/", "https  - host - / - -"},
      {"https://:@host/", "https   host - / - -"},
      {"https://host\\@other/", "https host\\ - other - / - -"},
      {"https://[::1]:8443/", "https - - [::1] 8443 / - -"},
      {"https://[::1]/", "https - - [::1] - / - -"},
      {"velmorlaw://ask", "velmorlaw - - ask -  - -"},
      {"velmorlaw:///ask", "velmorlaw - -  - /ask - -"},
      {"velmorlaw:/ask", "velmorlaw - - - - /ask - -"},
      {"velmorlaw:ask", "velmorlaw - - - - ask - -"},
      {"mailto:a@b.test?subject=Hello there", "mailto - - - - a@b.test subject=Hello%20there -"},
      {"blob:https://host/1-2", "blob - - - - https://host/1-2 - -"},
      {"https://host/\u00E9|{}^`?\u00E9", "https - - host - /%C3%A9|{}^` %C3%A9 -"},
      {"https://host/100%", "https - - host - /100% - -"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(parts(text), expected) << text;
}

TEST(Url, RefusesWhatIsNoAbsoluteAddress) {
  using namespace std::string_view_literals;
  for (const auto text :
       {""sv, "/ask"sv, "ask"sv, ":"sv, "://host"sv, "1a://host"sv, " https://host"sv, "https://host\n"sv,
        "https://ho\0st"sv, "https://host\\.other/"sv, "https://host:65536/"sv, "https://host:-1/"sv,
        "https://host:8x/"sv, "https://a:1:2/"sv, "https://[::1/"sv, "https://[::1]x/"sv, "https://[host]/"sv,
        "https://["sv}) {
    EXPECT_EQ(parts(text), "refused") << text;
  }
}

TEST(Url, DecodesPathAndQuery) {
  const auto url = Url::parse("x:/a%20%C3%A9?a&b=&c=%3D%26+=d&e=%FF&e=%2");
  EXPECT_EQ(url->path(), "/a \u00E9");
  EXPECT_EQ(url->queryItems(),
            (std::vector<QueryItem>{{"a", {}}, {"b", ""}, {"c", "=&+=d"}, {"e", {}}, {"e", {}}}));
  EXPECT_EQ(Url::parse("x:/%C3")->path(), std::nullopt);
  EXPECT_EQ(Url::parse("x:/")->queryItems(), std::vector<QueryItem>());
  EXPECT_EQ(queryText({{"a b", "/ask?x=1&y#%\u00E9"}, {"c", {}}}), "a%20b=/ask?x%3D1%26y%23%25%C3%A9&c");
}

TEST(Url, AnyTextIsEitherRefusedOrTakenApartWithoutLoss) {
  std::mt19937 random(7);
  const std::string_view alphabet = "ab1:/?#@[]%\\. &=-\xC3\xA9";
  for (int round = 0; round < 50'000; ++round) {
    std::string text = round % 2 == 0 ? "a:" : "a://";
    for (auto length = random() % 16; length > 0; --length) text += alphabet[random() % alphabet.size()];
    const auto url = Url::parse(text);
    if (!url) continue;
    std::string whole = url->scheme() + ":";
    if (url->host()) {
      whole += "//";
      if (url->user()) whole += *url->user() + (url->password() ? ":" + *url->password() : "") + "@";
      whole += *url->host();
      if (url->port()) whole += ":" + std::to_string(*url->port());
    }
    whole += url->encodedPath();
    if (url->encodedQuery()) whole += "?" + *url->encodedQuery();
    if (url->fragment()) whole += "#" + *url->fragment();
    const auto again = Url::parse(whole);
    ASSERT_TRUE(again) << text;
    ASSERT_EQ(parts(whole), parts(text)) << text;
    (void)url->path();
    (void)url->queryItems();
  }
}
