#include <gtest/gtest.h>

#include "bridge/content_plugins.h"
#include "content/content_world.h"
#include "core/desktop_failure.h"
#include "core/record_json.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const std::string kInvalid = "The request is invalid.";
const std::string kUnsupported = "This operation is unavailable in this app.";
const std::string kNotSaved = "This content is not saved on this device.";
constexpr auto kUuid = "0B6F3C1A-7E1D-4C55-9A43-0D5F6E7A8B9C";

const Json kJudgment = {{"kind", "judgment"}, {"id", "J1"}};
Json capture(const Json& with = Json::object()) {
  Json resource = {{"kind", "automationCapture"}, {"id", kUuid}};
  resource.update(with);
  return resource;
}

/// The page asks, and the service has one judgment.
class OfflinePluginOfThePage : public testing::Test, protected ContentWorld {
 protected:
  OfflinePluginOfThePage() {
    fence.update(1, "ada");
    addOfflinePlugin(plugins, {runtime, replies, vault, accounts});
    transport.answer = [](const HttpRequest& request) {
      if (request.method == "GET") return ScriptedTransport::Answer{"judgment", 200, "text/plain"};
      auto manifest = manifestOf({.kind = "judgment", .id = "J1"}, "judgment");
      manifest.assets.front().url = "https://assets.velmor.test/1";
      return ScriptedTransport::Answer{jsonText(manifest, DateForm::iso)};
    };
  }

  Task<Json> call(std::string method, Json options = Json::object()) {
    co_return co_await plugins.call(
        "VelmorOffline", {std::move(method), std::move(options), {fence, {"ada", 1}}, account(), nullptr});
  }
  Json ask(const std::string& method, const Json& options = Json::object()) {
    return await(call(method, options));
  }
  std::string refusal(const std::string& method, const Json& options = Json::object()) {
    return failureOf(call(method, options));
  }

  NativeAuthSessionFence fence;
  Plugins plugins;
  const NetworkState network;
  OfflineRuntime runtime{{.vault = vault,
                          .accounts = accounts,
                          .http = http,
                          .cache = cache,
                          .urls = urls,
                          .network = network,
                          .clock = Clock::system()}};
  CachedReplies replies{{.vault = vault, .accounts = accounts, .assets = opener, .transitFolder = transit}};
};

}  // namespace

TEST_F(OfflinePluginOfThePage, SavesReadsAndRemoves) {
  EXPECT_EQ(ask("initialize")["status"]["jobs"], Json::array());
  const auto job = ask("save", {{"resource", kJudgment}})["job"];
  EXPECT_EQ(job["reference"], "manual");
  EXPECT_EQ(job["cached"], false);
  EXPECT_EQ(ask("waitForJob", {{"jobId", job["id"]}})["job"]["state"], "complete");

  EXPECT_EQ(ask("list")["resources"][0]["references"], Json({"manual"}));
  EXPECT_EQ(ask("getManifest", {{"resource", kJudgment}})["assets"][0]["id"], "page-1");
  const auto url = ask("resolveAsset", {{"resource", kJudgment}, {"assetId", "page-1"}})["url"];
  EXPECT_EQ(read(url), "judgment");

  ask("addReference", {{"resource", kJudgment}, {"reference", "note"}});
  ask("removeReference", {{"resource", kJudgment}, {"reference", "manual"}});
  EXPECT_EQ(ask("status")["pinnedResources"], 1);
  ask("removeReference", {{"resource", kJudgment}, {"reference", "note"}});
  EXPECT_EQ(ask("list")["resources"], Json::array());
}

TEST_F(OfflinePluginOfThePage, ShowsOnlyCapturesMadeForIt) {
  const auto make = [this](const Json& resource) {
    await(saved.capture(manifestOf(fromJson<ContentResource>(resource), "capture"), "capture"));
  };
  const Json visible = capture({{"surface", "sccCaptureV2"}});
  EXPECT_EQ(refusal("getManifest", {{"resource", capture()}}), kNotSaved);
  make(capture());
  EXPECT_EQ(refusal("getManifest", {{"resource", capture()}}), kUnsupported);
  EXPECT_EQ(ask("list")["resources"], Json::array());
  make(visible);
  EXPECT_EQ(ask("getManifest", {{"resource", capture()}})["resource"]["id"], kUuid);
  EXPECT_EQ(ask("list")["resources"].size(), 1U);
  for (const std::string method : {"save", "saveGroup", "setAutomatic", "status"}) {
    EXPECT_EQ(refusal(method, {{"resource", visible}}), kUnsupported) << method;
  }
}

TEST_F(OfflinePluginOfThePage, RefusesWhatItCannotRead) {
  const struct {
    const char* method;
    Json options;
    std::string refusal;
  } rows[] = {
      {"save", Json::object(), kInvalid},
      {"retry", {{"jobId", ""}}, kInvalid},
      {"cancel", {{"jobId", std::string(8193, 'x')}}, kInvalid},
      {"waitForJob", {{"jobId", std::string(8192, 'x')}}, kNotSaved},
      {"setBudget", {{"gigabytes", "2"}}, kInvalid},
      {"setBudget",
       {{"gigabytes", 3}},
       "Native content configuration is invalid: Storage choices are 1, 2, 5, 10 and 20 GB."},
      {"saveGroup",
       {{"resource", kJudgment}},
       "The content manifest is incomplete: only cases support grouped downloads"},
      {"cacheResponse", {{"method", "get"}, {"status", 200}}, kInvalid},
      {"cacheResponse", {{"method", "GET"}, {"status", 201}}, kInvalid},
      {"share", Json::object(), kUnsupported},
  };
  for (const auto& row : rows) EXPECT_EQ(refusal(row.method, row.options), row.refusal) << row.method;
}

TEST_F(OfflinePluginOfThePage, KeepsAnswersOfTheService) {
  Json reply = {{"url", "https://api.velmor.test/cases/C1"}, {"ownerId", "ada"}};
  EXPECT_EQ(ask("getCachedResponse", reply), (Json{{"missing", true}}));
  Json full = {{"method", "GET"}, {"status", 200}, {"mimeType", "application/json"}, {"bodyBase64", "e30="}};
  full.update(reply);
  EXPECT_EQ(ask("cacheResponse", full), Json::object());
  EXPECT_EQ(ask("getCachedResponse", reply),
            (Json{{"status", 200}, {"mimeType", "application/json"}, {"bodyBase64", "e30="}}));
  reply["ownerId"] = "grace";
  EXPECT_EQ(refusal("getCachedResponse", reply), OfflineError::unauthorized().text());
}
