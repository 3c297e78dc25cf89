/*
 * Saves files in a temporary folder and checks their content, their permissions and what is left
 * after a failure. The fixture sends saves through hooked file operations, so that a test can make
 * a chosen step throw. A save replaces the content as a whole or leaves the old one alone.
 */
#include "platform/saved_file.h"

#include <gtest/gtest.h>

#include "support/hooked_files.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;
using std::filesystem::perms;

namespace {

class SavedFile : public testing::Test {
 protected:
  void save(const std::string& name, const std::string& text) {
    saveFile(folder.path() / name, viewOf(text), files);
  }
  std::string text(const std::string& name) const {
    return std::string(textOf(readFile(folder.path() / name, 1 << 25)));
  }
  auto permissions(const std::string& name) const {
    return std::filesystem::status(folder.path() / name).permissions();
  }
  std::size_t count() const {
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(folder.path()),
                                                  std::filesystem::directory_iterator()));
  }

  TemporaryFolder folder;
  HookedFiles files;
};

}  // namespace

TEST_F(SavedFile, HasThePermissionsThatPeopleExpect) {
  const std::string large(3 << 20, 'x');
  save("new", large);
  EXPECT_EQ(text("new"), large);
  // A file written the ordinary way shows which permissions a new one gets here.
  EXPECT_EQ(permissions("new"), permissions(folder.write("any", "").filename()));

  for (const perms given : {perms{0600}, perms{0664}}) {
    std::filesystem::permissions(folder.write("draft", "old"), given);
    std::filesystem::remove(folder.path() / "link");
    // The link is relative and leads to "draft". Saving through it must change that file and keep
    // its permissions.
    std::filesystem::create_symlink("draft", folder.path() / "link");
    save("link", "new");
    EXPECT_EQ(text("draft"), "new");
    EXPECT_EQ(permissions("draft"), given);
  }
}

TEST_F(SavedFile, LeavesTheEarlierOneWholeWhenItFails) {
  folder.write("draft", "old");
  int steps = 0;
  const auto failAt = [&](int last) {
    steps = 0;
    // Counts the steps and throws at the one numbered `last`, as a full disk would: with 2 the
    // first step passes and the second fails.
    return [&steps, last](const auto&...) {
      if (++steps == last) throw std::system_error(ENOSPC, std::generic_category());
    };
  };
  const auto fails = [&] {
    EXPECT_THROW(save("draft", "new"), std::system_error);
    EXPECT_EQ(text("draft"), "old");
    // A single entry means that no half-written file stays beside the draft.
    EXPECT_EQ(count(), 1U);
  };
  for (const int step : {1, 2, 3}) {  // Writing, syncing, renaming.
    files.beforeStep = failAt(step);
    fails();
  }
}
