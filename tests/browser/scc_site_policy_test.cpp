/*
 * Checks which addresses a research tab may go to, which responses it shows or saves, and which
 * windows the site may open. The verdict depends on the address, on whether a person followed a
 * link there, and on whether a PDF is awaited. The tables give the expected verdict for each of
 * these cases.
 */
#include "browser/scc_site_policy.h"

#include <gtest/gtest.h>

#include "support/played_tab.h"

using namespace velmor;
using namespace velmor::test;
using enum SCCSitePolicy::Verdict;

namespace {

const std::string kBlob = "blob:" + onSite("/1");
constexpr auto kForeignBlob = "blob:https://other.test/1";

}  // namespace

TEST(SitePolicy, KeepsTabsOnTheResearchSite) {
  struct Case {
    std::string url;
    SCCSitePolicy::Verdict followed, alone, whileAwaitingPDF;
  };
  // Cutting five characters turns the site's https address into plain http, which is refused even
  // when followed. Another port counts as another site, and a user name in the address rules out
  // opening it outside. Awaiting a PDF changes the verdict for the site's own blob alone.
  for (const auto& [url, followed, alone, whileAwaitingPDF] : std::initializer_list<Case>{
           {onSite("/Members/"), allow, allow, allow},
           {"", allow, allow, allow},
           {"about:blank", allow, allow, allow},
           {"webkit-pdfjs-viewer://pdfjs/web/viewer.html", allow, allow, allow},
           {"https://other.test/", openOutside, refuse, refuse},
           {"https://me@other.test/", refuse, refuse, refuse},
           {"http" + onSite("/").substr(5), refuse, refuse, refuse},
           {onSite(":444/"), openOutside, refuse, refuse},
           {"mailto:a@other.test", refuse, refuse, refuse},
           {"capacitor://localhost/", refuse, refuse, refuse},
           {kBlob, refuse, refuse, download},
           {kForeignBlob, refuse, refuse, refuse},
       }) {
    EXPECT_EQ(SCCSitePolicy::navigation(url, true, false), followed) << url;
    EXPECT_EQ(SCCSitePolicy::navigation(url, false, false), alone) << url;
    EXPECT_EQ(SCCSitePolicy::navigation(url, false, true), whileAwaitingPDF) << url;
  }
}

TEST(SitePolicy, SavesOnlyThePdfThatSomebodyAwaits) {
  const auto page = onSite("/file");
  // The limit for showing a PDF is 128 MiB exactly; one byte more is refused, unless the PDF is
  // awaited and so downloaded.
  EXPECT_EQ(SCCSitePolicy::response({page, 134'217'728, "application/pdf"}, false), allow);
  EXPECT_EQ(SCCSitePolicy::response({page, 134'217'729, "application/pdf"}, false), refuse);
  EXPECT_EQ(SCCSitePolicy::response({page, 134'217'729, "application/pdf"}, true), download);
  EXPECT_EQ(SCCSitePolicy::response({kBlob, -1, "application/octet-stream", false}, true), download);
  EXPECT_EQ(SCCSitePolicy::response({page, -1, "application/pdf"}, false), allow);
  // A page of the site may still come while a PDF is awaited.
  EXPECT_EQ(SCCSitePolicy::response({page, -1, "text/html"}, true), allow);
  EXPECT_EQ(SCCSitePolicy::response({"https://other.test/", -1, "text/html"}, false), refuse);
}

TEST(SitePolicy, LimitsTheWindowsOfTheSite) {
  EXPECT_TRUE(SCCSitePolicy::mayOpenWindow("", false));
  EXPECT_TRUE(SCCSitePolicy::mayOpenWindow(onSite("/"), false));
  EXPECT_FALSE(SCCSitePolicy::mayOpenWindow(kBlob, false));
  EXPECT_TRUE(SCCSitePolicy::mayOpenWindow(kBlob, true));
  EXPECT_FALSE(SCCSitePolicy::mayOpenWindow("https://other.test/", true));
}
