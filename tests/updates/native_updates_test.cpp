#include "updates/native_updates.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// The release that is named for a web build with these records.
std::string releaseOf(const char* webBuild, const char* buildRecord = "") {
  const TemporaryFolder folder;
  folder.write("Web/velmor-web-build.json", webBuild);
  NativeUpdates updates(folder.write("NativeBuildRecord.json", buildRecord));
  updates.launchURL(folder.path() / "Web", "7");
  return updates.status()["embeddedRelease"];
}

}  // namespace

TEST(NativeUpdates, ServesTheFirstRootOfTheProcess) {
  NativeUpdates updates("missing");
  EXPECT_EQ(updates.currentWebRoot(), std::nullopt);
  EXPECT_EQ(updates.launchURL("/first", "7"), "/first");
  EXPECT_EQ(updates.launchURL("/second", "8"), "/first");
  EXPECT_EQ(updates.currentWebRoot(), "/first");
  EXPECT_EQ(updates.status()["nativeBuild"], "7");
}

TEST(NativeUpdates, GivesEachPageTheSameBuildThoughANewerProgramIsInstalled) {
  const TemporaryFolder folder;
  const auto web = folder.path() / "Web";
  copy(resource("Web"), web, std::filesystem::copy_options::recursive);
  NativeUpdates updates("missing");
  updates.launchURL(web, "7");
  const auto build = await(updates.webBuild({"ada", 1}));
  remove_all(web);
  EXPECT_EQ(await(updates.webBuild({"ada", 2})), build);
  EXPECT_EQ(build->serve("GET", "capacitor://localhost/downloads").mimeType, "text/html");
  EXPECT_EQ(build->serve("GET", "capacitor://localhost/assets/app.js").mimeType, "text/javascript");
}

TEST(NativeUpdates, GivesTheStatusDocument) {
  EXPECT_EQ(NativeUpdates("missing").status(), Json::parse(R"({
    "version": 1, "enabled": false, "nativeBuild": "0", "embeddedRelease": "embedded",
    "activeRelease": "embedded", "state": "embedded"})"));
}

TEST(NativeUpdates, NamesTheWebBuildInsideTheApplication) {
  const std::string digest(64, 'a');
  const auto recordWith = [](const std::string& text) { return R"({"otaArtifactSHA256": ")" + text + "\"}"; };
  constexpr auto kBuild = R"({"web": {"revision": "r1"}, "webRevision": "r2"})";

  EXPECT_EQ(releaseOf(kBuild, recordWith(digest).c_str()), digest);
  EXPECT_EQ(releaseOf(kBuild, recordWith(std::string(64, 'A')).c_str()), "r1");
  EXPECT_EQ(releaseOf(kBuild, recordWith(digest.substr(1)).c_str()), "r1");
  EXPECT_EQ(releaseOf(R"({"webRevision": "r2", "sourceRevision": "r3"})"), "r2");
  EXPECT_EQ(releaseOf(R"({"sourceRevision": "r3"})"), "r3");
  EXPECT_EQ(releaseOf(R"({"web": {}, "webRevision": "r2"})"), "embedded");
  EXPECT_EQ(releaseOf("[]"), "embedded");
  EXPECT_EQ(releaseOf("{"), "embedded");
}
