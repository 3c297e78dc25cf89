// Works on a vault until it is killed. Tells on its standard output what it does: "begin", the kind of work,
// the storage key of the resource and its revision, and the same with "end" once success was reported.

#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>
#include <random>

#include "support/loop.h"
#include "support/played_key_store.h"
#include "vault/vault_driver.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// Writes straight to the descriptor, without a buffer in the process, so that a line already told
// is not lost when the process is killed.
void tell(const std::string& line) {
  if (::write(STDOUT_FILENO, line.data(), line.size()) < 0) std::abort();
}

// Picks one kind of work after another for a single account and waits for it to end before the
// next. Kinds and sizes follow from the seed. The members are declared in the order they need each
// other: the accounts use the keys, and the driver uses the accounts.
class Victim {
 public:
  Victim(const std::filesystem::path& folder, unsigned seed)
      : random_(seed), driver_(folder / "vault", accounts_, folder / "work") {
    // The key is the same at each start and must be in the store before the account is activated.
    keys_.items["key." + sha256Hex("ada")] = Bytes(32, 7);
    await(accounts_.activateAccount("ada"));
  }

  void work() {
    const std::string revision = newUuid();
    // Only the ids 0 to 3 occur here, so refreshes and captures soon meet resources that exist
    // already, while "save" takes a new id each time.
    const std::string some = std::to_string(random_() % 4);
    // Up to 2,499,999 characters, possibly none, made of the revision's first one.
    const std::string text(random_() % 2'500'000, revision.front());
    switch (random_() % 4) {
      case 0:
        return download("save", "new-" + revision, text, revision);
      case 1:
        return download("refresh", some, text, revision);
      case 2: {
        const auto manifest = manifestOf({.kind = "automationCapture", .id = some}, text, revision);
        return announce("capture", manifest, driver_.capture(manifest, text));
      }
      default: {
        const std::string filling(200'000, revision.front());
        download("fill", "passing-" + revision, filling, revision, true);
        // This one is cached without being told, so the output has no lines for it.
        await(driver_.cache(manifestOf({.kind = "caseIndex", .id = some}, filling, revision), filling));
        return evict(revision);
      }
    }
  }

 private:
  void download(const char* work, const std::string& id, const std::string& text, const std::string& revision,
                bool cached = false) {
    const auto manifest = manifestOf({.kind = "judgment", .id = id}, text, revision);
    announce(work, manifest, driver_.download(manifest, text, "manual:1", cached));
  }

  /// Asks for more than is free, but not more than evicting gives.
  void evict(const std::string& revision) {
    auto manifest = manifestOf({.kind = "judgment", .id = "large"}, "", revision);
    announce("evict", manifest, driver_.vault.run([this, manifest](OfflineVault& vault) mutable {
      const auto account = accounts_.requireAccount();
      const auto status = vault.status();
      // With a budget of 100 and 70 in use, the manifest claims 30. The status is read in the same
      // call that begins the download, and the job is then stopped as failed, with no content
      // delivered.
      manifest.assets[0].sizeBytes = status.budgetBytes - status.usedBytes;
      const auto job = vault.enqueueJob(manifest.resource, "", true, account);
      vault.beginDownload(job, manifest, account);
      vault.stopDownload(job.id, OfflineJob::State::failed, "", account);
    }));
  }

  // A "begin" without its "end" leaves open whether the work took effect. The resource must have a
  // revision, as it is read unchecked.
  static void announce(const std::string& work, const ContentManifest& manifest, Task<> task) {
    const auto& resource = manifest.resource;
    const std::string line = " " + work + " " + resource.storageKey() + " " + *resource.revision + "\n";
    tell("begin" + line);
    await(std::move(task));
    tell("end" + line);
  }

  std::minstd_rand random_;
  PlayedKeyStore keys_;
  MobileAccountCoordinator accounts_{keys_};
  VaultDriver driver_;
};

}  // namespace

/// Takes the folder and a seed.
int main(int, char** arguments) {
  // The kernel kills this process when its parent dies, since the loop below has no end of its
  // own.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  Victim victim(arguments[1], static_cast<unsigned>(std::atoi(arguments[2])));
  for (;;) victim.work();
}
