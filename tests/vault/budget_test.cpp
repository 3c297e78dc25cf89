/*
 * Fills a vault with entries that exist only in its index, then asks for room and looks at what
 * was evicted or refused. Sizes are only claimed, so hundreds of mebibytes cost no disk space.
 * Most cases add entries to the index, hand it over with startWith(), and then compare the code of
 * a reservation with the ids that are left. The later cases cover the file that holds the chosen
 * budget.
 */
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr std::int64_t kMiB = 1'048'576;

/// A volume that tells how much it has left.
struct Volume : Files {
  // Empty by default, so that only the budget limits a reservation unless a test sets a number.
  std::optional<std::uint64_t> free;
  std::optional<std::uint64_t> freeBytes(const std::filesystem::path&) override { return free; }
};

class VaultBudget : public VaultTest {
 protected:
  VaultBudget() { restart(); }
  Files& files() override { return volume; }

  /// Entries that exist only in the index, used so many minutes ago.
  void addCached(const std::string& id, std::int64_t mebibytes, int minutesAgo) {
    if (!index.cachedAssets) index.cachedAssets.emplace();
    (*index.cachedAssets)[id] = {.file = "cache/" + id,
                                 .encryptedBytes = mebibytes * kMiB,
                                 .accessedAt = clock.date() - std::chrono::minutes(minutesAgo)};
  }
  void addSaved(const std::string& id, std::int64_t mebibytes, int minutesAgo,
                const std::set<std::string>& references = {}) {
    // An entry without references counts as cached and may be evicted. One reference is enough to
    // pin it.
    index.resources[judgment(id).storageKey()] = {
        .manifest = manifestOf(judgment(id), ""),
        .directory = "resources/" + id + "/1",
        .encryptedBytes = mebibytes * kMiB,
        .references = references,
        .accessedAt = clock.date() - std::chrono::minutes(minutesAgo),
        .cached = references.empty()};
  }
  /// Asks for room for a download of this size.
  std::string reserve(const std::string& id, std::int64_t mebibytes) {
    // The manifest is made for an empty text and then claims the size. Nothing is downloaded or
    // finished, so a successful reservation stays open and counts against the next one.
    auto manifest = manifestOf(judgment(id), "");
    manifest.assets[0].sizeBytes = mebibytes * kMiB;
    const auto job = vault->enqueueJob(judgment(id), "manual:1", false, account());
    return codeOf([&] { vault->beginDownload(job, manifest, account()); });
  }
  /// The ids of everything that is left.
  std::string left() {
    std::string ids;
    const OfflineIndex stored = storedIndex();
    // The map is dereferenced unchecked, so a test adds a cached entry before it calls this.
    for (const auto& [id, cached] : *stored.cachedAssets) ids += id;
    for (const auto& [key, saved] : stored.resources) ids += saved.manifest.resource.id;
    // Saved resources are ordered by their hashed keys, so the ids are sorted to be comparable.
    std::ranges::sort(ids);
    return ids;
  }

  Volume volume;
  OfflineIndex index;
};

}  // namespace

TEST_F(VaultBudget, EvictsTheLeastRecentlyUsedFirstAndNeverWhatIsKept) {
  addCached("a", 100, 1);
  addCached("b", 100, 2);
  addSaved("c", 300, 30);
  addSaved("d", 100, 20);
  addSaved("e", 200, 90, {"manual:1"});
  addSaved("f", 100, 80, {"subscription:1"});
  startWith(index);  // 900 MiB of 1,024

  EXPECT_EQ(reserve("1", 100), "success");
  EXPECT_EQ(left(), "abcdef");
  // 900 + 100 reserved + 50 is 1,050 MiB, so something must go. It is b, the older of the two
  // cached assets, although c and d were used longer ago: saved resources come after cached
  // assets.
  EXPECT_EQ(reserve("2", 50), "success");
  EXPECT_EQ(left(), "acdef");
  // 800 MiB of entries and 150 reserved leave 74 free. Evicting a makes that 174, still less than
  // 250, so c goes as well, being older than d.
  EXPECT_EQ(reserve("3", 250), "success");
  EXPECT_EQ(left(), "def");
  EXPECT_EQ(reserve("4", 1024), "STORAGE_CAPACITY");
  EXPECT_EQ(left(), "def");
  // Giving up d would free just 100 MiB, and e and f are pinned. The refusal is therefore decided
  // before anything is removed.
  EXPECT_EQ(reserve("5", 900), "STORAGE_CAPACITY");
  EXPECT_EQ(left(), "def") << "nothing is given up for what would not fit all the same";
}

TEST_F(VaultBudget, KeepsWhatIsTooSmallToMakeRoom) {
  addCached("a", 0, 90);
  // It is the oldest entry, but its 170 bytes would not help. Evicting b alone makes the room.
  index.cachedAssets->at("a").encryptedBytes = 170;  // such as a key that the page keeps
  addCached("b", 100, 1);
  addSaved("c", 900, 1, {"manual:1"});
  startWith(index);
  EXPECT_EQ(reserve("1", 100), "success");
  EXPECT_EQ(left(), "ac");
}

