/*
 * Saves the findings of a run as one capture in the vault, either as they come from the run or
 * with the PDF of one judgement added to those already saved. Both ways take a turn first and end
 * in `saveFindings`, which fills a draft with the document, the PDFs kept from the earlier capture
 * and the new PDF, then hands it to the intake. As a save replaces the capture whole, the earlier
 * manifest is read at the start and compared again shortly before the end.
 */
#include <algorithm>
#include <utility>

#include "content/share_file_policy.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "platform/pdf.h"
#include "research/capture_record.h"
#include "research/scc_capture_store.h"

namespace velmor {
namespace {

constexpr auto kUntitled = "SCC references";
constexpr auto kChanged =
    "This research changed while the judgement was being saved. Reopen it and try again.";
constexpr std::size_t kLongestIdPart = 64;

// A missing field counts as a mismatch, so a document without its versions or run is refused too.
bool isFindingsOf(const Json& document, const std::string& runID) {
  return optionalInteger(document, "contract_version") == 2 &&
         optionalInteger(document, "identity_version") == 1 && optionalText(document, "runId") == runID;
}

// A judgement whose citation is also its title is named once, not twice with a dot between.
std::string nameOf(const SCCJudgment& judgment) {
  return judgment.citation == judgment.title ? judgment.title : judgment.citation + " · " + judgment.title;
}

// The id alone is not enough: the citation must agree as well, or the PDF could end up with
// another judgement. The result refers into `sources` and holds only while that list is not
// changed.
Json& sourceOf(Json::array_t& sources, const SCCJudgment& judgment) {
  const auto found = std::ranges::find_if(
      sources, [&](const Json& source) { return optionalText(source, "id") == judgment.sourceID; });
  if (found == sources.end() || optionalText(*found, "citation") != judgment.citation) {
    throw OfflineError::notFound();
  }
  return *found;
}

// Writes the opened chunks straight to the new file, so this function does not gather the whole
// PDF in memory.
void openInto(const std::filesystem::path& path, const OfflineReadableAsset& asset,
              const ChunkCipher::Check& check, Files& files) {
  const OpenFile file = files.create(path);
  ChunkCipher::openSealedFile(asset.file, asset.account.key, asset.context, check,
                              [&](ByteView chunk) { files.write(file, chunk); });
}

}  // namespace

Task<SavedResource> SCCCaptureStore::saveRunCapture(Document findings, std::string runID,
                                                    OfflineAccount account) {
  const auto turn = co_await findings_.next();
  // With earlier findings the save can fail because they are removed midway, so it works on a copy
  // and the original remains for a second try. The first outcome stands, good or bad, unless it
  // failed and the earlier findings are gone by then; in that case the original is saved as if for
  // the first time.
  if (co_await earlierFindings(runID)) {
    // Saving uses them up.
    Document copy = co_await onWorker([&] { return findings; });
    auto saved = co_await outcome(saveFindings(std::move(copy), runID, std::nullopt, account));
    if (saved.succeeded() || co_await earlierFindings(runID)) {
      co_await onWorker([&] { findings.content = nullptr; });  // It can take a while.
      co_return std::move(saved).value();
    }
    // The person has removed what was there, and its PDFs with it.
  }
  co_return co_await saveFindings(std::move(findings), runID, std::nullopt, account);
}

Task<SavedResource> SCCCaptureStore::saveJudgment(SCCJudgment judgment, std::string runID,
                                                  OfflineAccount account) {
  // From the first read on: whatever is published meanwhile would be lost.
  const auto turn = co_await findings_.next();
  auto document = co_await readCapture(captures::findingsOf(runID), account);
  if (!isFindingsOf(document, runID)) throw OfflineError::corrupted();
  auto title = optionalText(document, "query").value_or(kUntitled);
  co_return co_await saveFindings({std::move(document), std::move(title)}, runID, std::move(judgment),
                                  account);
}

Task<SavedResource> SCCCaptureStore::saveFindings(Document findings, std::string runID,
                                                  std::optional<SCCJudgment> judgment,
                                                  OfflineAccount account) {
  // Checked here before the work starts and again just before the intake, since the account can
  // change during the waits between.
  with_.accounts.ensureCurrent(account);
  const auto earlier = co_await earlierFindings(runID);
  // A PDF can only join findings that are already saved.
  if (judgment && !earlier) throw OfflineError::notFound();
  (void)captures::sourcesOf(findings.content);

  co_return co_await inTransit(account, std::move(findings), [&](Draft& draft) -> Task<SavedResource> {
    // The order matters. `carryOver` replaces the draft's whole list of assets, so an asset
    // attached before it would be lost; and `attach` notes the PDF in the document, so the
    // document is written only afterwards.
    if (earlier) {
      co_await carryOver(draft, *earlier, judgment ? std::optional(judgment->sourceID) : std::nullopt);
    }
    if (judgment) co_await attach(draft, *judgment);
    co_await onWorker([&] { writeDocument(draft); });
    // Gives the revision and the manifest the same order of assets, whichever was added first.
    std::ranges::sort(draft.assets, {}, &ContentAsset::id);

    co_await stopIfCancelled();
    // The kept PDFs were chosen from the manifest read at the start. If another revision has
    // replaced it since, saving now would overwrite newer content with older.
    if (earlier) co_await requireUnchanged(*earlier);
    with_.accounts.ensureCurrent(account);
    const auto revision = captures::revisionOf(draft.assets);
    co_return co_await intake_.saveLocalCapture(
        captures::manifestOf(account, {runID, draft.title, captures::kFindingsSurface, revision},
                             draft.assets),
        draft.files, account);
  });
}

Task<std::optional<ContentManifest>> SCCCaptureStore::earlierFindings(std::string runID) {
  try {
    co_return co_await with_.vault.run(
        [&](OfflineVault& vault) { return vault.manifest(captures::findingsOf(runID)); });
  } catch (const OfflineError& failure) {
    // Only `notFound` means that nothing was saved before. Any other failure goes on to the
    // caller: taken for a first save, it would lead to a capture without the earlier PDFs.
    if (failure.kind() != OfflineError::Kind::notFound) throw;
    co_return std::nullopt;
  }
}

// If the findings are gone altogether, the `notFound` of the vault passes through instead of the
// message. `saveRunCapture` then sees that nothing earlier is left and saves again.
Task<> SCCCaptureStore::requireUnchanged(const ContentManifest& earlier) {
  const auto now =
      co_await with_.vault.run([&](OfflineVault& vault) { return vault.manifest(earlier.resource); });
  if (now.resource.revision != earlier.resource.revision) throw DesktopFailure::manual(kChanged);
}

/// The vault replaces a capture whole, so what is to stay has to come again.
Task<> SCCCaptureStore::carryOver(Draft& draft, const ContentManifest& earlier,
                                  std::optional<std::string> replaced) {
  // Without PDFs there is nothing to keep, which spares reading the earlier document.
  if (std::ranges::find(earlier.assets, captures::kPdfRole, &ContentAsset::role) == earlier.assets.end()) {
    co_return;
  }
  auto document = co_await readCapture(earlier.resource, draft.account);
  auto kept = co_await onWorker([&, document = std::move(document)]() mutable {
    return captures::keepPdfs(captures::sourcesOf(draft.document), captures::sourcesOf(document),
                              earlier.assets, replaced);
  });
  // The vault only looks up the sealed files here; opening them, the long part, happens below on a
  // worker.
  const auto sealed = co_await with_.vault.run([&](OfflineVault& vault) {
    std::vector<OfflineReadableAsset> all;
    for (const auto& asset : kept) all.push_back(vault.readableAsset(earlier.resource, asset.id));
    return all;
  });
  co_await onWorker([&](const std::stop_token& stop) {
    // Throwing is the way to end the opening early, either on cancellation or when the account is
    // no longer the current one.
    const auto check = [&] {
      if (stop.stop_requested()) throw Cancelled();
      with_.accounts.ensureCurrent(draft.account);
    };
    for (const auto& asset : sealed) {
      const auto file = draft.folder / asset.asset.fileKey();
      openInto(file, asset, check, with_.files);
      draft.files[asset.asset.id] = file;
    }
  });
  draft.assets = std::move(kept);
}

Task<> SCCCaptureStore::attach(Draft& draft, const SCCJudgment& judgment) {
  Json& source = sourceOf(captures::sourcesOf(draft.document), judgment);
  // At most 68 characters: "pdf-" and the first 64 of the source's id.
  const auto id = "pdf-" + std::string(firstCharacters(judgment.sourceID, kLongestIdPart));
  with_.accounts.ensureCurrent(draft.account);
  auto asset = co_await onWorker([&] {
    // The file's name needs only the id, so an asset with nothing else set provides it. The real
    // asset is made from the written file and can't exist yet.
    const auto file = draft.folder / ContentAsset{.id = id}.fileKey();
    with_.files.write(with_.files.create(file), *judgment.original);
    draft.files[id] = file;
    return captures::assetFor(file, id, captures::kPdfRole, ShareFilePolicy::kPdf, nameOf(judgment));
  });
  // A PDF without a single page is refused before the draft lists it and before the document
  // refers to it.
  if (co_await pdfPageCount(judgment.original) < 1) throw OfflineError::corrupted();
  draft.assets.push_back(std::move(asset));
  source["pdfAsset"] = id;
  source["pdfKind"] = "original";
}

}  // namespace velmor
