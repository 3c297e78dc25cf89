#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/identifiers.h"
#include "core/text.h"
#include "platform/transit_file.h"
#include "runs/played_run_browser.h"
#include "runs/run_services.h"
#include "support/hooked_files.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/question.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// The service: it plans every question, and believes what it is told.
class PlayedRunService : public SCCRunClient {
 public:
  std::size_t searches = 3;
  /// What becomes of the request instead of an answer, by its method and path.
  AsyncFunction<void(std::string)> beforeAnswer = [](std::string) -> Task<> { co_return; };
  /// In place of the plan, when there is one.
  Json planReply;
  /// Of the one run that is played: "planned", "searching", "paused", "needs_attention", "failed" with its
  /// code, "complete" or "partial".
  std::string state = "unknown";
  int plans = 0;
  /// The last report on findings.
  Json report;

  Task<Json> controlRequest(std::string method, std::string path, Json body, OfflineAccount) override {
    co_await beforeAnswer(method + " " + path);
    notify(SCCServiceAnswered{.hasServed = method != "GET"});
    if (path == "runs") {
      ++plans;
      state = "planned";
      co_return planReply.is_null() ? Json{{"run_id", kServerID}, {"plan", plan()}} : planReply;
    }
    if (method == "GET") {
      if (state == "unknown") throw SCCControlFailure("not_found", Json::object());
      co_return Json{{"run_id", kServerID}};
    }
    if (path.ends_with("/progress")) state = body.at("stage");
    if (path.ends_with("/fail")) state = "failed: " + body.at("code").get<std::string>();
    if (path.ends_with("/complete")) {
      state = body.at("partial") == true ? "partial" : "complete";
      report = body;
    }
    co_return Json::object();
  }

  Json plan() const {
    Json queries = Json::array();
    for (std::size_t i = 1; i <= searches; ++i) {
      queries.push_back({{"id", "q" + std::to_string(i)},
                         {"query", "appeal " + std::to_string(i)},
                         {"searchMode", "phrase"},
                         {"intent", "The remedy"}});
    }
    return {{"contract_version", 2},
            {"prompt_version", "scc-keywords-v2"},
            {"queries", queries},
            {"shared",
             {{"maxResults", 40},
              {"topDocuments", 5},
              {"maxParagraphsPerDocument", 8},
              {"paragraphMode", "matches"},
              {"includeSynonyms", false},
              {"sortOrder", "chronologicalLatest"},
              {"searchWithin", {""}},
              {"yearFrom", 2000},
              {"yearTo", nullptr}}},
            {"relevance",
             {{"groups", {{{"id", "a"}, {"terms", {"appeal", "remedy"}}}}}, {"anchors", {"appeal"}}}},
            {"constraints", {{"courts", {"Supreme Court"}}, {"sources", Json::array()}, {"yearFrom", 2000}}},
            {"capture", {{"topK", 20}, {"maxQueries", 8}}}};
  }

  static constexpr auto kServerID = "0b6c1b0e-5a0c-4d0c-9a63-2f3c8d2b7a11";
};

/// Everything that runs research, over a vault on disk, for Ada.
class RunWorld {
 public:
  /// `lasting` is a folder that another world had or will have.
  explicit RunWorld(const std::filesystem::path& lasting = {})
      : place(lasting.empty() ? folder.path() : lasting) {
    keys.items["key." + sha256Hex("ada")] = Bytes(32, 7);
    enter();
  }
  ~RunWorld() {
    suspension.suspendAndReset();
    accounts.deactivate();
    await(lastingWork());
    runReady();
  }

  void enter() {
    await(accounts.activateAccount("ada"));
    fence.update(++generation_, "ada");
    await(store.ensureLoaded(account()));
  }
  OfflineAccount account() const { return accounts.requireAccount(); }

  /// Queues a question as the page does, and gives its id.
  std::string ask(const Json& asked = question(asciiLowerCased(newUuid()))) {
    await(commands.start(asked, account()));
    return asked.at("submission_id");
  }
  /// What the page's `resume` does.
  void resume(const std::string& id) {
    store.require(id).resume(Json::object());
    await(store.persist(id, account()));
  }

  std::string status(const std::string& id) { return store.require(id).summary().at("status"); }
  std::string error(const std::string& id) {
    return store.require(id).summary().value("/error/code"_json_pointer, "");
  }
  /// Until no run is executed and all is saved and told.
  void settle() {
    runUntil([] { return true; });
    await(lastingWork());
    runReady();
    await(lastingWork());
    runReady();
  }
  void awaitStatus(const std::string& id, const std::string& wanted) {
    runUntil([&] { return status(id) == wanted && !activity.execution; });
    settle();
  }

 private:
  std::int64_t generation_ = 0;

 public:
  PlayedClock clock;
  TemporaryFolder folder;
  std::filesystem::path place;
  HookedFiles disk;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  NativeAuthSessionFence fence;
  NetworkState network;
  std::filesystem::path transit = emptyTransitFolder(place / "transit");
  Isolated<OfflineVault> vault{
      std::make_unique<OfflineVault>(place / "vault", accounts, Clock::system(), disk)};
  SCCCaptureStore captures{{.vault = vault, .accounts = accounts, .transitFolder = transit, .files = disk}};

  PlayedRunBrowser browser;
  PlayedRunService service;

  RunServices runs{{vault, captures, browser, accounts, fence, network, clock}, service};
  SCCRunActivity& activity = runs.activity;
  SCCRunStore& store = runs.store;
  SCCRunSuspension& suspension = runs.suspension;
  SCCRunCommands& commands = runs.commands;
};

}  // namespace velmor::test
