#include "updates/update_crypto.h"

#include <fcntl.h>

#include "core/update_failure.h"
#include "platform/open_file.h"

namespace velmor {

Digest UpdateCrypto::sha256(const std::filesystem::path& file, std::uint64_t maximumBytes) {
  const auto require = [](bool holds) {
    if (!holds) throw UpdateFailure(UpdateFailure::Kind::corruptArchive);
  };
  require(!is_symlink(symlink_status(file)));
  // Opening must not wait for the writer of a pipe.
  const OpenFile opened(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  require(opened.isRegular() && opened.size() <= maximumBytes);

  Sha256 digest;
  std::array<std::uint8_t, 65'536> chunk;
  std::uint64_t total = 0;
  while (const auto count = opened.read(chunk)) {
    total += count;
    require(total <= maximumBytes);  // The file may be growing.
    digest.add(std::span(chunk).first(count));
  }
  return digest.finish();
}

}  // namespace velmor
