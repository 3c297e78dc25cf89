#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "browser/scc_run_browser.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"

namespace velmor::test {

/// A research browser whose every step the test can hold up or let fail.
class PlayedRunBrowser : public SCCRunBrowser {
 public:
  /// Before each step, with its name: "prepare", "search", "facets", "read" before each snapshot, "extract"
  /// or "open".
  AsyncFunction<void(std::string)> beforeStep = [](std::string) -> Task<> { co_return; };
  Json overview = {{"noResults", false}};
  Json facets = {{"facets", {{{"path", {"Supreme Court"}}}}}};
  Json results = {{"identity_version", 1},
                  {"resultConsolidation", {{"matches", Json::array()}}},
                  {"warnings", Json::array()}};
  std::vector<Json> snapshots;

  std::optional<std::string> bound;
  /// The queries that were searched for, in order.
  std::vector<std::string> searched;
  std::vector<Json> requests;
  bool overlapped = false;
  int cancels = 0, restarts = 0, shown = 0;

  /// From now on each search finds a judgement that answers the question.
  void findJudgement() {
    const Json identity = {
        {"version", 1}, {"verified", true}, {"documentId", "1"}, {"citation", "A"}, {"key", "A"}};
    results["resultConsolidation"]["matches"] = {
        {{"citation", "A"},
         {"metadata", {{"doi", "1"}, {"identity", identity}}},
         {"matchingParagraphs", {{{"text", "An appeal is the remedy of whoever has lost."}}}}}};
  }

  Task<> prepareRun(SCCHolder holder) override {
    if (bound) {
      overlapped = true;
      throw NativeAuthFailure::busy();
    }
    bound = holder.id;
    const auto ready = co_await outcome(step("prepare", holder));
    if (!ready.succeeded()) releaseRun(*holder.id);
    ready.value();
  }
  void releaseRun(const std::string& id) override {
    if (bound == id) bound.reset();
  }
  Task<Json> searchOverview(Json request, SCCHolder holder) override {
    if (bound == holder.id) searched.push_back(request.at("id"));
    co_await step("search", holder);
    co_return overview;
  }
  Task<Json> readFacets(SCCHolder holder) override {
    co_await step("facets", holder);
    co_return facets;
  }
  Task<Json> extractResults(Json options, SCCHolder holder, Progress progress) override {
    requests.push_back(options);
    for (const Json& snapshot : snapshots) {
      co_await step("read", holder);
      co_await progress(snapshot);
    }
    co_await step("extract", holder);
    co_return results;
  }
  Task<std::optional<SCCJudgment>> openStoredSource(Json, std::vector<Json>, Json, OfflineAccount,
                                                    bool) override {
    co_await beforeStep("open");
    co_return std::nullopt;
  }
  void show(const OfflineAccount&, bool activate) override { shown += activate ? 1 : 0; }
  void updateRunStatus(const Json&, int, const OfflineAccount&) override {}
  void cancel(bool) override {
    ++cancels;
    bound.reset();
  }
  void restartForNextSearch(const OfflineAccount&) override {
    ++restarts;
    bound.reset();
  }
  void reset() override { bound.reset(); }
  void resetIfAccountChanged() override {}
  void connectionSettingsChanged() override { bound.reset(); }

 private:
  Task<> step(std::string name, SCCHolder holder) {
    if (bound != holder.id) throw DesktopFailure::cancelled();
    co_await beforeStep(std::move(name));
    if (bound != holder.id) throw DesktopFailure::cancelled();
  }
};

}  // namespace velmor::test
