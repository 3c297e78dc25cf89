// Any text under a valid seal either is refused as damaged, or is an index that reads back as it was written.

#include <cstdlib>

#include "platform/aes_gcm.h"
#include "vault/chunk_cipher.h"
#include "vault/offline_index.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const SymmetricKey key = SymmetricKey::random();
  Bytes box(size + AesGcm::kOverhead);
  AesGcm(key).seal({data, size}, viewOf("context"), box);
  try {
    const auto index = ChunkCipher::openJSON<OfflineIndex>(box, key, "context");
    const Bytes written = ChunkCipher::sealJSON(index, key, "context");
    const auto again = ChunkCipher::openJSON<OfflineIndex>(written, key, "context");
    if (jsonText(again, DateForm::seconds) != jsonText(index, DateForm::seconds)) std::abort();
  } catch (const OfflineError& failure) {
    if (failure.kind() != OfflineError::Kind::corrupted) std::abort();
  }
  return 0;
}
