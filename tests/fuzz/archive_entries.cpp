// Whatever is changed in an archive, either it is refused or it still gives exactly the listed files. The
// input names places in an honest archive and the bytes to put there.

#include <cstdlib>

#include "core/update_failure.h"
#include "updates/archive_extraction.h"
#include "updates/signed_release.h"

using namespace velmor;
using namespace velmor::test;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const std::vector<Member> members = {{.name = "index.html", .contents = std::string(300, 'a')},
                                              {.name = "b/c", .contents = "stored", .deflated = false}};
  static const UpdateTarget target = targetFor(members);
  static const std::string honest = zip(members);

  auto archive = honest;
  for (std::size_t i = 0; i + 1 < size; i += 2)
    archive[data[i] % archive.size()] = static_cast<char>(data[i + 1]);
  try {
    std::size_t files = 0;
    for (const ArchiveEntry& entry : UpdateArchive::validateHeaders(viewOf(archive), target)) {
      std::string contents;
      unpack(entry, [&](ByteView piece) { contents += textOf(piece); });
      if (sha256Hex(contents) != entry.file->sha256) std::abort();
      ++files;
    }
    if (files != target.files.size()) std::abort();
  } catch (const UpdateFailure&) {
  }
  return 0;
}
