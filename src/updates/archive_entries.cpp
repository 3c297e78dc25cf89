/*
 * Checks the structure of a ZIP archive against the file list of a target. `directoryOf` locates
 * the central directory through the record at the very end, and `validateHeaders` walks it,
 * pairing each header with a listed file and with the local header in front of its data. The byte
 * ranges gathered on the way go to `checkOrder` last. File contents are neither unpacked nor
 * compared with their checksums here.
 */
#include "updates/archive_entries.h"

#include <algorithm>
#include <array>
#include <map>
#include <string_view>

#include "core/update_failure.h"
#include "core/update_path.h"
#include "updates/update_limits.h"

namespace velmor {
namespace {

constexpr std::uint64_t kEndSize = 22, kCentralSize = 46, kLocalSize = 30;
constexpr std::uint64_t kLongestName = 1'024;
constexpr std::uint64_t kDeflated = 8;
constexpr std::uint64_t kUtf8Flag = 0x0800;

void require(bool holds, UpdateFailure::Kind otherwise = UpdateFailure::Kind::corruptArchive) {
  if (!holds) throw UpdateFailure(otherwise);
}

/// So many bytes from there, which must all lie within.
ByteView part(ByteView bytes, std::uint64_t offset, std::uint64_t size) {
  // Written without a sum, which could wrap around. The offset is tested first, because the
  // subtraction would wrap if it were larger than the size. Of 100 bytes, offset 90 with size 20
  // fails, since 20 is more than the 10 left.
  require(offset <= bytes.size() && size <= bytes.size() - offset);
  return bytes.subspan(offset, size);
}

/// A number of a header, its lowest byte first.
std::uint64_t number(ByteView header, std::size_t offset, std::size_t size) {
  std::uint64_t value = 0;
  // Goes from the last byte to the first: the bytes 0x34 0x12 give 0x12, then 0x1234.
  for (std::size_t i = size; i > 0; --i) value = value << 8 | header[offset + i - 1];
  return value;
}

struct Directory {
  std::uint64_t entries, offset;
  ByteView headers;
};

Directory directoryOf(ByteView archive) {
  require(archive.size() >= kEndSize);
  const auto end = archive.last(kEndSize);
  const auto entries = number(end, 10, 2), size = number(end, 12, 4), offset = number(end, 16, 4);
  // The archive must be in one part, with equal entry counts for this part and the whole, and
  // without a closing comment. A comment would move the record away from the last 22 bytes, where
  // it is looked for.
  require(number(end, 0, 4) == 0x06054B50 && number(end, 4, 4) == 0 && number(end, 8, 2) == entries &&
          number(end, 20, 2) == 0);
  // The directory must end exactly where the end record begins: 100 bytes at offset 500 need an
  // archive of 622 bytes. The terms have at most 32 bits each, so their 64-bit sum cannot wrap,
  // and the cut below stays in range.
  require(size <= UpdateLimits::kMaximumMetadataBytes && offset + size + kEndSize == archive.size());
  return {.entries = entries, .offset = offset, .headers = archive.subspan(offset, size)};
}

/// The fields in both headers of a file, and their places in the central one.
struct Fields {
  std::uint64_t flags, method, checksum, packedSize, size, nameLength;
  bool operator==(const Fields&) const = default;
};

// Both kinds of header hold this run of fields in the same layout, starting at byte 8 in the
// central one and byte 6 in the local one. The time and date between method and checksum are left
// out, so they may differ.
Fields fieldsAt(ByteView header, std::size_t flags) {
  return {.flags = number(header, flags, 2),
          .method = number(header, flags + 2, 2),
          .checksum = number(header, flags + 8, 4),
          .packedSize = number(header, flags + 12, 4),
          .size = number(header, flags + 16, 4),
          .nameLength = number(header, flags + 20, 2)};
}

/// A plain file: not encrypted, not continued elsewhere, without a comment or extra fields.
Fields centralFields(ByteView header) {
  const auto fields = fieldsAt(header, 8);
  // Refusing the other flags also rules out archives that give checksum and sizes after the data,
  // so the values in the headers are the ones that count.
  require(number(header, 0, 4) == 0x02014B50 && (fields.flags & ~kUtf8Flag) == 0 &&
          (fields.method == 0 || fields.method == kDeflated));
  // The first test covers the lengths of extra field and comment and the number of the part. The
  // second looks at the file type in a Unix mode: a regular file (0x80) or no type (0x00) passes,
  // a directory (0x40) or a symbolic link (0xA0) does not.
  require(number(header, 30, 6) == 0 && (header[41] & 0x70) == 0);
  require(fields.size <= UpdateLimits::kMaximumFileBytes && fields.nameLength >= 1 &&
          fields.nameLength <= kLongestName);
  return fields;
}

// Expects a header cut to 30 bytes plus the name length of the central one, so that all after byte
// 30 is the name. The extra field must be empty, because the data is taken to start right after
// the name.
void checkLocalHeader(ByteView header, const Fields& central, std::string_view name) {
  require(number(header, 0, 4) == 0x04034B50 && fieldsAt(header, 6) == central &&
          number(header, 28, 2) == 0 && textOf(header.subspan(kLocalSize)) == name);
}

/// Every byte before the directory belongs to one file.
void checkOrder(std::vector<std::array<std::uint64_t, 2>> spans, std::uint64_t end) {
  // The directory may list files in another order than they lie in. With the directory at 90, the
  // spans 0 to 50 and 50 to 90 pass; a gap or an overlap makes a start differ from the end before
  // it.
  std::ranges::sort(spans);
  std::uint64_t next = 0;
  for (const auto [from, to] : spans) {
    require(from == next);
    next = to;
  }
  require(next == end);
}

}  // namespace

std::vector<ArchiveEntry> UpdateArchive::validateHeaders(ByteView archive, const UpdateTarget& target) {
  const auto directory = directoryOf(archive);
  const auto files = archive.first(directory.offset);
  std::map<std::string_view, const UpdateFile*> missing;
  for (const UpdateFile& file : target.files) missing.emplace(file.path, &file);
  require(directory.entries == missing.size());

  std::vector<ArchiveEntry> entries;
  std::vector<std::array<std::uint64_t, 2>> spans;
  std::uint64_t position = 0;
  while (entries.size() < directory.entries) {
    const auto header = part(directory.headers, position, kCentralSize);
    const auto fields = centralFields(header);
    const auto name = textOf(part(directory.headers, position + kCentralSize, fields.nameLength));
    // Taking the file out of the map makes a second header with the same name fail. Together with
    // the equal counts above, this means that no listed file is left over when the loop ends.
    const auto file = missing.extract(name);
    require(!file.empty() && static_cast<std::uint64_t>(file.mapped()->sizeBytes) == fields.size);
    UpdatePath::validate(name);

    const auto from = number(header, 42, 4), headerSize = kLocalSize + fields.nameLength;
    // Cut from the bytes before the directory, so neither a local header nor its data can reach
    // into it.
    checkLocalHeader(part(files, from, headerSize), fields, name);
    entries.push_back({.file = file.mapped(),
                       .data = part(files, from + headerSize, fields.packedSize),
                       .deflated = fields.method == kDeflated,
                       .checksum = static_cast<std::uint32_t>(fields.checksum)});
    spans.push_back({from, from + headerSize + fields.packedSize});
    position += kCentralSize + fields.nameLength;
  }
  // Bytes left over after the last expected header are refused as well.
  require(position == directory.headers.size(), UpdateFailure::Kind::incomplete);
  checkOrder(std::move(spans), directory.offset);
  return entries;
}

}  // namespace velmor
