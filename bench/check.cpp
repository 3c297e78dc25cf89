/*
 * Times the program's check of a packed web build against hashing the same files one after
 * another. The floor's bytes are in memory before the clock starts, so it counts hashing alone,
 * while the check begins at the folder.
 */
#include "bench/large_web_build.h"
#include "bench/measure.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "support/loop.h"
#include "updates/web_build.h"

using namespace velmor;
using namespace velmor::test;

namespace {

std::vector<Bytes> contentsOf(const std::filesystem::path& root) {
  std::vector<Bytes> contents;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
    if (entry.is_regular_file()) contents.push_back(readFile(entry.path(), entry.file_size()));
  }
  return contents;
}

void compareCheck(std::size_t files) {
  const TemporaryFolder folder;
  const auto root = folder.path() / "Web";
  // The unpacked build is a temporary that is gone after this statement. With 7 files each
  // addition has 104,857,600 / 7 = 14,979,657 bytes.
  bench::LargeWebBuild(files).pack(root);
  const auto contents = contentsOf(root);
  const auto ours = [&] { await(WebBuild::verify(root)); };
  const auto floor = [&] {
    for (const Bytes& file : contents) (void)sha256(file);
  };
  bench::compare(
      "Check of a web build of 100 MiB in " + std::to_string(files) + " files, against SHA-256 on one core",
      15, ours, floor, 1);
}

}  // namespace

int main() {
  for (const std::size_t files : {7, 400, 4000}) compareCheck(files);
}
