/*
 * Saves into a vault whose folder has been renamed away, and brings the folder back before the
 * first step on disk, then before the second, until a save ends without reaching that step. A
 * second case has the disk both vanish and run full. The document saved at the start must be
 * readable afterwards.
 */
#include "support/hooked_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

struct DiskWithRemovals : HookedFiles {
  void remove(const fs::path& path) override {
    // Removals count as steps too, so the folder can come back just before one.
    beforeStep(path);
    Files::remove(path);
  }
};

/// A vault whose folder can be away for a moment, as on a disk that is unmounted.
class VaultAway : public VaultTest {
 protected:
  VaultAway() {
    // A virtual call reaches this class's files() only once the base is constructed, so the vault
    // is restarted here.
    restart();
    save(judgment("J1"), "text");
  }
  Files& files() override { return disk; }

  void takeAway() { fs::rename(root, elsewhere); }
  void bringBack() {
    // What was written in its place meanwhile is not seen any more.
    if (fs::exists(root)) fs::rename(root, folder.path() / newUuid());
    fs::rename(elsewhere, root);
  }

  DiskWithRemovals disk;
  const fs::path elsewhere = folder.path() / "elsewhere";
};

}  // namespace

TEST_F(VaultAway, LosesNothingWheneverItComesBack) {
  for (const bool isAwayAtTheStart : {false, true}) {
    int returning = 0;
    for (bool isBack = true; isBack;) {
      SCOPED_TRACE((isAwayAtTheStart ? "from the start to step " : "to step ") + std::to_string(++returning));
      takeAway();
      if (isAwayAtTheStart) restart();
      isBack = false;
      disk.beforeStep = [&, step = 0](const fs::path&) mutable {
        if (++step != returning) return;
        bringBack();
        isBack = true;
      };
      // The text is new each round, since a current copy would be kept without a download.
      attempt([&] { save(judgment("J2"), newUuid()); });
      disk.beforeStep = [](const fs::path&) {};
      if (!isBack) bringBack();

      save(judgment("J3"), newUuid());
      EXPECT_EQ(read(judgment("J1")), "text");
      restart();
      ASSERT_EQ(read(judgment("J1")), "text");
    }
  }
}

TEST_F(VaultAway, LosesNothingWhenItWasFull) {
  disk.beforeStep = [&](const fs::path& path) {
    if (fs::exists(root)) takeAway();
    throw std::system_error(ENOSPC, std::generic_category(), path.filename());
  };
  EXPECT_THROW(save(judgment("J2"), "text"), std::system_error);
  disk.beforeStep = [](const fs::path&) {};
  bringBack();
  EXPECT_EQ(read(judgment("J1")), "text");
}
