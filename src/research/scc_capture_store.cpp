#include "research/scc_capture_store.h"

#include <utility>

#include "content/share_file_policy.h"
#include "core/identifiers.h"
#include "core/offline_error.h"
#include "research/capture_record.h"

namespace velmor {
namespace {

constexpr auto kJson = "application/json";

Bytes openDocument(const OfflineReadableAsset& asset, const ChunkCipher::Check& check) {
  Bytes text;
  ChunkCipher::openSealedFile(asset.file, asset.account.key, asset.context, check, [&](ByteView chunk) {
    if (text.size() + chunk.size() > captures::kLongestDocument) throw OfflineError::capacity();
    text.insert(text.end(), chunk.begin(), chunk.end());
  });
  if (asset.asset.sha256 != hex(sha256(text))) throw OfflineError::corrupted();
  return text;
}

}  // namespace

Task<Json> SCCCaptureStore::readCapture(ContentResource capture, OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  const auto asset = co_await with_.vault.run(
      [&](OfflineVault& vault) { return vault.readableAsset(capture, captures::kDocument); });
  co_return co_await onWorker([&] {
    auto document = parseJson(textOf(openDocument(asset, [&] { with_.accounts.ensureCurrent(account); })));
    if (!document.is_object()) throw OfflineError::corrupted();
    return document;
  });
}

Task<SavedResource> SCCCaptureStore::inTransit(OfflineAccount account, Document document,
                                               AsyncFunction<SavedResource(Draft&)> save) {
  Draft draft{.account = std::move(account),
              .folder = with_.transitFolder / ("velmor-inline-scc-" + newUuid()),
              .document = std::move(document.content),
              .title = std::move(document.title)};
  co_await onWorker([&] { with_.files.createFolder(draft.folder); });
  auto saved = co_await outcome(save(draft));
  // Large files take a while to remove.
  co_await onWorker([&] { attempt([&] { with_.files.remove(draft.folder); }); });
  co_return std::move(saved).value();
}

void SCCCaptureStore::writeDocument(Draft& draft) const {
  const auto text = std::exchange(draft.document, nullptr).dump();
  if (text.size() > captures::kLongestDocument) throw OfflineError::capacity();
  const auto file = draft.folder / captures::kDocument;
  with_.files.write(with_.files.create(file), viewOf(text));
  draft.assets.push_back(
      captures::assetFor(file, captures::kDocument, captures::kDocument, kJson, draft.title));
  draft.files[captures::kDocument] = file;
}

Task<SavedResource> SCCCaptureStore::saveAutomationCapture(Document document, std::string id,
                                                           std::optional<std::string> surface,
                                                           OfflineAccount account) {
  co_return co_await inTransit(account, std::move(document), [&](Draft& draft) -> Task<SavedResource> {
    co_await onWorker([&] { writeDocument(draft); });
    with_.accounts.ensureCurrent(account);
    const auto& revision = *draft.assets.front().sha256;
    co_return co_await intake_.saveLocalCapture(
        captures::manifestOf(account, {id, draft.title, surface, revision}, draft.assets), draft.files,
        account);
  });
}

Task<SavedResource> SCCCaptureStore::savePDF(std::filesystem::path file, std::string title,
                                             OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  const auto asset = co_await onWorker([&] {
    return captures::assetFor(file, captures::kDocument, captures::kDocument, ShareFilePolicy::kPdf, title);
  });
  co_return co_await intake_.saveLocalCapture(
      captures::manifestOf(account, {newUuid(), title, std::nullopt, *asset.sha256}, {asset}),
      {{asset.id, file}}, account);
}

}  // namespace velmor
