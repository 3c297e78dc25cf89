/*
 * Turns page data, stored content and presigned exports into a `Document` whose file name has
 * passed through `ShareFilePolicy`. `storedOrExported` first tries to recognize an export link and
 * otherwise hands over to `stored`, which runs `fetchStored` under `whileCurrent`. There an
 * `https:` link is first resolved to an address that `with_.urls` can look up, so both kinds of
 * address share one size check and one read.
 */
#include "content/documents.h"

#include <utility>

#include "content/desktop_conversion_export.h"
#include "content/native_artifact_policy.h"
#include "content/share_file_policy.h"
#include "core/desktop_failure.h"
#include "core/worker.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kDefaultName = "Velmor.Law document";

// The file name is worked out before `mimeType` is moved from; the other order would give
// `fileName` an emptied type.
Document named(std::shared_ptr<const Bytes> bytes, std::string mimeType, const std::string& name) {
  auto fileName = ShareFilePolicy::fileName(name, mimeType);
  return {std::move(bytes), std::move(mimeType), std::move(fileName)};
}

}  // namespace

Task<Document> Documents::sent(std::string base64, std::string mimeType, Name name) const {
  co_return co_await onWorker([base64 = std::move(base64), mimeType = std::move(mimeType), name] {
    // Decoding runs on the worker, and the document takes the type that validation returns, not
    // the one the page claimed.
    auto checked = ShareFilePolicy::validate(base64, mimeType);
    return named(std::make_shared<const Bytes>(std::move(checked.data)), std::move(checked.mimeType),
                 name.value_or("Velmor.Law export"));
  });
}

Task<Document> Documents::storedOrExported(std::string url, Name name, OfflineAccount account) const {
  const auto link = DesktopConversionExport::recognize(url, ContentHTTPConfiguration::load());
  if (!link) co_return co_await stored(std::move(url), std::move(name), std::move(account));
  // The only type this transport accepts is the link's own. It lives in the coroutine's frame, so
  // it outlasts the download awaited below.
  BoundedDownloadTransport transport(
      with_.http, with_.transitFolder,
      BoundedDownloadTransport::MimeLimits{{link->mimeType(), DesktopConversionExport::kMaximumBytes}},
      with_.clock);
  auto bytes = co_await whileCurrent(with_.accounts, account, link->download(transport));
  co_return named(std::move(bytes), link->mimeType(), name.value_or(kDefaultName));
}

Task<Document> Documents::stored(std::string url, Name name, OfflineAccount account) const {
  // `account` is copied, not moved, because two arguments use it and their order of evaluation is
  // unspecified.
  co_return co_await whileCurrent(with_.accounts, account,
                                  fetchStored(std::move(url), std::move(name), account));
}

Task<Document> Documents::fetchStored(std::string url, Name name, OfflineAccount account) const {
  if (!Url::parse(url)) throw DesktopFailure::invalidInput();
  if (url.starts_with("https:")) url = co_await with_.artifacts.resolve(url, account);
  const auto readable = with_.urls.asset(url);
  const ContentAsset& asset = readable.asset;
  // Checked on the recorded size before anything is read. Exactly 134,217,728 bytes still pass;
  // one more is refused.
  if (asset.sizeBytes > static_cast<std::int64_t>(NativeArtifactPolicy::kMaximumDocumentBytes)) {
    throw DesktopFailure::manual("This document is too large to open here. At most 128 MB are possible.");
  }
  auto bytes = co_await with_.assets.read(readable);
  co_return named(std::move(bytes), asset.mimeType, name.value_or(asset.filename.value_or(kDefaultName)));
}

}  // namespace velmor
