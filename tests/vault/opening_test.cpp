/*
 * Opens vaults in the states that sign-outs, lost keys, damaged indexes and leftover files can
 * bring about. A test saves something, alters the folder or the keyring behind the vault's back,
 * and lets a restart or a new sign-in make the vault read the disk again. What then counts is
 * whether saved files survive, be it in place or in a folder put aside, and whether only leftovers
 * are swept away.
 */
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace fs = std::filesystem;

namespace {

class VaultOpening : public VaultTest {
 protected:
  std::string open() {
    return codeOf([&] { vault->open(); });
  }
  static std::set<std::string> namesIn(const fs::path& folder) {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.insert(entry.path().filename());
    return names;
  }
};

}  // namespace

TEST_F(VaultOpening, ANewAccountStartsEmptyAndPrivate) {
  vault->open();
  EXPECT_EQ(namesIn(ownerFolder()), (std::set<std::string>{"index.sealed", "staging"}));
  // Nobody but the owner of the folder may read, write or enter it.
  EXPECT_EQ(fs::status(ownerFolder()).permissions(), fs::perms::owner_all);
  EXPECT_EQ(vault->status().budgetBytes, 1'073'741'824);

  const Bytes written = readFile(indexFile(), 1 << 25);
  vault->open();
  EXPECT_EQ(readFile(indexFile(), 1 << 25), written) << "an open vault writes nothing";
  signOut();
  EXPECT_EQ(open(), "OFFLINE_LOCKED");
}

TEST_F(VaultOpening, KeepsWhatWasSavedAndInterruptsWhatRan) {
  save(judgment("J1"), "text");
  // Still queued at the sign-out; the next opening finds it and marks it interrupted.
  const auto job = vault->enqueueJob(judgment("J2"), "manual:1", false, account());
  signOut();
  signIn("ada");
  EXPECT_EQ(read(judgment("J1")), "text");
  const auto interrupted = vault->job(job.id, account());
  EXPECT_EQ(interrupted.state, OfflineJob::State::interrupted);
  EXPECT_EQ(interrupted.error, "The app stopped before this download completed. Retry to resume.");
}

TEST_F(VaultOpening, ALostIndexNeverCostsTheSavedFiles) {
  // Three ways to lose the index: both copies damaged, too large, or gone. Each takes the earlier
  // copy as well, so that neither file is left to read.
  const std::function<void()> losses[] = {[&] {
                                            damage(indexFile());
                                            damage(earlierIndexFile());
                                          },
                                          [&] {
                                            // One byte more than 1 << 25, which is 33,554,432.
                                            fs::resize_file(indexFile(), 33'554'433);
                                            fs::remove(earlierIndexFile());
                                          },
                                          [&] {
                                            fs::remove(indexFile());
                                            fs::remove(earlierIndexFile());
                                          }};
  for (const auto& lose : losses) {
    const auto saved = save(judgment("J1"), "text");
    lose();
    restart();
    EXPECT_FALSE(isSaved(judgment("J1")));
    // The folder was renamed, not emptied: the revision saved in this round still lies in it under
    // its old relative path.
    EXPECT_TRUE(std::ranges::any_of(namesIn(root), [&](const auto& name) {
      return name.find(".unreadable-") != name.npos && fs::exists(root / name / saved.directory);
    }));
  }
  save(judgment("J1"), "again");
  EXPECT_EQ(read(judgment("J1")), "again");
}

TEST_F(VaultOpening, LeavesAloneWhatItCannotJudge) {
  save(judgment("J1"), "text");
  const fs::path whole = folder.path() / "whole";
  // Kept aside so that the good index can come back at the end.
  fs::rename(indexFile(), whole);
  startWith({.version = 2});
  restart();
  EXPECT_EQ(open(), "CONTENT_CORRUPTED") << "a newer program's";
  fs::remove(indexFile());
  // A folder in place of the file makes reading fail without the index being missing. Such an
  // error must come through and not be treated as a loss.
  fs::create_directory(indexFile());
  EXPECT_THROW(open(), std::system_error);
  fs::remove(indexFile());
  fs::rename(whole, indexFile());
  // Works again at once, which shows that the failed openings moved nothing away.
  EXPECT_EQ(read(judgment("J1")), "text");
}

TEST_F(VaultOpening, AnOwnerWithANewKeyStartsAfreshBesideTheOldFiles) {
  const auto saved = save(judgment("J1"), "text");
  for (int reset = 0; reset < 2; ++reset) {
    signOut();
    // With the key gone, the next sign-in makes a new one that cannot open the old files.
    keys.items.clear();
    signIn("ada");
    EXPECT_EQ(vault->status().pinnedResources, 0);
  }
  save(judgment("J1"), "again");
  EXPECT_EQ(read(judgment("J1")), "again");

  const auto folders = namesIn(root);
  // The current folder and one put aside per reset. Only the first of those holds the saved
  // revision, so the second reset did not overwrite it.
  EXPECT_EQ(folders.size(), 3U);
  EXPECT_EQ(
      std::ranges::count_if(folders, [&](auto& name) { return fs::exists(root / name / saved.directory); }),
      1);
}

TEST_F(VaultOpening, SweepsWhatNothingNamesAndNothingElse) {
  const auto saved = save(judgment("J1"), "text");
  const fs::path owner = ownerFolder();
  // The folder that holds the revisions of this one resource; "old" below is a revision the index
  // does not name.
  const auto revisions = (owner / saved.directory).parent_path();
  const std::string uuid = ".6F9619FF-8B86-4011-B42D-00CF4FC964FF";
  // Leftovers of each kind: an unnamed revision, an unnamed cache file, index and budget files
  // with a UUID at the end, and staged work.
  const std::vector<fs::path> orphans = {revisions / "old" / "x.sealed", owner / "cache" / "x.sealed",
                                         owner / ("index.sealed" + uuid), root / ("storage-budget.v1" + uuid),
                                         owner / "staging" / "x" / "y"};
  // Close to the patterns but outside them: a plain file among the resources, another ending, and
  // a folder that is not this owner's.
  const std::vector<fs::path> others = {owner / "resources" / "note", owner / "index.sealed.bak",
                                        root / "other" / "cache" / "x"};
  for (const auto& file : orphans) folder.write(file, "x");
  for (const auto& file : others) folder.write(file, "x");
  restart();
  vault->open();
  for (const auto& file : orphans) EXPECT_FALSE(fs::exists(file)) << file;
  for (const auto& file : others) EXPECT_TRUE(fs::exists(file)) << file;
  EXPECT_EQ(read(judgment("J1")), "text");
}

TEST_F(VaultOpening, ServesOnlyTheAccountThatIsCurrent) {
  save(judgment("J1"), "text");
  const auto ada = account();
  signIn("bob");
  EXPECT_FALSE(isSaved(judgment("J1")));
  EXPECT_EQ(codeOf([&] { vault->enqueueJob(judgment("J1"), "manual:1", false, ada); }), "ACCOUNT_CHANGED");
  signIn("ada");
  // Ada is back, but the account object dates from her earlier sign-in and stays refused.
  EXPECT_EQ(codeOf([&] { vault->enqueueJob(judgment("J1"), "manual:1", false, ada); }), "ACCOUNT_CHANGED");
  EXPECT_TRUE(isSaved(judgment("J1")));
}
