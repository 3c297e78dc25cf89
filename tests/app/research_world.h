#pragma once

#include <deque>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "app/desktop_lifecycle.h"
#include "app/research_lifecycle.h"
#include "platform/http_failure.h"
#include "platform/transit_file.h"
#include "runs/run_world.h"
#include "support/session_fixture.h"
#include "vault/while_current.h"

namespace velmor::test {

/// The whole program around research, but for its windows; only the service and the research site are played.
/// The test can let something happen in the midst of any wait for site, service or disk.
class ResearchWorld : public SessionTest, protected SCCRunClient {
 protected:
  /// In each plan. The id of a search is that of its run, "q" and its number.
  static constexpr std::size_t kSearches = 2;

  /// An interruption that was planned.
  virtual void happen(const std::string& what) = 0;
  virtual void searchBegins(const std::string& query) = 0;
  virtual void pageHears(const Json& run) = 0;

  ResearchWorld() {
    browser.beforeStep = [this](std::string step) -> Task<> {
      if (step == "search") searchBegins(browser.searched.back());
      if (step == "extract") browser.results = resultsOf(browser.requests.back().at("id"));
      co_await pass(step);
      if (step != "prepare") co_return;
      if (siteIsBroken) throw SCCSiteAway();
      if (siteWantsPerson) throw DesktopFailure::manual("Sign in.");
    };
    disk.beforeStep = [this](const std::filesystem::path& path) {
      if (diskIsFull) throw std::system_error(ENOSPC, std::generic_category());
      if (path.parent_path() == transit) passOnWorker("save");
    };
    lifecycle.start();
  }
  void TearDown() override {
    if (const auto held = std::exchange(held_, std::nullopt)) held->resolve();
    plan.clear();
    if (fence.authorization()) (void)await(signOut());
    runOn();
  }

  // The waits

  Task<> pass(std::string at) {
    ++waits;
    if (held_ || plan.empty() || waits < plan.front().wait) co_return;
    story += "\n  " + std::to_string(waits) + " " + at;
    const Completion<> held;
    held_ = held;
    co_await held.wait();
  }
  void passOnWorker(const std::string& at) {
    const auto passed = std::make_shared<std::promise<void>>();
    post([this, passed, at] {
      spawnLasting([this, passed, at]() -> Task<> {
        co_await pass(at);
        passed->set_value();
      });
    });
    passed->get_future().wait();
  }
  /// Until nothing more happens by itself, and all that was planned has happened.
  void live() {
    while (true) {
      runOn();
      if (!held_ && plan.empty()) return;
      const auto next = plan.front().what;
      plan.pop_front();
      story += ": " + next;
      happen(next);
      runReady();
      if (const auto held = std::exchange(held_, std::nullopt)) held->resolve();
    }
  }
  /// The same, but stops at a wait in which something is to happen.
  void runOn() {
    for (int quiet = 0; quiet < 3 && !held_; ++quiet) {
      const int before = waits + changes_;
      const auto all = spawn([this]() -> Task<> {
        co_await lastingWork();
        co_await vault.run([](OfflineVault&) {});
        co_await onWorker([] {});
      });
      runUntil([&] { return held_ || (all.ended() && !runs.activity.execution); });
      runReady();
      if (waits + changes_ != before) quiet = -1;
    }
  }

  // The service, which knows each run under the id that the program gave it

  Task<Json> controlRequest(std::string method, std::string path, Json body,
                            OfflineAccount account) override {
    co_return co_await whileCurrent(*accounts, account,
                                    answer(std::move(method), std::move(path), std::move(body), account));
  }
  Task<Json> answer(std::string method, std::string path, Json body, OfflineAccount account) {
    requireConnection();
    co_await pass(method + " " + path);
    requireConnection();
    const auto id = path == "runs" ? body.at("idempotency_key").get<std::string>()
                                   : path.substr(method == "GET" ? 12 : 5, 36);
    known[id].searches = kSearches;
    if (path.ends_with("/complete")) reports[id] = body;
    Json reply = co_await known[id].controlRequest(method, path, std::move(body), account);
    if (reply.contains("run_id")) reply["run_id"] = id;
    if (reply.contains("plan")) {
      for (Json& query : reply["plan"]["queries"]) query["id"] = id + query["id"].get<std::string>();
    }
    co_await pass("answer");
    requireConnection();
    co_return reply;
  }
  void requireConnection() const {
    if (!network.connected()) throw HttpFailure(HttpFailure::Kind::offline);
    if (serviceIsSilent) throw HttpFailure(HttpFailure::Kind::timedOut);
  }

  struct Interruption {
    int wait;
    std::string what;
  };
  /// What is to happen, in order of the waits, which count from 1.
  std::deque<Interruption> plan;
  int waits = 0;
  /// What has happened where.
  std::string story;

  bool diskIsFull = false, serviceIsSilent = false, siteIsBroken = false, siteWantsPerson = false;
  std::map<std::string, PlayedRunService> known;
  std::map<std::string, Json> reports;
  PlayedRunBrowser browser;
  HookedFiles disk;

  NetworkState network;
  NativeUpdates updates;
  std::filesystem::path transit = emptyTransitFolder(folder.path() / "transit");
  Isolated<OfflineVault> vault{
      std::make_unique<OfflineVault>(folder.path() / "vault", *accounts, Clock::system(), disk)};
  SCCCaptureStore captures{{.vault = vault, .accounts = *accounts, .transitFolder = transit, .files = disk}};
  RunServices runs{{.vault = vault,
                    .captures = captures,
                    .browser = browser,
                    .accounts = *accounts,
                    .fence = fence,
                    .network = network,
                    .clock = clock},
                   *this};
  ResearchLifecycle research{runs, browser};
  DesktopLifecycle lifecycle{{.auth = *service,
                              .updates = updates,
                              .network = network,
                              .refreshContent = [this]() -> Task<> {
                                co_await runs.suspension.resumeSuspendedRuns(accounts->requireAccount());
                              },
                              .clock = clock}};

  Observer changed = observe<SCCRunChanged>([this](const SCCRunChanged& change) {
    ++changes_;
    pageHears(change.summary);
  });

 private:
  int changes_ = 0;
  std::optional<Completion<>> held_;

  /// What each search finds: one paragraph of a judgement that no other one finds.
  static Json resultsOf(const std::string& query) {
    const Json identity = {
        {"version", 1}, {"verified", true}, {"documentId", query}, {"citation", query}, {"key", query}};
    const Json match = {{"citation", query},
                        {"metadata", {{"doi", query}, {"identity", identity}}},
                        {"matchingParagraphs",
                         {{{"text", "In " + query + " an appeal was the only remedy that was left."}}}}};
    return {{"identity_version", 1},
            {"resultConsolidation", {{"matches", {match}}}},
            {"warnings", Json::array()}};
  }
};

}  // namespace velmor::test