TEST_F(VaultBudget, WhatWasOnlyReadAlsoGivesWayToTheGrowthOfTheIndex) {
  const std::string text(1000, 'x');
  // Beyond the document itself, from less than the index grows by to more.
  for (std::int64_t spare = 0; spare <= 3000; spare += 500) {
    for (const bool isOnlyRead : {true, false}) {
      SCOPED_TRACE(spare);
      index = {};
      addCached("a", 0, 1);
      addSaved("b", 0, 1, {"manual:1"});
      startWith(index);
      restart();
      // Either the cached asset or the pinned document takes up the rest of the budget, so that
      // the same shortage is met once with something to evict and once without.
      auto& filling = isOnlyRead ? index.cachedAssets->at("a").encryptedBytes
                                 : index.resources.at(judgment("b").storageKey()).encryptedBytes;
      // The entries were stored with size 0 first, so usedBytes is what the vault takes without
      // the filling. What remains free is the sealed document, 1,072 bytes for 1,000, plus the
      // spare.
      filling = index.budget - vault->status().usedBytes - ChunkCipher::sealedSize(1000) - spare;
      startWith(index);
      restart();
      const auto end = codeOf([&] { save(judgment("c"), text, "", true); });
      if (isOnlyRead) {
        EXPECT_EQ(end, "success");
        // The new document is itself saved without being pinned, so it could be evicted while the
        // index grows.
        EXPECT_EQ(read(judgment("c")), text) << "it never gives way to itself";
      } else if (end != "success") {
        EXPECT_EQ(left(), "ab") << "nothing is given up for what would not fit all the same";
      }
    }
  }
}

TEST_F(VaultBudget, CountsWhatOtherOwnersKeep) {
  startWith(index);
  const auto other = root / std::string(64, 'a') / "resources" / "x" / "1";
  folder.write(other / "big.sealed", "");
  // The length is set without writing the content, since only the size matters.
  std::filesystem::resize_file(other / "big.sealed", 1000 * kMiB);
  folder.write(root / "no-owner" / "big", "");
  std::filesystem::resize_file(root / "no-owner" / "big", 1000 * kMiB);
  const auto aside = root / (std::string(64, 'b') + ".unreadable-1");
  folder.write(aside / "big", "");
  std::filesystem::resize_file(aside / "big", 1000 * kMiB);
  EXPECT_GT(vault->status().usedBytes, 2000 * kMiB);
  // The other owner's 1,000 MiB and these 20 fit into 1,024. They would not if the folder set
  // aside, or the one whose name is no owner's, counted as well.
  EXPECT_EQ(reserve("1", 20), "success") << "what was set aside is only shown";
  EXPECT_EQ(reserve("2", 20), "STORAGE_CAPACITY");
  vault->removeFolder(std::string(64, 'a'));
  EXPECT_EQ(reserve("2", 20), "success");
}

TEST_F(VaultBudget, IsNoSmallerOneWhileItCannotBeRead) {
  vault->setBudget(2, account());
  restart();
  const auto file = root / "storage-budget.v1";
  std::filesystem::rename(file, root / "kept");
  // A link to itself exists but cannot be followed, so reading fails with an error other than a
  // missing file. Taking that for the default would shrink the budget from 2 GiB to 1.
  std::filesystem::create_symlink(file, file);
  EXPECT_THROW(vault->status(), std::system_error);
  std::filesystem::remove(file);
  std::filesystem::rename(root / "kept", file);
  EXPECT_EQ(vault->status().budgetBytes, 2048 * kMiB);
}

TEST_F(VaultBudget, LeavesTheVolumeRoomForTwiceWhatItReserves) {
  // 2 * (10 MiB and its frames) + 32 MiB
  volume.free = 54'526'672;
  // Sealing 10 MiB adds 8 + 11 * 32 = 360 bytes. Twice 10,486,120 plus 33,554,432 is exactly what
  // is free, so the first reservation just fits and the second finds nothing left.
  EXPECT_EQ(reserve("1", 10), "success");
  EXPECT_EQ(reserve("2", 10), "STORAGE_CAPACITY");
  volume.free.reset();
  EXPECT_EQ(reserve("2", 10), "success");
}

TEST_F(VaultBudget, IsChosenOnceForTheDevice) {
  addSaved("a", 1500, 1, {"manual:1"});
  addSaved("b", 1500, 2);
  startWith(index);
  EXPECT_EQ(codeOf([&] { vault->setBudget(3, account()); }), "CONFIGURATION");
  EXPECT_EQ(vault->setBudget(20, account()).budgetBytes, 21'474'836'480);
  // The budget is stored as eight bytes, highest first: 5 * 2^32 is 20 GiB.
  EXPECT_EQ(readFile(root / "storage-budget.v1", 8), (Bytes{0, 0, 0, 5, 0, 0, 0, 0}));

  signIn("bob");
  EXPECT_EQ(vault->status().budgetBytes, 21'474'836'480);
  signIn("ada");
  const auto status = vault->setBudget(1, account());
  EXPECT_EQ(status.pinnedResources, 1);
  EXPECT_EQ(status.cachedResources, 0);
  // A smaller budget evicts b at once but leaves the pinned 1,500 MiB, so usage may lie above the
  // budget.
  EXPECT_GT(status.usedBytes, status.budgetBytes);
}

TEST_F(VaultBudget, AnythingButAnOfferedChoiceReadsAsOneGigabyte) {
  // The rows are 5 GiB, then 3 GiB, which is not offered, then 5 GiB with one byte missing and
  // with one too many.
  const std::pair<Bytes, std::int64_t> rows[] = {{{0, 0, 0, 1, 0x40, 0, 0, 0}, 5'368'709'120},
                                                 {{0, 0, 0, 0, 0xC0, 0, 0, 0}, 1'073'741'824},
                                                 {{0, 0, 0, 1, 0x40, 0, 0}, 1'073'741'824},
                                                 {{0, 0, 0, 1, 0x40, 0, 0, 0, 0}, 1'073'741'824}};
  createPrivateFolder(root);
  for (const auto& [stored, budget] : rows) {
    replaceFile(root / "storage-budget.v1", stored);
    restart();
    EXPECT_EQ(vault->status().budgetBytes, budget);
  }
}
