#include "content/asset_opener.h"

#include <algorithm>
#include <optional>
#include <system_error>
#include <utility>

#include "core/spawn.h"
#include "core/text.h"
#include "platform/plain_stream.h"

namespace velmor {

/// One asset while it is read, for one thread at a time and never the main loop's: it waits for the disk.
class AssetOpener::Reader {
 public:
  Reader(const AssetOpener& opener, OfflineReadableAsset asset) : opener_(opener), asset_(std::move(asset)) {}

  /// The piece that comes next, valid until the next call; empty at the end.
  ByteView next() {
    requireCurrent();
    try {
      return checkedNext();
    } catch (const OfflineError& failure) {
      if (failure.kind() == OfflineError::Kind::corrupted) {
        opener_.report(asset_, &OfflineVault::markDamaged);
      }
      throw;
    } catch (const std::system_error& failure) {
      if (failure.code() == std::errc::io_error) opener_.report(asset_, &OfflineVault::markUnreadable);
      throw;
    }
  }
  void requireCurrent() const { opener_.accounts_.ensureCurrent(asset_.account); }

 private:
  ByteView checkedNext() {
    if (!file_) file_.emplace(asset_.file, asset_.account.key, asset_.context);
    const auto piece = file_->next();
    length_ += static_cast<std::int64_t>(piece.size());
    if (length_ > asset_.asset.sizeBytes) throw OfflineError::corrupted();
    if (!piece.empty()) {
      if (asset_.asset.sha256) digest_.add(piece);
    } else if (!std::exchange(ended_, true) && !isRight()) {
      throw OfflineError::corrupted();
    }
    return piece;
  }
  bool isRight() {
    const auto& expected = asset_.asset;
    return length_ == expected.sizeBytes &&
           (!expected.sha256 || asciiLowerCased(*expected.sha256) == hex(digest_.finish()));
  }

  const AssetOpener& opener_;
  const OfflineReadableAsset asset_;
  const std::shared_ptr<const TransitFile> held_ = asset_.passing.lock();
  std::optional<SealedFileReader> file_;
  Sha256 digest_;
  std::int64_t length_ = 0;
  bool ended_ = false;
};

void AssetOpener::report(const OfflineReadableAsset& asset, Mark mark) const {
  post([this, asset, mark] {
    spawn([this, asset, mark]() -> Task<> {
      co_await vault_.run([asset, mark](OfflineVault& vault) { (vault.*mark)(asset); });
    });
  });
}

Ref<GInputStream> AssetOpener::stream(const OfflineReadableAsset& asset) const {
  const auto reader = std::make_shared<Reader>(*this, asset);
  return plainStream([reader, rest = ByteView()](std::span<std::uint8_t> into) mutable {
    // Also between two pieces: nothing more goes out once the account has ended.
    reader->requireCurrent();
    if (rest.empty()) rest = reader->next();
    const auto size = std::min(into.size(), rest.size());
    std::copy_n(rest.data(), size, into.data());
    rest = rest.subspan(size);
    return size;
  });
}

Task<std::shared_ptr<const Bytes>> AssetOpener::read(OfflineReadableAsset asset) const {
  Reader reader(*this, asset);
  co_return co_await onWorker([&](const std::stop_token& stop) {
    const auto bytes = std::make_shared<Bytes>();
    bytes->reserve(static_cast<std::size_t>(asset.asset.sizeBytes));
    for (auto piece = reader.next(); !piece.empty(); piece = reader.next()) {
      if (stop.stop_requested()) throw Cancelled();
      bytes->insert(bytes->end(), piece.begin(), piece.end());
    }
    return std::shared_ptr<const Bytes>(bytes);
  });
}

}  // namespace velmor
