#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "core/record_json.h"
#include "platform/files.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/sandbox.h"
#include "support/temporary_folder.h"
#include "updates/desktop_update_installation.h"
#include "updates/native_updates.h"

namespace velmor::test {

/// What one process of the program has of updates, for ada's first session.
struct UpdateProcess {
  struct Surroundings {
    const Sandbox& sandbox;
    std::filesystem::path folder;
    OfflineKeyStore& keys;
    std::string token;
    UpdateConfiguration configuration;
    Clock& clock;
    Files& files;
    std::string nativeBuild = "7";
  };

  explicit UpdateProcess(const Surroundings& with)
      : token(with.token),
        keychain(with.keys),
        transport(HttpClient({.proxy = with.sandbox.proxy, .authorities = with.sandbox.authority}),
                  with.folder / "transit"),
        http(with.configuration, {.installation = installation,
                                  .transport = transport,
                                  .removalContexts = removalContexts,
                                  .authorization = [this]() -> Task<UpdateAuthorization> {
                                    co_return {.ownerId = "ada", .generation = 1, .idToken = token};
                                  },
                                  .refreshAuthorization = [this]() -> Task<UpdateAuthorization> {
                                    co_return {.ownerId = "ada", .generation = 1, .idToken = token};
                                  },
                                  .confirmedRevocation = [](std::int64_t) -> Task<> { co_return; },
                                  .clock = with.clock}),
        ledger(with.folder / "updates", keychain, with.clock, with.files),
        updates("missing", NativeUpdates::Delivery{.configuration = with.configuration,
                                                   .http = http,
                                                   .ledger = ledger,
                                                   .installation = installation,
                                                   .removalContexts = removalContexts,
                                                   .keychain = keychain,
                                                   .unlockKeyring = [this]() -> Task<> {
                                                     ++unlocks;
                                                     co_return;
                                                   },
                                                   .fence = fence,
                                                   .runtime = runtime,
                                                   .clock = with.clock}) {
    fence.update(1, "ada");
    updates.launchURL(resource("Web"), with.nativeBuild);
    updates.setNetworkAvailable(true);
    runReady();  // A page that is not ready yet keeps it from checking by itself.
    runtime.setReady(true);
  }

  /// Opens a page: the release that it runs, or "embedded".
  std::string open() {
    await(updates.webBuild(session));
    const auto root = *updates.currentWebRoot();
    return root == resource("Web") ? "embedded" : root.filename().string();
  }
  void confirm() { await(updates.confirmLaunch(updates.status().at("launchNonce"))); }
  /// The state after a check that the person asked for.
  Json check() {
    updates.cancelCheck();  // Ends the half minute between two.
    return await(updates.checkForUpdate(session, false));
  }

  const NativeAuthSessionFence::Authorization session{"ada", 1};
  /// How often the keyring may have asked for its password.
  int unlocks = 0;
  std::string token;
  NativeAuthSessionFence fence;
  NativeRuntime runtime{Clock::system()};
  UpdateKeychain keychain;
  DesktopUpdateInstallation installation{keychain};
  UpdateRemovalContextStore removalContexts;
  BoundedDownloadTransport transport;
  UpdateHTTP http;
  UpdateLedger ledger;
  NativeUpdates updates;
};

/// The program's updates against the sandbox, through as many processes as a test likes.
class UpdateWorld : public testing::Test {
 protected:
  UpdateWorld() {
    clock.setWrong(Clock::system().date() - clock.date());
    std::filesystem::create_directory(folder.path() / "transit");
    web.write("native-automation/scc-adapter.js", "// Nothing to do.");
    begin();
  }
  ~UpdateWorld() override { end(); }

  /// A new process; the earlier one is gone by then.
  void begin(const std::string& nativeBuild = "7", Files& files = Files::system()) {
    end();
    process = std::make_unique<UpdateProcess>(
        UpdateProcess::Surroundings{.sandbox = sandbox,
                                    .folder = folder.path(),
                                    .keys = keys,
                                    .token = token,
                                    .configuration = fromJson<UpdateConfiguration>(section),
                                    .clock = clock,
                                    .files = files,
                                    .nativeBuild = nativeBuild});
  }
  void end() {
    if (!process) return;
    process->updates.setNetworkAvailable(false);
    process->updates.cancelCheck();
    await(process->updates.checkForUpdate({}, true));
    cancelSessionWork();
    // Not taken apart, as little as the program is.
    process.release();
  }

  /// Offers a release of a page with this text; `how` is for the sandbox.
  std::string release(const std::string& text, Json how = Json::object()) {
    web.write("index.html", "<!doctype html>" + text);
    how["web"] = web.path().string();
    return sandbox.ask("POST", "/releases", how).at("releaseId");
  }
  /// Brings a release all the way to a good one.
  std::string prove(const std::string& text) {
    auto id = release(text);
    EXPECT_EQ(process->check().at("state"), "staged");
    begin();
    EXPECT_EQ(process->open(), id);
    process->confirm();
    return id;
  }
  void pass(std::chrono::seconds time) {
    for (; time.count() > 0; --time) {
      clock.turn(std::chrono::seconds(1));
      runReady();
    }
  }

  Sandbox sandbox;
  const Json section = parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20))).at("updates");
  const std::string token =
      sandbox.ask("POST", "/tokens", {{"email", "ada@example.test"}}).at("IdToken").get<std::string>();
  TemporaryFolder folder, web;
  PlayedKeyStore keys;
  PlayedClock clock;
  std::unique_ptr<UpdateProcess> process;
};

}  // namespace velmor::test
