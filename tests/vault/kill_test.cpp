#include <random>
#include <sstream>
#include <thread>

#include "support/victim.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace fs = std::filesystem;

namespace {

class VaultKill : public VaultTest {
 protected:
  VaultKill() {
    signOut();
    keys.items["key." + sha256Hex("ada")] = Bytes(32, 7);
    signIn("ada");
    fs::create_directory(folder.path() / "work");
    OfflineIndex index;  // nearly full
    index.resources["ballast"] = {.encryptedBytes = index.budget - 80'000'000, .references = {"manual:1"}};
    startWith(index);
  }

  /// Reads what the victim told; gives the work that was hit.
  std::string learn(std::istringstream told) {
    begun.clear();
    std::string moment, work, key, revision, hit = "nothing";
    while (told >> moment >> work >> key >> revision) {
      hit = moment == "begin" ? work : "nothing";
      if (work != "fill" && work != "evict") (moment == "begin" ? begun : saved)[key] = revision;
    }
    return hit;
  }

  /// The vault opens, all in it is whole, and what was reported as saved is there in that revision, or in the
  /// one that was under way.
  void expectNothingLost() {
    restart();
    std::map<std::string, std::string> found;
    for (const SavedResource& entry : vault->list()) {
      if (entry.manifest.assets.empty()) continue;  // the ballast
      const ContentResource& resource = entry.manifest.resource;
      found[resource.storageKey()] = *resource.revision;
      EXPECT_EQ(sha256Hex(read(resource)), entry.manifest.assets[0].sha256);
    }
    for (auto& [key, revision] : saved) {
      ASSERT_TRUE(found.contains(key)) << key;
      EXPECT_TRUE(found[key] == revision || found[key] == begun[key]) << key;
      revision = found[key];
    }
    const auto cachedAssets =
        storedIndex().cachedAssets.value_or(std::map<std::string, CachedContentAsset>());
    for (const auto& [id, cached] : cachedAssets) {
      const OfflineReadableAsset asset{
          account(), ownerFolder() / cached.file, cached.asset, cached.context, {}};
      EXPECT_EQ(sha256Hex(read(asset)), cached.asset.sha256);
    }
    EXPECT_EQ(orphans(), std::vector<std::string>());
  }

  /// So that the vault does not fill up.
  void removeNewDocuments() {
    for (const SavedResource& entry : vault->list()) {
      const ContentResource& resource = entry.manifest.resource;
      if (!resource.id.starts_with("new-")) continue;
      vault->removeReference("manual:1", resource, account());
      saved.erase(resource.storageKey());
    }
  }

  std::map<std::string, std::string> begun, saved;  // revisions by storage key
};

}  // namespace

/// Prints what the kills hit. For hundreds of them, past the time limit of ctest:
/// VELMOR_KILLS=400 build/test/tests/vault-tests --gtest_filter='VaultKill.*'
TEST_F(VaultKill, LosesNothingThatWasReportedAsSaved) {
  const char* asked = std::getenv("VELMOR_KILLS");
  const int kills = asked ? std::atoi(asked) : 12;
  const std::vector<std::string> works = {"save", "refresh", "capture", "evict"};
  std::minstd_rand random(static_cast<unsigned>(std::time(nullptr)));
  std::map<std::string, int> hits;
  const auto isHit = [&](const std::string& work) { return hits.contains(work); };
  for (int round = 0; round < kills || !std::ranges::all_of(works, isHit); ++round) {
    Victim victim("vault-victim", folder.path(), static_cast<int>(random()));
    victim.waitFor("begin " + works[static_cast<std::size_t>(round) % works.size()]);
    std::this_thread::sleep_for(random() % 20'000 * 1us);
    victim.kill();
    const std::string hit = learn(victim.told());
    SCOPED_TRACE("kill " + std::to_string(round) + " hit " + hit);
    ++hits[hit];
    expectNothingLost();
    if (HasFailure()) return;
    removeNewDocuments();
  }
  for (const auto& [work, count] : hits) std::cout << work << " " << count << "\n";
}
