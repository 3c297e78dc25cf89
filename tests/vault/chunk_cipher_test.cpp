/*
 * Seals small files, changes their bytes or the order of their records, and checks that they open
 * only when whole and with the right key and context. A sealed file is an 8-byte mark followed by
 * records, each a 4-byte length and a box, and ends with a record for an empty chunk. Whole JSON
 * values are sealed as a single box without that framing.
 */
#include "vault/chunk_cipher.h"

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr std::uint64_t kAny = 1ULL << 32;
constexpr std::size_t kMiB = 1'048'576;

class SealedFiles : public testing::Test {
 protected:
  ChunkCipher::SealedFile seal(const std::string& plain) {
    return ChunkCipher::sealFile(folder.write("plain", plain), sealed, key, "abc");
  }
  std::string open(const SymmetricKey& with, const std::string& context = "abc") {
    std::string plain;
    // Chunks reach the callback one by one, so plain may already hold the first ones when a later
    // one is refused.
    ChunkCipher::openSealedFile(sealed, with, context, {}, [&](ByteView chunk) { plain += textOf(chunk); });
    return plain;
  }
  /// Whether the file opens after its bytes were changed.
  bool opens(const std::string& changed) {
    folder.write("sealed", changed);
    try {
      open(key);
      return true;
    } catch (const OfflineError& failure) {
      // Damage has to show as this one code. An exception of another type is not caught here and
      // fails the test.
      EXPECT_STREQ(failure.code(), "CONTENT_CORRUPTED");
      return false;
    }
  }
  std::string bytes() { return std::string(textOf(readFile(sealed, kAny))); }

  TemporaryFolder folder;
  // Declared after folder, because members are initialised in this order and the path is taken
  // from it.
  const std::filesystem::path sealed = folder.path() / "sealed";
  const SymmetricKey key = SymmetricKey::random();
};

}  // namespace

TEST_F(SealedFiles, HaveAnExactSizeAndReadBack) {
  const struct {
    std::size_t plain;
    // Each record adds 32 bytes: 4 for its length and 28 for the box. One byte gives 8 + 33 + 32 =
    // 73, and one byte over a mebibyte starts another record.
    std::int64_t sealed;
  } rows[] = {{0, 40}, {1, 73}, {1'048'576, 1'048'648}, {1'048'577, 1'048'681}};
  for (const auto& row : rows) {
    const std::string plain(row.plain, 'x');
    const auto result = seal(plain);
    EXPECT_EQ(result.bytes, row.sealed);
    EXPECT_EQ(result.sha256, sha256Hex(plain));
    EXPECT_EQ(std::filesystem::file_size(sealed), row.sealed);
    EXPECT_EQ(ChunkCipher::sealedSize(static_cast<std::int64_t>(row.plain)), row.sealed);
    EXPECT_TRUE(open(key) == plain);
  }
}

TEST_F(SealedFiles, FollowTheDescribedFormat) {
  seal("hi");
  const std::string file = bytes();
  // The length is 0x1E = 30, the 28 bytes of a box and the 2 of "hi". The strings are given their
  // size because they contain NULs.
  EXPECT_EQ(file.substr(0, 12), std::string("VLENC001\0\0\0\x1E", 12));
  // The first record ends at 8 + 4 + 30 = 42, where the end record follows with an empty box of 28
  // bytes.
  EXPECT_EQ(file.substr(42, 4), std::string("\0\0\0\x1C", 4));
  seal("hi");
  // Sealing the same text again gives other bytes, so sealed files cannot be compared to see
  // whether their contents are equal.
  EXPECT_NE(bytes(), file);
}

TEST_F(SealedFiles, OpenOnlyWithTheirKeyAndContext) {
  seal("secret");
  EXPECT_THROW(open(SymmetricKey::random()), OfflineError);
  EXPECT_THROW(open(key, "abd"), OfflineError);
}

TEST_F(SealedFiles, AreRefusedAfterAnyChange) {
  seal("secret");
  const std::string whole = bytes();
  for (std::size_t bit = 0; bit < whole.size() * 8; ++bit) {
    std::string changed = whole;
    changed[bit / 8] = static_cast<char>(changed[bit / 8] ^ (1 << bit % 8));
    EXPECT_FALSE(opens(changed)) << "bit " << bit;
  }
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(opens(whole.substr(0, size))) << size;
  EXPECT_FALSE(opens(whole + '\0'));
  // Records that follow the end record are refused, even though each is a valid one.
  EXPECT_FALSE(opens(whole + whole.substr(8)));
  EXPECT_TRUE(opens(whole));
}

TEST_F(SealedFiles, AreRefusedWhenRecordsAreSwappedOrMissing) {
  seal(std::string(kMiB, 'a') + std::string(kMiB, 'b'));
  const std::string whole = bytes();
  const std::size_t record = kMiB + 32;
  const auto first = whole.substr(8, record), second = whole.substr(8 + record, record);
  const auto magic = whole.substr(0, 8), end = whole.substr(8 + 2 * record);
  EXPECT_TRUE(opens(magic + first + second + end));
  EXPECT_FALSE(opens(magic + second + first + end));
  // Without its second record the file still has a proper end, so the loss shows only if a
  // record's place or the total is sealed too.
  EXPECT_FALSE(opens(magic + first + end));
  EXPECT_FALSE(opens(magic + first + second));
}

TEST_F(SealedFiles, StopWithinOneChunkWhenTold) {
  const auto source = folder.write("plain", std::string(3 * kMiB, 'x'));
  int checks = 0;
  const auto check = [&] {
    if (++checks == 3) throw OfflineError::accountChanged();
  };
  EXPECT_THROW(ChunkCipher::sealFile(source, sealed, key, "abc", check), OfflineError);
  // The check comes before each chunk, so the third call stops after two records. The partial file
  // stays behind, and removing it is left to the caller.
  EXPECT_EQ(std::filesystem::file_size(sealed), 8 + 2 * (kMiB + 32));

  ChunkCipher::sealFile(source, sealed, key, "abc");
  const auto full = [](ByteView) { throw std::system_error(ENOSPC, std::generic_category()); };
  // An error of the receiver passes through as it is and is not reported as corrupted content.
  EXPECT_THROW(ChunkCipher::openSealedFile(sealed, key, "abc", {}, full), std::system_error);
  EXPECT_THROW(ChunkCipher::sealFile(folder.path() / "none", sealed, key, "abc"), std::system_error);
}

TEST_F(SealedFiles, SealAWholeDocumentAsOneBox) {
  const std::map<std::string, std::int64_t> value{{"a", 1}};
  const Bytes box = ChunkCipher::sealJSON(value, key, "index");
  EXPECT_EQ(box.size(), 28 + std::string(R"({"a":1})").size());
  EXPECT_EQ((ChunkCipher::openJSON<std::map<std::string, std::int64_t>>(box, key, "index")), value);

  const auto refuses = [&](ByteView bytes, const std::string& context) {
    EXPECT_THROW((ChunkCipher::openJSON<std::map<std::string, std::string>>(bytes, key, context)),
                 OfflineError);
  };
  refuses(box, "index");  // numbers are no texts
  refuses(box, "other");
  // 27 bytes are one fewer than an empty box has.
  refuses(ByteView(box).first(27), "index");
}
