/*
 * Keeps the update state in one file authenticated with the store's key, and prepares the folders
 * for releases and downloads. Loading authenticates the file before it is parsed, and saving
 * checks the state before anything is written.
 */
#include "updates/update_store.h"

#include <algorithm>
#include <utility>

#include "core/identifiers.h"
#include "core/update_failure.h"
#include "updates/authenticated_file.h"

namespace velmor {
namespace {

bool isReleaseOrNone(const std::optional<std::string>& id) { return !id || isSha256Hex(*id); }

}  // namespace

// `releases_` and `staging_` are derived from `root_`, which must therefore stay declared before
// them.
UpdateStore::UpdateStore(std::filesystem::path root, const SymmetricKey& key, Clock& clock, Files& files)
    : root_(std::move(root)),
      releases_(releasesIn(root_)),
      staging_(root_ / "staging"),
      key_(key),
      clock_(clock),
      files_(files) {
  createPrivateFolder(releases_, files_);
  createPrivateFolder(staging_, files_);
  leaveOutOfBackups(root_);
}

UpdatePersistentState UpdateStore::loadState() const {
  const auto file = stateIn(root_);
  // `symlink_status` does not follow links, so a dangling link is not taken for a first start with
  // an empty state.
  if (!exists(symlink_status(file))) return {};
  return fromJson<UpdatePersistentState>(parseJson(textOf(AuthenticatedFile::read(file, key_))));
}

void UpdateStore::saveState(const UpdatePersistentState& state) {
  // A state with 129 blocked releases, or an id that is no SHA-256, throws and leaves the old file
  // as it was.
  const bool isSound = state.blocked.size() <= state.kMostBlocked &&
                       state.events.size() <= state.kMostEvents && isReleaseOrNone(state.active) &&
                       isReleaseOrNone(state.lastGood) && isReleaseOrNone(state.previousGood) &&
                       isReleaseOrNone(state.staged);
  if (!isSound) throw UpdateFailure(UpdateFailure::Kind::configuration);
  const auto contents = AuthenticatedFile::contentsFor(AuthenticatedFile::payloadOf(state), key_);
  try {
    replaceFile(stateIn(root_), viewOf(contents), files_);
  } catch (const ReplacedOnlyForNow&) {
    return;  // Should the old state come back after a loss of power, the steps since are taken again.
  }
}

}  // namespace velmor
