#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/json.h"
#include "core/turns.h"
#include "core/worker.h"
#include "platform/files.h"
#include "research/scc_judgment.h"
#include "vault/vault_intake.h"

namespace velmor {

/// Brings research into the vault and reads it back; nobody else writes captures there. Every operation
/// belongs to the account it is given and fails with `OfflineError::accountChanged` when that ends. A save
/// that fails leaves what was saved before, and no file in transit. Failures of the vault come as they are;
/// text that is no JSON fails with `Json::exception`. Main loop only.
class SCCCaptureStore {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    std::filesystem::path transitFolder;
    Files& files = Files::system();
  };

  explicit SCCCaptureStore(Collaborators with)
      : with_(std::move(with)), intake_(with_.vault, with_.accounts, with_.files) {}

  /// The document of a saved capture, which is an object.
  Task<Json> readCapture(ContentResource capture, OfflineAccount account);

  struct Document {
    Json content;
    std::string title;
  };
  /// Saves a document alone, in place of an earlier one of that id. Callers put their saves of one id in
  /// order.
  Task<SavedResource> saveAutomationCapture(Document document, std::string id,
                                            std::optional<std::string> surface, OfflineAccount account);
  /// The file stays the caller's.
  Task<SavedResource> savePDF(std::filesystem::path file, std::string title, OfflineAccount account);

  /// Saves what a run has found so far, and keeps the PDFs of its judgements. Saves of findings run one after
  /// another.
  Task<SavedResource> saveRunCapture(Document findings, std::string runID, OfflineAccount account);
  /// Adds the PDF to its source in the saved findings of the run, in place of an earlier one. Throws
  /// `OfflineError::notFound` when either is missing.
  Task<SavedResource> saveJudgment(SCCJudgment judgment, std::string runID, OfflineAccount account);

 private:
  /// A capture as it comes together in a folder of its own.
  struct Draft {
    OfflineAccount account;
    std::filesystem::path folder;
    Json document;
    std::string title;
    std::vector<ContentAsset> assets;
    std::map<std::string, std::filesystem::path> files;  // by the asset's id
  };
  Task<SavedResource> inTransit(OfflineAccount account, Document document,
                                AsyncFunction<SavedResource(Draft&)> save);
  void writeDocument(Draft& draft) const;

  Task<SavedResource> saveFindings(Document findings, std::string runID, std::optional<SCCJudgment> judgment,
                                   OfflineAccount account);
  Task<std::optional<ContentManifest>> earlierFindings(std::string runID);
  Task<> carryOver(Draft& draft, const ContentManifest& earlier, std::optional<std::string> replaced);
  Task<> attach(Draft& draft, const SCCJudgment& judgment);
  Task<> requireUnchanged(const ContentManifest& earlier);

  Collaborators with_;
  VaultIntake intake_;
  Turns findings_;
};

}  // namespace velmor
