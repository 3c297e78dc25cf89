/*
 * Writes preferences to a JSON file in a temporary folder and reads them back, through the same
 * object or through a fresh one. The file counts for more than what an object remembers: changes
 * made by others show up, and a write builds on them. When the file cannot be read or written, the
 * values known before stay.
 */
#include "platform/preferences.h"

#include <gtest/gtest.h>

#include <system_error>

#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Texts = std::vector<std::string>;

}  // namespace

TEST(Preferences, LastAndTreatOtherTypesAsAbsent) {
  const TemporaryFolder folder;
  const auto file = folder.path() / "preferences.json";
  {
    Preferences preferences(file);
    preferences.set("name", "Zoë");
    preferences.set("list", Texts{"a", "b"});
    preferences.set("mixed", {"a", 1});
    preferences.set("gone", "x");
    preferences.remove("gone");
  }
  Preferences preferences(file);
  EXPECT_EQ(preferences.text("name"), "Zoë");
  EXPECT_EQ(preferences.texts("list"), (Texts{"a", "b"}));
  // "mixed" is absent both as a text and as a list, because one of its entries is a number.
  for (const auto* key : {"list", "mixed", "gone"}) EXPECT_EQ(preferences.text(key), std::nullopt) << key;
  for (const auto* key : {"name", "mixed", "gone"}) EXPECT_EQ(preferences.texts(key), std::nullopt) << key;
}

TEST(Preferences, KeepADamagedFileAside) {
  // Nothing at all, JSON cut short, and whole JSON that is an array instead of an object.
  for (const std::string damaged : {"", "{\"a\": ", "[1]"}) {
    const TemporaryFolder folder;
    const auto file = folder.write("preferences.json", damaged);
    Preferences preferences(file);
    preferences.set("a", "new");
    EXPECT_EQ(Preferences(file).text("a"), "new");
    EXPECT_EQ(std::filesystem::file_size(file.string() + ".damaged"), damaged.size());
  }
}

TEST(Preferences, StayAsTheyWereWhenTheyCannotBeWritten) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.path() / "data");
  Preferences preferences(folder.path() / "data" / "preferences.json");
  preferences.set("a", "old");
  // Without its folder the file cannot be written, and the failed value must not remain in memory
  // either.
  std::filesystem::remove_all(folder.path() / "data");
  EXPECT_THROW(preferences.set("a", "new"), std::system_error);
  EXPECT_EQ(preferences.text("a"), "old");
}

TEST(Preferences, CountAsTheyStandInTheFile) {
  const TemporaryFolder folder;
  const auto file = folder.path() / "preferences.json";
  const auto away = folder.path() / "away.json";
  Preferences(file).set("a", "old");
  rename(file, away);
  Preferences preferences(file);
  EXPECT_EQ(preferences.text("a"), std::nullopt);
  rename(away, file);
  // Setting "b" has to start from the file that has come back. Writing only what this object knew
  // would lose "a".
  preferences.set("b", "new");
  EXPECT_EQ(preferences.text("a"), "old");
  Preferences(file).set("a", "of another");
  EXPECT_EQ(preferences.text("a"), "of another");

  // Nobody can read a link to itself.
  rename(file, away);
  create_symlink(file, file);
  EXPECT_EQ(preferences.text("a"), "of another");
  EXPECT_THROW(preferences.set("b", "lost"), std::system_error);
  EXPECT_TRUE(is_symlink(file));
}
