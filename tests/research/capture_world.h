/*
 * Builds made-up findings and judgements and a capture store to save them in. Findings and
 * judgements made from the same name share id, title and citation, which is how they belong
 * together. The store works over a vault on its own thread, and both use the same files, so a test
 * that passes its own reaches the writes of either.
 */
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/crypto.h"
#include "platform/transit_file.h"
#include "research/scc_capture_store.h"
#include "support/loop.h"
#include "support/pdf.h"

namespace velmor::test {

constexpr auto kRun = "run-1";

// From "A" come the title "A v. State", the citation "(2019) 4 SCC A" and an id that is the same
// at each call.
inline Json source(const std::string& name) {
  return {{"id", "source-" + sha256Hex(name)},
          {"title", name + " v. State"},
          {"citation", "(2019) 4 SCC " + name},
          {"paragraphs", {{{"text", "The appeal of " + name + " fails."}, {"paragraphNumber", "14"}}}}};
}

/// The findings of a run in these sources, marked with a warning.
inline Json findings(const std::vector<std::string>& names, const std::string& warning) {
  // Starts as an array so that no names give [] and not null.
  Json sources = Json::array();
  for (const auto& name : names) sources.push_back(source(name));
  return {{"contract_version", 2}, {"identity_version", 1}, {"runId", kRun},
          {"query", "appeal"},     {"sources", sources},    {"warnings", {warning}}};
}

/// The judgement of the source of that name.
inline SCCJudgment judgment(const std::string& name, const std::string& pdf) {
  const Json from = source(name);
  return {from["id"], from["title"], from["citation"], std::make_shared<const Bytes>(bytesOf(pdf))};
}

/// The store over a vault that runs on its own thread.
struct CaptureWorld {
  CaptureWorld(const std::filesystem::path& folder, const MobileAccountCoordinator& accountsOfVault,
               Files& files = Files::system())
      : accounts(accountsOfVault),
        transit(emptyTransitFolder(folder / "transit")),
        vault(std::make_unique<OfflineVault>(folder / "vault", accounts, Clock::system(), files)),
        store({.vault = vault, .accounts = accounts, .transitFolder = transit, .files = files}) {}

  Task<> publish(Json document) {
    co_await store.saveRunCapture({std::move(document), "appeal"}, kRun, accounts.requireAccount());
  }
  Task<> attach(SCCJudgment found) {
    co_await store.saveJudgment(std::move(found), kRun, accounts.requireAccount());
  }

  // Only referred to, so the coordinator must outlive this world. Transit folder and vault stand
  // before the store because it is built from them.
  const MobileAccountCoordinator& accounts;
  std::filesystem::path transit;
  Isolated<OfflineVault> vault;
  SCCCaptureStore store;
};

}  // namespace velmor::test
