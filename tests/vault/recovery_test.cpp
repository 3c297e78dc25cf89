#include "support/hooked_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

class VaultRecovery : public VaultTest {
 protected:
  VaultRecovery() { restart(); }
  Files& files() override { return disk; }

  /// Signs in on the other of two desktops, each with a keyring of its own.
  void changeDesktop() {
    signOut();
    std::swap(keys.items, otherKeyring);
    signIn("ada");
  }

  HookedFiles disk;
  std::map<std::string, Bytes> otherKeyring;
};

}  // namespace

TEST_F(VaultRecovery, ADamagedIndexCostsOnlyTheLastChange) {
  save(judgment("J1"), "old");
  save(judgment("J2"), "text");
  save(judgment("J1"), "new");
  damage(indexFile());
  restart();
  EXPECT_EQ(read(judgment("J1")), "old");

  vault->removeReference("manual:1", judgment("J2"), account());
  damage(indexFile());
  restart();
  EXPECT_EQ(read(judgment("J1")), "old");
  EXPECT_FALSE(isSaved(judgment("J2"))) << "what was removed stays removed";
  EXPECT_EQ(orphans(), std::vector<std::string>());
}

TEST_F(VaultRecovery, EachKeyringFindsItsOwnFilesAgain) {
  save(judgment("J1"), "first");
  changeDesktop();
  save(judgment("J2"), "second");
  for (int change = 0; change < 2; ++change) {
    changeDesktop();
    EXPECT_EQ(read(judgment("J1")), "first");
    EXPECT_FALSE(isSaved(judgment("J2")));
    changeDesktop();
    EXPECT_EQ(read(judgment("J2")), "second");
    EXPECT_FALSE(isSaved(judgment("J1")));
  }
  accounts.deactivate();
  vault->removeFolder(sha256Hex("ada"));
  EXPECT_TRUE(fs::is_empty(root));
}

TEST_F(VaultRecovery, ACopyFromAnotherComputerWaitsForItsKeyring) {
  changeDesktop();  // Both have a key by now.
  changeDesktop();
  save(judgment("J1"), "first");
  fs::copy(root, folder.path() / "copy", fs::copy_options::recursive);
  changeDesktop();
  fs::remove_all(root);
  fs::rename(folder.path() / "copy", root);
  restart();
  EXPECT_FALSE(isSaved(judgment("J1")));
  save(judgment("J2"), "second");
  changeDesktop();
  EXPECT_EQ(read(judgment("J1")), "first");
}

TEST_F(VaultRecovery, FoldersChangePlacesWholeWhereverTheProgramStops) {
  save(judgment("J1"), "first");
  changeDesktop();
  save(judgment("J2"), "second");
  bool first = false;
  for (int stopping = 1, step = stopping; step >= stopping; ++stopping) {
    SCOPED_TRACE("stopped at step " + std::to_string(stopping));
    step = 0;
    disk.beforeStep = [&](const fs::path&) {
      if (++step >= stopping) throw std::system_error(EIO, std::generic_category());
    };
    changeDesktop();
    attempt([&] { vault->open(); });
    disk.beforeStep = [](const fs::path&) {};
    restart();
    first = !first;
    EXPECT_EQ(read(judgment(first ? "J1" : "J2")), first ? "first" : "second");
  }
}
