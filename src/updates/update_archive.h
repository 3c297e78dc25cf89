#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>
#include <string_view>

#include "platform/files.h"
#include "updates/update_records.h"

namespace velmor {

/// The steps of an archive's verification; the last one told before a failure is the one that failed.
enum class UpdateArchivePhase { size, digest, signature, headers, extraction, files, complete };
std::string_view nameOf(UpdateArchivePhase phase);

/// Archives of web builds, and the folders made from them. Everything here blocks: call it on a worker or
/// an isolated store. Failures are `UpdateFailure`, those of the disk `std::system_error`; a build record
/// that is no JSON gives `Json::exception`.
namespace UpdateArchive {

using OnPhase = std::function<void(UpdateArchivePhase)>;

/// Makes `folder`, whose parent must exist and which must not, and puts the files of the archive into it and
/// on disk: exactly those of the target, with the signed contents. After any failure, and after `Cancelled`,
/// which `stop` brings about, the folder is gone again. `onPhase` is called on this thread.
void verifyAndExtract(const std::filesystem::path& archive, const std::filesystem::path& folder,
                      const UpdateTarget& target, std::string_view publicKeyPEM, const OnPhase& onPhase = {},
                      const std::stop_token& stop = {}, Files& files = Files::system());

/// Throws unless the folder holds exactly the files of the target, which must be valid, and a build that
/// fits this program. `allowingReceipt` lets the store's own "velmor-native-receipt.json" lie among them.
void verifyTree(const std::filesystem::path& folder, const UpdateTarget& target, bool allowingReceipt);

}  // namespace UpdateArchive
}  // namespace velmor
