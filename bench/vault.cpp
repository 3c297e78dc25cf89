/*
 * Measures the sealed vault in two ways: sealing and opening a file of 256 MiB against the bare
 * cipher and hash calls, and saving one more document into an index of 10,000. The large files are
 * reused from round to round. The large index is sealed straight into the account's folder instead
 * of being built up by 10,000 downloads.
 */
#include <fcntl.h>
#include <openssl/evp.h>
#include <sys/resource.h>

#include "bench/measure.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/stalls.h"
#include "support/temporary_folder.h"
#include "vault/vault_driver.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr std::size_t kChunk = 1'048'576;
constexpr int kChunks = 256;
constexpr int kRounds = 5;

/// The library calls alone: one pass over the file, as one encrypted message.
class PlainLoop {
 public:
  explicit PlainLoop(const SymmetricKey& key) : key_(key) {}

  void seal(const std::filesystem::path& from, const std::filesystem::path& to) {
    const OpenFile source(from, O_RDONLY);
    const OpenFile target(to, O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
    Sha256 hash;
    // Initialising again starts a new message, so one context serves all rounds.
    EVP_EncryptInit_ex(cipher_, EVP_aes_256_gcm(), nullptr, key_.bytes().data(), nonce_.data());
    while (const auto size = source.read(plain_)) {
      hash.add(ByteView(plain_).first(size));
      int written = 0;
      EVP_EncryptUpdate(cipher_, sealed_.data(), &written, plain_.data(), static_cast<int>(size));
      // In GCM the output is as long as the input, so `size` holds for both.
      target.write(ByteView(sealed_).first(size));
    }
    hash.finish();
    target.sync();
  }

  void open(const std::filesystem::path& from) {
    const OpenFile source(from, O_RDONLY);
    EVP_DecryptInit_ex(cipher_, EVP_aes_256_gcm(), nullptr, key_.bytes().data(), nonce_.data());
    while (const auto size = source.read(sealed_)) {
      int written = 0;
      EVP_DecryptUpdate(cipher_, plain_.data(), &written, sealed_.data(), static_cast<int>(size));
    }
  }

 private:
  SymmetricKey key_;
  EVP_CIPHER_CTX* cipher_ = EVP_CIPHER_CTX_new();
  Bytes nonce_ = Bytes(12), plain_ = Bytes(kChunk), sealed_ = Bytes(kChunk);
};

/// The most memory this process ever had.
double peakMebibytes() {
  // Linux gives this peak in KiB. It does not fall again, so the difference of two values shows
  // how far it has risen.
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

void measureLargeFile() {
  const TemporaryFolder folder;
  const auto source = folder.path() / "source";
  const auto sealed = folder.path() / "sealed";
  const auto plain = folder.path() / "plain";
  {
    const OpenFile file(source, O_WRONLY | O_CREAT, S_IRUSR | S_IWUSR);
    Bytes chunk(kChunk);
    // 256 chunks of 1,048,576 bytes make 268,435,456. The random bytes are drawn anew for each
    // chunk.
    for (int i = 0; i < kChunks; ++i) {
      fillRandom(chunk);
      file.write(chunk);
    }
    file.sync();
  }
  const auto key = SymmetricKey::random();
  PlainLoop floor(key);
  // Taken after `floor` has its two chunk buffers, so those are allocated already.
  const double before = peakMebibytes();
  // This has to come before the opening, as it leaves both files that are opened below. `plain`
  // gets what `PlainLoop` encrypted, not plain text.
  bench::compare(
      "sealing 256 MiB", kRounds, [&] { ChunkCipher::sealFile(source, sealed, key, "context"); },
      [&] { floor.seal(source, plain); }, 1.2);
  bench::compare(
      "opening 256 MiB", kRounds,
      [&] { ChunkCipher::openSealedFile(sealed, key, "context", {}, [](ByteView) {}); },
      [&] { floor.open(plain); }, 1.2);
  std::printf("memory grew by %.1f MiB (goal 16)\n", peakMebibytes() - before);
}

ContentManifest judgment(int number) {
  auto manifest = manifestOf({.kind = "judgment", .id = "judgment-" + std::to_string(number)}, "text");
  manifest.resource.title = "A judgment with a title as long as they are, number " + std::to_string(number);
  return manifest;
}

void measureLargeIndex() {
  const TemporaryFolder folder;
  const auto root = folder.path() / "vault";
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts(keys);
  await(accounts.activateAccount("ada"));
  const auto account = accounts.requireAccount();

  OfflineIndex index;
  for (int i = 0; i < 10'000; ++i) {
    const auto manifest = judgment(i);
    const auto id = manifest.resource.storageKey();
    index.resources[id] = {
        .manifest = manifest, .directory = "resources/" + id + "/1", .references = {"manual:1"}};
  }
  const auto owner = root / account.directoryName();
  createPrivateFolder(owner);
  // Sealed with the account's own key and put in its own folder, where the driver's vault is to
  // find it when it opens.
  replaceFile(owner / "index.sealed", ChunkCipher::sealJSON(index, account.key, "index.ada.v1"));

  VaultDriver driver(root, accounts, folder.path());
  // Opened before the clock starts, so reading the large index is not part of the times.
  await(driver.vault.run([](OfflineVault& vault) { vault.open(); }));
  Stalls stalls;
  std::vector<double> times;
  for (int i = 0; i < kRounds; ++i) {
    stalls.start();
    // Numbers 10,000 to 10,004 are not in the index yet, so each round adds an entry instead of
    // replacing one.
    times.push_back(
        bench::millisecondsOf([&] { await(driver.download(judgment(10'000 + i), "text", "manual:1")); }));
  }
  std::printf(
      "saving one more document into an index of 10,000: %.0f ms; the main loop stood still for at most %.0f "
      "ms (goal 50)\n",
      bench::median(times), std::chrono::duration<double, std::milli>(stalls.longest()).count());
}

}  // namespace

int main() {
  measureLargeFile();
  measureLargeIndex();
}
