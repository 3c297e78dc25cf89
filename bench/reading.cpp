/*
 * Measures whether reading new documents stays quick when the vault already lists 850 saved ones.
 * A Reader writes a sealed index straight to the disk and lets the vault open it, so the saved
 * documents exist as entries without any pages. After that each round stores and decrypts ten
 * unseen documents in both vaults by turns, and the ratio shows what the larger index costs.
 */
#include "bench/measure.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"
#include "vault/vault_driver.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// With 30 pages each, these make 25,500 assets. Their addresses alone, at more than 900
// characters, fill some 23 MB of the index.
constexpr int kSaved = 850;
constexpr int kPages = 30;
constexpr int kAtOnce = 10;
constexpr int kRounds = 5;

const std::string kPage(200'000, 'x');

ContentManifest documentOf(const std::string& id) {
  auto manifest = manifestOf({.kind = "caseDocument", .id = id, .caseId = "C"}, kPage);
  // A copy, because clear() below would leave a reference dangling.
  const ContentAsset page = manifest.assets.front();
  manifest.resource.requiredArtifactCounts = {{"page", kPages}};
  manifest.assets.clear();
  for (int number = 1; number <= kPages; ++number) {
    ContentAsset& asset = manifest.assets.emplace_back(page);
    asset.id = "page-" + std::to_string(number);
    asset.pageNumber = number;
    // Signed, as links to an object store are.
    asset.url = "https://assets.test/" + id + "/" + asset.id + "?" + std::string(900, 's');
  }
  return manifest;
}

/// A person who reads one page after another. What the service needs to give them is left out.
class Reader {
 public:
  explicit Reader(int saved) {
    // Comes first, since account() needs an active account for the folder's name and the key.
    await(accounts_.activateAccount("ada"));
    OfflineIndex index;
    for (int i = 0; i < saved; ++i) {
      const auto manifest = documentOf("saved-" + std::to_string(i));
      const auto key = manifest.resource.storageKey();
      index.resources[key] = {
          .manifest = manifest, .directory = "resources/" + key + "/1", .references = {"manual"}};
    }
    const auto owner = folder_.path() / "vault" / account().directoryName();
    createPrivateFolder(owner);
    // Has to be in place before the vault opens, and sealed with the key and context that the
    // vault uses to read it.
    replaceFile(owner / "index.sealed", ChunkCipher::sealJSON(index, account().key, "index.ada.v1"));
    // Opening here keeps the loading of the index out of the first round's time.
    await(driver_.vault.run([](OfflineVault& vault) { vault.open(); }));
  }

  /// So many documents that what is written only now and then counts too.
  void readSome() {
    for (int i = 0; i < kAtOnce; ++i) {
      // read_ goes on counting across rounds, so no document comes twice. After five rounds that
      // is 50 documents, or 1,500 pages.
      const auto manifest = documentOf("read-" + std::to_string(++read_));
      for (const auto& page : manifest.assets) await(read(manifest, page));
    }
  }

 private:
  OfflineAccount account() const { return accounts_.requireAccount(); }

  // Takes both by value, so the coroutine has its own copies while it is suspended.
  Task<> read(ContentManifest manifest, ContentAsset page) {
    const auto kept =
        co_await driver_.vault.run([&](OfflineVault& vault) { return vault.cachedAsset(manifest, page); });
    // A page that is already kept would skip the storing that is to be measured, so a hit ends the
    // bench.
    if (kept) std::abort();
    const auto stored = co_await driver_.intake.storeCachedAsset(manifest, page, page_, account());
    // Decrypts the page as a reader would and drops the text. The worker gets its own copy of what
    // was stored.
    co_await onWorker([stored] {
      ChunkCipher::openSealedFile(stored.file, stored.account.key, stored.context, {}, [](ByteView) {});
    });
  }

  // Each member needs those above it: the accounts use the keys, the driver uses the folder and
  // the accounts, and the driver writes the page.
  TemporaryFolder folder_;
  PlayedKeyStore keys_;
  MobileAccountCoordinator accounts_{keys_};
  VaultDriver driver_{folder_.path() / "vault", accounts_, folder_.path()};
  const std::filesystem::path page_ = driver_.write(kPage);
  int read_ = 0;
};

}  // namespace

int main() {
  Reader full(kSaved), fresh(0);
  bench::compare(
      "reading ten documents of 30 pages beside 850 saved ones, against a new vault", kRounds,
      [&] { full.readSome(); }, [&] { fresh.readSome(); }, 1.5);
}
