#include "bridge/visible_content.h"

#include <gtest/gtest.h>

#include "core/desktop_failure.h"
#include "core/offline_error.h"

using namespace velmor;

namespace {

constexpr auto kUuid = "0B6F3C1A-7E1D-4C55-9A43-0D5F6E7A8B9C";

Json options(Json resource) { return {{"resource", std::move(resource)}}; }

DesktopFailure::Kind refusalOf(const Json& given) {
  try {
    (void)resourceFrom(given);
  } catch (const DesktopFailure& failure) {
    return failure.kind();
  }
  throw std::runtime_error("accepted");
}

}  // namespace

TEST(VisibleContent, IsReadFromOptions) {
  EXPECT_EQ(resourceFrom(options({{"kind", "judgment"}, {"id", "J1"}})).id, "J1");
  EXPECT_EQ(refusalOf(Json::object()), DesktopFailure::Kind::invalidInput);
  EXPECT_EQ(refusalOf(options("J1")), DesktopFailure::Kind::invalidInput);
  EXPECT_EQ(refusalOf(options({{"kind", "automationCapture"}, {"id", "J1"}})),
            DesktopFailure::Kind::unsupported);
  EXPECT_THROW((void)resourceFrom(options({{"kind", "unknown"}, {"id", "J1"}})), OfflineError);
}

TEST(VisibleContent, HidesCapturesThatWereNotMadeForThePage) {
  const auto capture = [](const char* id, std::optional<std::string> surface) {
    return ContentResource{.kind = "automationCapture", .id = id, .surface = std::move(surface)};
  };
  EXPECT_TRUE(isBridgeVisible({.kind = "judgment", .id = "J1"}));
  EXPECT_TRUE(isBridgeVisible(capture(kUuid, "sccCaptureV2")));
  EXPECT_FALSE(isBridgeVisible(capture(kUuid, std::nullopt)));
  EXPECT_FALSE(isBridgeVisible(capture("J1", "sccCaptureV2")));

  OfflineStatus status;
  status.jobs = {{.id = "1", .resource = capture(kUuid, std::nullopt)},
                 {.id = "2", .resource = {.kind = "judgment"}}};
  EXPECT_EQ(bridgeVisibleStatus(status).jobs.front().id, "2");
}
