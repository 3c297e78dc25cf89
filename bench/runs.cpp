#include <adwaita.h>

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
    await(services_.runs.runs.start(question, account_));
    const auto& record = services_.runs.store.require(id);
    runUntil([&] { return record.status() == "completed" && !services_.runs.state.execution; }, kPatience);
    plan_ = record.fields.at("plan");
    if (plan_.at("queries").size() != 8) throw std::runtime_error("not eight searches");
  }

  /// What the same searches ask of the research browser.
  void browse() { await(browseAll({account_, newUuid()}), kPatience); }

 private:
  Task<> browseAll(SCCRun run) {
    auto& browser = services_.browser;
    co_await browser.prepareRun(run);
    for (const Json& query : plan_.at("queries")) {
      Json request = plan_.at("shared");
      request.update(query);
      request["autonomous"] = true;
      request["positiveTerms"] = plan_.at("relevance").at("groups").at(0).at("terms");
      co_await browser.searchOverview(request, run);
      co_await browser.readFacets(run);
      co_await browser.extractResults(request, run, [](Json) -> Task<> { co_return; });
    }
    browser.releaseRun(*run.id);
  }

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
}
