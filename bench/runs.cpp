/*
 * Compares whole runs of eight searches with the browser's share of them, then browsing with its
 * windows closed against browsing with them open. `research` has to run first, since it keeps the
 * plan from which `browseFrom` builds its requests. Both browse functions repeat that plan's
 * searches directly on the browser. Before the second comparison the program checks that closed
 * windows lead to the same findings.
 */
#include <adwaita.h>

#include <algorithm>
#include <iterator>

#include "bench/background_program.h"
#include "bench/measure.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "support/private_keyring.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr std::chrono::minutes kPatience{2};

class Bench {
 public:
  Bench() {
    sandbox_.ask("POST", "/runs/service", {{"searches", 8}});
    await(services_.research.logins.save({"ada.lovelace", "Research-Pass-1"}, account_));
    await(services_.runs.suspension.resumeSuspendedRuns(account_));
  }

  /// From the question to the saved findings.
  void research() {
    const auto id = asciiLowerCased(newUuid());
    const Json question = {{"submission_id", id},
                           {"query", "May the landlord end the lease of a tenant in arrears without notice?"},
                           {"mode", "search"}};
    await(services_.runs.commands.start(question, account_));
    const auto& record = services_.runs.store.require(id);
    // A completed record is not enough: the execution must be gone too, so that the next round
    // does not start beside this one.
    runUntil(
        [&] {
          return record.status() == SCCRunRecord::Status::completed && !services_.runs.activity.execution;
        },
        kPatience);
    plan_ = record.plan();
    if (plan_.at("queries").size() != 8) throw std::runtime_error("not eight searches");
  }

  /// What the same searches ask of the research browser. Gives what they found.
  std::vector<Json> browse() { return await(browseFrom(0, false), kPatience); }

  /// The same with a search skipped on the way, as a person does who may have closed the window.
  std::vector<Json> browseWithASkip(bool closesWindow) {
    // Starts at search 4, restarts the browser, then does all from 0: with eight searches 4 + 8 =
    // 12 lists of findings.
    auto found = await(browseFrom(4, closesWindow), kPatience);
    services_.browser.restartForNextSearch(account_);
    std::ranges::move(await(browseFrom(0, closesWindow), kPatience), std::back_inserter(found));
    return found;
  }

 private:
  static void closeWindows() {
    GListModel* const windows = gtk_window_get_toplevels();
    for (guint i = 0; i < g_list_model_get_n_items(windows); ++i) {
      // The list model hands over a reference of its own, which `adopt` gives back after the call.
      gtk_window_close(
          Ref<GtkWindow>::adopt(static_cast<GtkWindow*>(g_list_model_get_item(windows, i))).get());
    }
  }

  Task<std::vector<Json>> browseFrom(std::size_t first, bool closesWindow) {
    auto& browser = services_.browser;
    const SCCHolder holder{account_, newUuid()};
    std::vector<Json> found;
    co_await browser.prepareRun(holder);
    if (closesWindow) closeWindows();
    for (std::size_t i = first; i < plan_.at("queries").size(); ++i) {
      Json request = plan_.at("shared");
      // Laid over the shared part, so where both have a field the query's own wins.
      request.update(plan_["queries"][i]);
      request["autonomous"] = true;
      request["positiveTerms"] = plan_.at("relevance").at("groups").at(0).at("terms");
      co_await browser.searchOverview(request, holder);
      co_await browser.readFacets(holder);
      found.push_back(co_await browser.extractResults(request, holder, [](Json) -> Task<> { co_return; }));
      // The time of capture differs between runs and would make equal findings unequal in `main`.
      found.back().erase("capturedAt");
    }
    browser.releaseRun(*holder.id);
    co_return found;
  }

  // The order matters: the program needs the sandbox, and the account is read from the program's
  // services before the constructor's body uses it.
  Sandbox sandbox_;
  bench::BackgroundProgram program_{sandbox_};
  Services& services_ = program_.services;
  OfflineAccount account_ = services_.accounts.requireAccount();
  Json plan_;
};

}  // namespace

int main() {
  const PrivateKeyring keyring;
  adw_init();
  Bench bench;
  bench.research();
  bench::compare(
      "A run of eight searches, against the browser's part of it", 5, [&] { bench.research(); },
      [&] { bench.browse(); }, 1.2);

  if (bench.browseWithASkip(true) != bench.browseWithASkip(false)) throw std::runtime_error("other findings");
  bench::compare(
      "Searches with the browser's window closed, against the same with it open", 3,
      [&] { bench.browseWithASkip(true); }, [&] { bench.browseWithASkip(false); }, 1.2);
}
