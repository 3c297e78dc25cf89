#pragma once

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>

#include "core/clock.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "updates/update_archive.h"
#include "updates/update_configuration.h"
#include "updates/update_state.h"

namespace velmor {

/// The folder with the state of updates, the releases that were checked, and the one that is being fetched.
/// What must be believed later is authenticated with the key; see FORMAT.md. Failures are `UpdateFailure`,
/// `std::system_error` and, for records of a wrong form, `Json::exception`. Everything blocks: use it through
/// `Isolated`.
class UpdateStore {
 public:
  /// Creates the folder.
  UpdateStore(std::filesystem::path root, const SymmetricKey& key, Clock& clock = Clock::system(),
              Files& files = Files::system());

  static std::filesystem::path stateIn(const std::filesystem::path& root) { return root / "state.json"; }
  static std::filesystem::path releasesIn(const std::filesystem::path& root) { return root / "releases"; }
  /// An empty state before anything was saved.
  UpdatePersistentState loadState() const;
  /// After a failure the old state is still there.
  void saveState(const UpdatePersistentState& state);

  // Releases: update_store_releases.cpp.

  std::filesystem::path releaseFolder(const std::string& releaseId) const;
  /// The folder of a release whose receipt fits this program, and whose list of files is the signed one. The
  /// files themselves are still to be compared with the list, as `WebBuild::verify` does.
  std::filesystem::path trustedRelease(const std::string& releaseId, std::int64_t nativeBuild,
                                       const UpdateConfiguration& configuration) const;
  /// The folder of a release of which everything was checked again.
  std::filesystem::path verifiedRelease(const std::string& releaseId, std::int64_t nativeBuild,
                                        const UpdateConfiguration& configuration) const;
  /// Makes the extracted folder a release, or drops it for an equal one.
  void commitRelease(const std::filesystem::path& extracted, const UpdateTarget& target,
                     const std::string& keyId);
  void removeRelease(const std::string& releaseId);
  /// Removes all other releases, and what was fetched of others than `staging`.
  void prune(const std::set<std::string>& keeping, const std::string& staging = {});
  /// Throws `capacity` unless so many more bytes fit the store and the volume.
  void ensureCapacity(std::int64_t bytes) const;

  // Fetching a release: update_store_download.cpp.

  /// Makes room for the release, and gives how much of its archive an earlier download has left. Only the
  /// releases in `keeping` stay.
  std::int64_t beginDownload(const UpdateTarget& target, const std::string& keyId,
                             const std::set<std::string>& keeping);
  /// Puts the next bytes of the archive on disk.
  void append(const std::string& releaseId, ByteView bytes);
  /// Checks the archive and extracts it. One that fails is removed, so that the next download begins anew.
  void extract(const UpdateTarget& target, const std::string& publicKeyPEM,
               const UpdateArchive::OnPhase& onPhase, const std::stop_token& stop);
  /// Makes a release of what was extracted.
  void commitDownload(const UpdateTarget& target, const std::string& keyId);

 private:
  template <class Record>
  Record read(const std::filesystem::path& file) const;
  template <class Record>
  void write(const Record& record, const std::filesystem::path& file);

  UpdateReceipt receipt(const std::string& releaseId) const;
  std::int64_t usedBytes() const;
  std::filesystem::path stagingFolder(const std::string& releaseId) const;

  std::filesystem::path root_, releases_, staging_;
  SymmetricKey key_;
  Clock& clock_;
  Files& files_;
};

}  // namespace velmor
