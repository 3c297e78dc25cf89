/*
 * Repeats one operation from the same stored state and disturbs its first step on disk, then its
 * second, until it ends before the step that is due. The disturbance is a full disk in one test
 * and a change of account in the other. After each round the target must be old or new as a whole
 * and the other documents checked unchanged, both in the running vault and after a restart. The
 * operations differ in how content arrives and whether room must be made first.
 */
#include <future>

#include "support/hooked_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

const ContentResource kDocument = judgment("J1");
const ContentResource kUnpinned = judgment("J2");
const ContentResource kFresh = judgment("J3");
const ContentResource kCapture{.kind = "automationCapture", .id = "C1"};
const ContentResource kReply{.kind = "caseIndex", .id = "url", .revision = "get.v1"};

ContentManifest replyOf(const std::string& text) {
  auto manifest = manifestOf(kReply, text, "get.v1");
  manifest.assets[0].id = "response";
  return manifest;
}

/// Brings "new" into the vault, in the way that the kind takes.
Task<> bringNew(VaultDriver& driver, ContentResource resource) {
  // The resource is taken by value because a coroutine may outlive the caller's arguments. The
  // driver is only referred to and must last until the task ends.
  if (resource == kCapture) {
    co_await driver.capture(manifestOf(kCapture, "new", "r2"), "new");
  } else if (resource == kReply) {
    co_await driver.cache(replyOf("new"), "new");
  } else {
    co_await driver.download(manifestOf(resource, "new", "r2"), "new", "manual:2");
  }
}

struct Operation {
  const char* name;
  ContentResource target;
  bool full = false;  // The vault must evict first.
};
std::ostream& operator<<(std::ostream& out, const Operation& operation) { return out << operation.name; }

/// A vault that holds "old" of everything but the fresh document.
class VaultFailures : public VaultTest, public testing::WithParamInterface<Operation> {
 protected:
  VaultFailures() {
    save(kDocument, "old");
    save(kUnpinned, "old", "", true);
    driver.emplace(root, accounts, folder.path(), clock, disk);
    await(driver->capture(manifestOf(kCapture, "old"), "old"));
    await(driver->cache(replyOf("old"), "old"));
    if (GetParam().full) {
      OfflineIndex index = storedIndex();
      // The ballast is pinned and leaves 4,096 bytes for everything else, so only unpinned entries
      // can make room.
      index.resources["ballast"] = {.encryptedBytes = index.budget - 4096, .references = {"manual:1"}};
      startWith(index);
    }
    // Copied last, so that each round starts with the old content and, if asked for, the ballast.
    fs::copy(root, original, fs::copy_options::recursive);
  }

  /// Runs the operation on the original vault; tells whether it succeeded.
  bool run() {
    // Both calls go past the hooked disk, so they are not counted as steps. Clearing the folder
    // first removes what the last round left.
    fs::remove_all(root);
    fs::copy(original, root, fs::copy_options::recursive);
    driver.emplace(root, accounts, folder.path(), clock, disk);
    return attempt([&] { await(bringNew(*driver, GetParam().target)); });
  }

  static std::string textIn(OfflineVault& opened, const ContentResource& resource) {
    if (resource == kReply) {
      const auto found = opened.cachedResponse(kReply);
      return found ? read(*found) : "none";
    }
    const auto saved = opened.list();
    const auto isIt = [&](const SavedResource& entry) { return entry.manifest.resource.id == resource.id; };
    // A document that is not listed reads as "none", the expected state of the fresh one before it
    // is saved.
    return std::ranges::any_of(saved, isIt) ? read(opened.readableAsset(resource, "page-1")) : "none";
  }

  /// What the operation was to replace is there, old or new, and nothing else was lost: for the vault that
  /// went through it, and for the next one.
  void expectIntact(bool succeeded) {
    await(driver->vault.run([&](OfflineVault& running) { expectIntact(running, succeeded); }));
    // A new vault sees only what reached the disk, so this finds changes that existed in memory
    // alone. After it no file may be left without an entry.
    restart();
    expectIntact(*vault, succeeded);
    EXPECT_EQ(orphans(), std::vector<std::string>());
  }
  void expectIntact(OfflineVault& opened, bool succeeded) {
    const auto& target = GetParam().target;
    const std::string before = target == kFresh ? "none" : "old";
    const std::string found = textIn(opened, target);
    // A failed operation may still leave "new", as the error can come after the change took
    // effect. A successful one must.
    EXPECT_TRUE(found == "new" || (found == before && !succeeded)) << found;
    for (const auto& other : {kDocument, kCapture}) {
      if (other != target) EXPECT_EQ(textIn(opened, other), "old");
    }
    // The unpinned document may be evicted when the vault is full, so it is checked only
    // otherwise.
    if (!GetParam().full) EXPECT_EQ(textIn(opened, kUnpinned), "old");
  }

  // Declared before the driver, which uses it and is therefore destroyed first.
  HookedFiles disk;
  std::optional<VaultDriver> driver;
  const fs::path original = folder.path() / "original";
};

}  // namespace

TEST_P(VaultFailures, EveryWriteFlushAndRenameFailsOnce) {
  int failures = 0;
  for (int failing = 1;; ++failing) {
    SCOPED_TRACE("step " + std::to_string(failing));
    int step = 0;
    disk.beforeStep = [&](const fs::path& path) {
      if (++step == failing) throw std::system_error(ENOSPC, std::generic_category(), path.filename());
    };
    const bool succeeded = run();
    disk.beforeStep = [](const fs::path&) {};
    expectIntact(succeeded);
    // The operation ended before the failing step, so each of its steps has had its turn. This
    // undisturbed round was checked as well.
    if (step < failing) break;
    failures += !succeeded;
  }
  // The vault may get over some failures, but if none ever surfaced the hook would have tested
  // nothing.
  EXPECT_GT(failures, 0);
}

TEST_P(VaultFailures, TheAccountChangesOnceAtEveryStep) {
  for (int changing = 1;; ++changing) {
    SCOPED_TRACE("step " + std::to_string(changing));
    int step = 0;
    disk.beforeStep = [&](const fs::path&) {
      if (++step != changing) return;
      std::promise<void> changed;
      spawn([&]() -> Task<> {
        co_await accounts.activateAccount("bob");
        changed.set_value();
      });
      // The step is held until the change is complete, so it falls exactly between two steps. The
      // change must not need the thread that waits here.
      changed.get_future().wait();
    };
    const bool succeeded = run();
    disk.beforeStep = [](const fs::path&) {};
    if (step < changing) break;
    // The saved documents belong to ada, so she must be signed in again before they are read.
    signIn("ada");
    expectIntact(succeeded);
  }
}

// The names become parts of test names, so they must be unique and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(All, VaultFailures,
                         testing::Values(Operation{"Saving", kFresh}, Operation{"Refreshing", kDocument},
                                         Operation{"Capturing", kCapture}, Operation{"Caching", kReply},
                                         Operation{"Evicting", kFresh, true}),
                         [](const auto& operation) { return operation.param.name; });
