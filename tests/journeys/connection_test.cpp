#include "journeys/journey.h"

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
  sheet().runInPage("Connect drive", "document.getElementById('connect').click()");
  EXPECT_EQ(answer(), R"({"complete":true})");
  reads("/integrations/completed");
}
