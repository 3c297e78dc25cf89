/*
 * Seals files as a row of authenticated records and opens them again. A sealed file is kMagic, one
 * record for each chunk of up to 1 MiB, and a closing record whose plaintext is empty; a record is
 * a four-byte length and then a box. Writer and reader each count records from zero in a
 * RecordContext, so both must take them in the same order. Short texts are a single box with
 * neither magic nor length.
 */
#include "vault/chunk_cipher.h"

#include <fcntl.h>

#include <memory>

#include "platform/aes_gcm.h"

namespace velmor {
namespace {

constexpr std::string_view kMagic = "VLENC001";
constexpr std::size_t kLength = 4;
constexpr std::size_t kLargestBox = ChunkCipher::kChunkSize + AesGcm::kOverhead;

void run(const ChunkCipher::Check& check) {
  if (check) check();
}

void require(bool holds) {
  if (!holds) throw OfflineError::corrupted();
}

/// Binds each record to its position in the file.
class RecordContext {
 public:
  // The zero byte keeps context and number apart: without it, "a1" with record 2 and "a" with
  // record 12 would authenticate the same text.
  explicit RecordContext(const std::string& context) : prefix_(context + '\0') {}
  std::string next() { return prefix_ + std::to_string(index_++); }

 private:
  std::string prefix_;
  std::uint64_t index_ = 0;
};

/// Memory for whole chunks, untouched until it is used, so that small files stay cheap.
class Buffer {
 public:
  explicit Buffer(std::size_t size)
      : memory_(std::make_unique_for_overwrite<std::uint8_t[]>(size)), size_(size) {}
  std::span<std::uint8_t> first(std::size_t size) const {
    return std::span(memory_.get(), size_).first(size);
  }

 private:
  std::unique_ptr<std::uint8_t[]> memory_;
  std::size_t size_;
};

// The highest byte comes first: 300 is written as 0, 0, 1, 44, and lengthIn gets it back as 1 << 8
// | 44.
void putLength(std::span<std::uint8_t> into, std::size_t length) {
  for (std::size_t i = 0; i < kLength; ++i) into[i] = static_cast<std::uint8_t>(length >> (24 - 8 * i));
}
std::size_t lengthIn(ByteView bytes) {
  std::size_t length = 0;
  for (const auto byte : bytes) length = length << 8 | byte;
  return length;
}

// Only a missing file becomes notFound; other failures, such as a refused permission, stay system
// errors.
OpenFile openSaved(const std::filesystem::path& path) {
  try {
    return {path, O_RDONLY};
  } catch (const std::system_error& failure) {
    if (failure.code() == std::errc::no_such_file_or_directory) throw OfflineError::notFound();
    throw;
  }
}

}  // namespace

std::int64_t ChunkCipher::sealedSize(std::int64_t plainBytes) {
  constexpr std::int64_t kChunk = kChunkSize;
  constexpr std::int64_t kFrame = kLength + AesGcm::kOverhead;
  // Rounds up: 2,500,000 bytes are two full chunks and a rest, so 3 chunks and 4 frames with the
  // closing one. Zero bytes need just that closing frame.
  const std::int64_t chunks = plainBytes / kChunk + (plainBytes % kChunk != 0);
  return static_cast<std::int64_t>(kMagic.size()) + plainBytes + kFrame * (chunks + 1);
}

ChunkCipher::SealedFile ChunkCipher::sealFile(const std::filesystem::path& source,
                                              const std::filesystem::path& destination,
                                              const SymmetricKey& key, const std::string& context,
                                              const Check& check, Files& files) {
  const OpenFile from(source, O_RDONLY);
  const OpenFile to = files.create(destination);
  files.write(to, viewOf(kMagic));

  AesGcm cipher(key);
  RecordContext position(context);
  Sha256 hash;
  const Buffer chunk(kChunkSize);
  const Buffer record(kLength + kLargestBox);
  auto written = static_cast<std::int64_t>(kMagic.size());
  std::size_t size = 0;
  // The read that finds the end still goes through the body and so writes the closing record; an
  // empty source gets that record alone. The result agrees with sealedSize as long as reads fall
  // short only at the end of the file.
  do {
    run(check);
    size = from.read(chunk.first(kChunkSize));
    const ByteView plain = chunk.first(size);
    hash.add(plain);
    const auto sealed = record.first(kLength + size + AesGcm::kOverhead);
    putLength(sealed, size + AesGcm::kOverhead);
    cipher.seal(plain, viewOf(position.next()), sealed.subspan(kLength));
    files.write(to, sealed);
    written += static_cast<std::int64_t>(sealed.size());
  } while (size > 0);
  files.sync(to);
  return {written, hex(hash.finish())};
}

void ChunkCipher::openSealedFile(const std::filesystem::path& path, const SymmetricKey& key,
                                 const std::string& context, const Check& check, const Consumer& onChunk) {
  SealedFileReader file(path, key, context);
  ByteView plain;
  do {
    run(check);
    plain = file.next();
    // The consumer also gets the closing empty chunk, which tells it that the file was whole.
    onChunk(plain);
  } while (!plain.empty());
}

struct SealedFileReader::State {
  OpenFile file;
  AesGcm cipher;
  RecordContext position;
  Buffer box{kLargestBox};
  Buffer chunk{ChunkCipher::kChunkSize};
  bool ended = false;

  bool filled(std::size_t size) const { return file.read(box.first(size)) == size; }
};

SealedFileReader::SealedFileReader(const std::filesystem::path& path, const SymmetricKey& key,
                                   const std::string& context)
    : state_(new State{openSaved(path), AesGcm(key), RecordContext(context)}) {
  require(state_->filled(kMagic.size()) && textOf(state_->box.first(kMagic.size())) == kMagic);
}

SealedFileReader::~SealedFileReader() = default;

ByteView SealedFileReader::next() {
  if (state_->ended) return {};
  require(state_->filled(kLength));
  const auto length = lengthIn(state_->box.first(kLength));
  // The bounds come before the length is used: below the overhead the subtraction in the next step
  // would wrap around, and above kLargestBox the read would not fit the buffer.
  require(length >= AesGcm::kOverhead && length <= kLargestBox && state_->filled(length));
  const auto plain = state_->chunk.first(length - AesGcm::kOverhead);
  require(state_->cipher.open(state_->box.first(length), viewOf(state_->position.next()), plain));
  state_->ended = plain.empty();
  // Nothing may follow the closing record. A file cut off before it fails earlier, when the next
  // length cannot be read.
  require(!state_->ended || state_->file.read(state_->box.first(1)) == 0);
  return plain;
}

Bytes ChunkCipher::sealText(std::string_view text, const SymmetricKey& key, const std::string& context) {
  Bytes box(text.size() + AesGcm::kOverhead);
  AesGcm(key).seal(viewOf(text), viewOf(context), box);
  return box;
}

Bytes ChunkCipher::openText(ByteView box, const SymmetricKey& key, const std::string& context) {
  // Without this a short box would make the size below wrap around. A box of exactly the overhead
  // holds an empty text.
  require(box.size() >= AesGcm::kOverhead);
  Bytes text(box.size() - AesGcm::kOverhead);
  require(AesGcm(key).open(box, viewOf(context), text));
  return text;
}

}  // namespace velmor
