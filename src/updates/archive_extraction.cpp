/*
 * Unpacks one archive entry and verifies it along the way. Stored bytes, or those `inflateAll`
 * produces, pass through the same `check`, which enforces the size, feeds both sums and forwards
 * the piece. The sums are compared after the last piece, so a receiver must not rely on what it
 * was given until `unpack` has returned.
 */
#include "updates/archive_extraction.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <memory>

#include "core/update_failure.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

constexpr std::size_t kPiece = 65'536;

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::corruptArchive);
}

/// Inflates the whole of `data`; nothing may follow the compressed stream.
void inflateAll(ByteView data, const std::function<void(ByteView)>& take) {
  z_stream stream{};
  // A negative window size tells zlib to expect bare deflate data, as ZIP stores it, without
  // zlib's own header and trailer.
  constexpr int kWithoutHeader = -MAX_WBITS;
  if (inflateInit2(&stream, kWithoutHeader) != Z_OK) throw std::bad_alloc();
  const std::unique_ptr<z_stream, void (*)(z_stream*)> open(&stream, [](z_stream* s) { inflateEnd(s); });
  stream.next_in = const_cast<Bytef*>(data.data());
  stream.avail_in = static_cast<uInt>(data.size());

  std::array<std::uint8_t, kPiece> piece;
  int result = Z_OK;
  while (result != Z_STREAM_END) {
    stream.next_out = piece.data();
    stream.avail_out = kPiece;
    result = inflate(&stream, Z_NO_FLUSH);
    // Input that stops short ends here too: without progress `inflate` gives `Z_BUF_ERROR`, so the
    // loop cannot spin forever.
    require(result == Z_OK || result == Z_STREAM_END);
    take(ByteView(piece).first(kPiece - stream.avail_out));
  }
  require(stream.avail_in == 0);
}

}  // namespace

void unpack(const ArchiveEntry& entry, const std::function<void(ByteView)>& take) {
  Sha256 digest;
  std::size_t left = static_cast<std::size_t>(entry.file->sizeBytes);
  auto checksum = crc32(0, nullptr, 0);
  const auto check = [&](ByteView piece) {
    // Tested before the piece is passed on, which also keeps the unsigned `left` from wrapping.
    require(piece.size() <= left);
    left -= piece.size();
    digest.add(piece);
    checksum = crc32(checksum, piece.data(), static_cast<uInt>(piece.size()));
    take(piece);
  };
  if (entry.deflated) {
    inflateAll(entry.data, check);
  } else if (!entry.data.empty()) {
    check(entry.data);
  }
  require(left == 0 && checksum == entry.checksum && hex(digest.finish()) == entry.file->sha256);
}

}  // namespace velmor
