#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "core/bytes.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "platform/crypto.h"
#include "platform/files.h"

namespace velmor {

/// The sealed formats of the vault; FORMAT.md describes them. The context is authenticated with the content,
/// so nothing opens in the place of something else. Everything blocks on files: call it on a worker.
struct ChunkCipher {
  static constexpr std::size_t kChunkSize = 1'048'576;

  /// Called before every chunk; what it throws ends the operation unchanged.
  using Check = std::function<void()>;
  using Consumer = std::function<void(ByteView chunk)>;

  struct SealedFile {
    std::int64_t bytes;
    std::string sha256;  // of the plaintext, in lower-case hexadecimal digits
  };

  /// The exact size of the sealed file of so many bytes.
  static std::int64_t sealedSize(std::int64_t plainBytes);

  /// Leaves what it has written when it fails: the caller removes it. The file's name is not on disk yet
  /// when this returns; its contents are.
  static SealedFile sealFile(const std::filesystem::path& source, const std::filesystem::path& destination,
                             const SymmetricKey& key, const std::string& context, const Check& check = {},
                             Files& files = Files::system());

  /// Hands over the plaintext in order. Throws `OfflineError::notFound` for a file that was evicted
  /// meanwhile, and `OfflineError::corrupted` for a damaged or incomplete one and for a wrong key or context;
  /// everything handed over is then void. What `onChunk` throws ends the operation unchanged.
  static void openSealedFile(const std::filesystem::path& path, const SymmetricKey& key,
                             const std::string& context, const Check& check, const Consumer& onChunk);

  template <class T>
  static Bytes sealJSON(const T& value, const SymmetricKey& key, const std::string& context) {
    return sealText(jsonText(value, DateForm::seconds), key, context);
  }
  /// Throws `OfflineError::corrupted` for anything but a whole document of this type.
  template <class T>
  static T openJSON(ByteView box, const SymmetricKey& key, const std::string& context) {
    return valueIn<T>(openText(box, key, context));
  }
  /// The two halves of `openJSON`: whether the box is whole, and whether this program understands its text.
  static Bytes openText(ByteView box, const SymmetricKey& key, const std::string& context);
  template <class T>
  static T valueIn(ByteView text) {
    try {
      return fromJson<T>(parseJson(textOf(text)));
    } catch (const Json::exception&) {
      throw OfflineError::corrupted();
    }
  }

 private:
  static Bytes sealText(std::string_view text, const SymmetricKey& key, const std::string& context);
};

/// Opens a sealed file as its caller asks for more. Blocks and fails as `ChunkCipher::openSealedFile`.
class SealedFileReader {
 public:
  SealedFileReader(const std::filesystem::path& path, const SymmetricKey& key, const std::string& context);
  ~SealedFileReader();

  /// The plaintext that comes next, valid until the next call; empty once the file has proved to be whole.
  ByteView next();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace velmor
