/*
 * Checks that replacing a file copes with a disk that cannot flush folders, and that unknown free
 * space is told apart from none.
 */
#include "platform/files.h"

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// A disk that cannot flush folders.
struct FolderTrouble : Files {
  explicit FolderTrouble(int code) : code_(code) {}
  void sync(const OpenFile& file) override {
    // Regular files pass without being flushed; anything else fails with the chosen code.
    if (!file.isRegular()) throw std::system_error(code_, std::generic_category());
  }

 private:
  int code_;
};

}  // namespace

TEST(ReplacingAFile, WorksWhereFoldersCannotBeFlushed) {
  const TemporaryFolder folder;
  FolderTrouble without(EINVAL), broken(EIO);
  // EINVAL is taken to mean that folders can't be flushed here, and is ignored. EIO is a real disk
  // error and has to reach the caller.
  EXPECT_NO_THROW(replaceFile(folder.path() / "file", viewOf("text"), without));
  EXPECT_THROW(replaceFile(folder.path() / "file", viewOf("text"), broken), ReplacedOnlyForNow);
}

TEST(FreeSpace, IsUnknownWhereTheFileSystemDoesNotTell) {
  EXPECT_GT(Files::system().freeBytes("/").value(), 0U);
  EXPECT_EQ(Files::system().freeBytes("/proc"), std::nullopt);
}
