// Builds sealed files that are right or wrong in ways the input chooses; the reader must tell which.

#include <fuzzer/FuzzedDataProvider.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/aes_gcm.h"
#include "vault/chunk_cipher.h"

using namespace velmor;

namespace {

// The expected verdict is worked out while the file is built: right says whether it should open,
// plain what it should then give, and complete whether the last record was an empty one.
struct File {
  std::string bytes = "VLENC001";
  std::string plain;
  bool complete = false;
  bool right = true;
};

// Appends a four-byte length, highest byte first, and the sealed box. The record's position is
// part of the sealed context, so one sealed for another place must not open.
void addRecord(File& file, int index, AesGcm& cipher, FuzzedDataProvider& input) {
  const auto plain = input.ConsumeRandomLengthString(64);
  const int position = input.ConsumeBool() ? index : input.ConsumeIntegralInRange(0, 12);
  const auto longer = input.ConsumeBool() ? 0 : input.ConsumeIntegral<std::int32_t>();
  const auto flipped = input.ConsumeBool() ? 0 : input.ConsumeIntegral<std::uint8_t>();

  Bytes box(plain.size() + AesGcm::kOverhead);
  cipher.seal(viewOf(plain), viewOf(std::string("context") + '\0' + std::to_string(position)), box);
  // Zero changes nothing; any other value picks both the byte and its bits. In a box of 40 bytes,
  // 45 changes byte 5.
  box[flipped % box.size()] ^= flipped;
  // Unsigned, so that a negative difference wraps as wanted: 40 and -1 give 39.
  const auto length = static_cast<std::uint32_t>(box.size()) + static_cast<std::uint32_t>(longer);
  for (int shift = 24; shift >= 0; shift -= 8) file.bytes += static_cast<char>(length >> shift);
  file.bytes += textOf(box);

  // Comes before complete is updated, so that an empty record is itself right while whatever
  // follows it makes the file wrong.
  file.right = file.right && !file.complete && position == index && longer == 0 && flipped == 0;
  file.complete = plain.empty();
  file.plain += plain;
}

File build(const SymmetricKey& key, FuzzedDataProvider& input) {
  File file;
  AesGcm cipher(key);
  const int records = input.ConsumeIntegralInRange(0, 12);
  for (int i = 0; i < records; ++i) addRecord(file, i, cipher, input);
  const auto rest = input.ConsumeRemainingBytesAsString();
  file.bytes += rest;
  // A file must end with its empty record, so one without records is wrong too.
  file.right = file.right && file.complete && rest.empty();
  return file;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const SymmetricKey key = SymmetricKey::random();
  static const int memory = memfd_create("sealed", 0);
  FuzzedDataProvider input(data, size);
  const File file = build(key, input);
  // The same memory serves every run. Without the cut to zero, the end of a longer earlier file
  // would remain behind a shorter one.
  if (ftruncate(memory, 0) != 0 || pwrite(memory, file.bytes.data(), file.bytes.size(), 0) < 0) std::abort();

  bool opened = true;
  std::string plain;
  try {
    ChunkCipher::openSealedFile("/proc/self/fd/" + std::to_string(memory), key, "context", {},
                                [&](ByteView chunk) { plain += textOf(chunk); });
  } catch (const OfflineError& failure) {
    if (failure.kind() != OfflineError::Kind::corrupted) std::abort();
    opened = false;
  }
  // A refused file may have given some chunks before the damage was met, so the text is compared
  // only if the file opened.
  if (opened != file.right || (opened && plain != file.plain)) std::abort();
  return 0;
}
