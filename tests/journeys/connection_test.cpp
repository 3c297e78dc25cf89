#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/loop.h"

using namespace velmor::test;

namespace {

class Connection : public Journey {
 protected:
  /// The page asks for a connection that is made on another one.
  void begin(const std::string& url) const {
    ask("VelmorRuntime", "openIntegration", "{url: '" + url + "'}");
  }
};

}  // namespace

TEST_F(Connection, ReachesThePageAsALinkOrEndsWithItsWindow) {
  start();
  signIn("ada@example.test");
  begin("https://app.velmor.test/mobile/integrations/drive");
  sheet().closeSheet();
  EXPECT_EQ(answer(), "Error: The native operation could not complete.");
  for (const auto* other :
       {"accounts.identity.test/mobile/integrations/drive", "app.velmor.test/mobile/integrations/%2E./other",
        R"(app.velmor.test/mobile/integrations/..\\other)"}) {
    begin(std::string("https://") + other);
    EXPECT_EQ(answer(), "Error: The request is invalid.") << other;
  }

  begin("https://app.velmor.test/mobile/integrations/drive");
  runUntil([&] { return sheet().sheet() != nullptr; });
  // At once after it gave up the first one.
  inPage(page(), R"(const ask = (method, options) => window.webkit.messageHandlers.velmorDesktop.postMessage(
                      {plugin: 'VelmorRuntime', method, options});
                    ask('cancelIntegration', {});
                    window.answer = ask('openIntegration', {url: 'https://app.velmor.test/mobile/integrations/drive'})
                      .then(JSON.stringify, String);)");
  sheet().runInPage("Connect drive", "document.getElementById('connect').click()");
  EXPECT_EQ(answer(), R"({"complete":true})");
  reads("/integrations/completed");
}

TEST_F(Connection, EndsInTheBrowserForNobodyButWhoeverBeganIt) {
  googleInBrowser = true;
  start();
  signIn("ada@example.test");
  reads("Signed in");
  // Of somebody who has signed out since, or of any site.
  for (const auto* end :
       {"velmorlaw://integrations/completed", "https://app.velmor.test/integrations%2Fcompleted"})
    openWithProgram(end + std::string("?completionCode=ANOTHERS"));
  openWithProgram("velmorlaw://library/next");
  reads("/library/next");

  for (const auto* end : {"velmorlaw:///integrations/completed", "velmorlaw://integrations/completed"}) {
    opened.clear();
    begin("https://app.velmor.test/mobile/integrations/drive");
    runUntil([&] { return !opened.empty(); });
    openWithProgram(end + std::string("?completionCode=ADAS"));
    EXPECT_EQ(answer(), R"({"complete":true})") << end;
  }
  reads("/integrations/completed?completionCode=ADAS");

  const std::string drive = "https://app.velmor.test/mobile/integrations/drive?transactionId=";
  const std::string end = "velmorlaw://integrations/completed?transactionId=";
  begin(drive + "FIRST");
  sheet().closeSheet();
  EXPECT_EQ(answer(), "Error: The native operation could not complete.");
  opened.clear();
  begin(drive + "SECOND");
  runUntil([&] { return !opened.empty(); });
  openWithProgram(end + "ANOTHERS");
  openWithProgram(end + "FIRST");
  reads("/integrations/completed?transactionId=FIRST");
  openWithProgram(end + "SECOND");
  EXPECT_EQ(answer(), R"({"complete":true})");
  // Its list of events, hidden here, has all that it was ever told.
  EXPECT_EQ(inPage(page(), "return document.body.textContent").find("ANOTHERS"), std::string::npos);
}

TEST_F(Connection, MadeAfterARefusalReachesThePage) {
  googleInBrowser = true;
  start();
  signIn("ada@example.test");
  reads("Signed in");
  begin("https://app.velmor.test/mobile/integrations/drive?transactionId=ADAS");
  runUntil([&] { return !opened.empty(); });
  openWithProgram("velmorlaw://integrations/failed?transactionId=ADAS");
  EXPECT_EQ(answer(), "Error: The operation was cancelled.");
  // They have pressed the wrong button, go back in the browser, and connect.
  openWithProgram("velmorlaw://integrations/completed?transactionId=ADAS&completionCode=ADAS");
  reads("/integrations/completed?transactionId=ADAS");
}
