#include "bridge/gate.h"

#include <gtest/gtest.h>

using namespace velmor;

namespace {

const auto kPage = Url::parse("capacitor://localhost/library");

}  // namespace

TEST(Gate, AllowsWhatTheListNamesAndNothingElse) {
  const struct {
    const char* plugin;
    const char* method;
    bool allowed;
  } cases[] = {
      {"VelmorRuntime", "initialize", true},
      {"VelmorRuntime", "openAccount", true},
      {"VelmorRuntime", "billingAvailability", true},
      {"VelmorRuntime", "openBillingWebsite", true},
      {"VelmorRuntime", "addListener", true},
      {"VelmorRuntime", "route", false},
      {"VelmorRuntime", "Initialize", false},
      {"velmorRuntime", "initialize", false},
      {"VelmorUpdates", "status", true},
      {"VelmorUpdates", "checkForUpdate", false},
      {"VelmorUpdates", "confirmLaunch", true},
      {"VelmorUpdates", "addListener", false},
      {"VelmorAutomation", "pauseRun", true},
      {"VelmorAutomation", "addListener", false},
      {"VelmorAuth", "removeListener", true},
      {"PushNotifications", "removeAllListeners", true},
      {"App", "setAppearance", true},
      {"App", "exitApp", false},
      {"Other", "addListener", false},
      {"", "", false},
  };
  for (const auto& [plugin, method, allowed] : cases) {
    EXPECT_EQ(allowsBridgeCall(plugin, method, true, kPage), allowed) << plugin << " " << method;
  }
}

TEST(Gate, AllowsOnlyTheMainFrameOfOurOwnPage) {
  EXPECT_FALSE(allowsBridgeCall("App", "setAppearance", false, kPage));
  EXPECT_FALSE(allowsBridgeCall("App", "setAppearance", true, {}));
  EXPECT_FALSE(allowsBridgeCall("App", "setAppearance", true, Url::parse("https://localhost/")));
}
