#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <string>

#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"
#include "vault/chunk_cipher.h"
#include "vault/offline_vault.h"
#include "vault/vault_driver.h"

namespace velmor::test {

/// The code of the `OfflineError` that the call ends with, or "success".
inline std::string codeOf(const std::function<void()>& call) {
  try {
    call();
    return "success";
  } catch (const OfflineError& failure) {
    return failure.code();
  }
}

inline ContentResource judgment(std::string id) { return {.kind = "judgment", .id = std::move(id)}; }

/// A vault on disk with "ada" signed in.
class VaultTest : public testing::Test {
 protected:
  VaultTest() { signIn("ada"); }

  void signIn(const std::string& owner) { await(accounts.activateAccount(owner)); }
  void signOut() { accounts.deactivate(); }
  OfflineAccount account() const { return accounts.requireAccount(); }
  std::filesystem::path ownerFolder() const { return root / account().directoryName(); }
  std::filesystem::path indexFile() const { return ownerFolder() / "index.sealed"; }
  std::filesystem::path earlierIndexFile() const { return ownerFolder() / "index.earlier"; }

  /// The same files under a vault of a new process.
  void restart() { vault = std::make_unique<OfflineVault>(root, accounts, clock, files()); }
  virtual Files& files() { return Files::system(); }

  /// Lets the account start with this index.
  void startWith(const OfflineIndex& index) {
    const auto current = account();
    createPrivateFolder(ownerFolder());
    replaceFile(indexFile(), ChunkCipher::sealJSON(index, current.key, "index.ada.v1"));
  }

  /// Turns one bit around.
  static void damage(const std::filesystem::path& file) {
    Bytes bytes = readFile(file, 1 << 25);
    bytes.at(20) ^= 1;
    replaceFile(file, bytes);
  }

  OfflineIndex storedIndex() const {
    return ChunkCipher::openJSON<OfflineIndex>(readFile(indexFile(), 1 << 25), account().key, "index.ada.v1");
  }

  /// Files of the account that its index does not name.
  std::vector<std::string> orphans() const {
    std::set<std::string> named = {"index.sealed", "index.earlier"};
    const OfflineIndex index = storedIndex();
    for (const auto& [key, saved] : index.resources) {
      for (const auto& asset : saved.manifest.assets) {
        named.insert(saved.directory + "/" + asset.sealedName());
      }
    }
    if (index.cachedAssets) {
      for (const auto& [id, cached] : *index.cachedAssets) named.insert(cached.file);
    }
    std::vector<std::string> others;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(ownerFolder())) {
      const auto name = entry.path().lexically_relative(ownerFolder());
      if (entry.is_regular_file() && !named.contains(name)) others.push_back(name);
    }
    return others;
  }

  /// A download that lacks only its end, and the bytes of its sealed file.
  std::pair<OfflineVault::Staging, std::int64_t> download(const ContentManifest& manifest,
                                                          const std::string& text,
                                                          const std::string& reference = "manual:1",
                                                          bool cached = false) {
    const auto job = vault->enqueueJob(manifest.resource, reference, cached, account());
    const auto staging = vault->beginDownload(job, manifest, account()).value();
    return {staging, seal(staging, text)};
  }
  /// What a download does, from its request to its end.
  SavedResource save(const ContentResource& resource, const std::string& text,
                     const std::string& reference = "manual:1", bool cached = false) {
    const auto [staging, bytes] = download(manifestOf(resource, text), text, reference, cached);
    vault->finishDownload(staging, bytes);
    return storedIndex().resources.at(resource.storageKey());
  }
  std::int64_t seal(const OfflineVault::Staging& staging, const std::string& text) {
    const auto& asset = staging.manifest.assets.front();
    return ChunkCipher::sealFile(folder.write("download", text), staging.folder / asset.sealedName(),
                                 account().key, assetContext(account(), staging.manifest.resource, asset.id),
                                 {}, files())
        .bytes;
  }

  static std::string read(const OfflineReadableAsset& asset) {
    std::string text;
    ChunkCipher::openSealedFile(asset.file, asset.account.key, asset.context, {},
                                [&](ByteView chunk) { text += textOf(chunk); });
    return text;
  }
  std::string read(const ContentResource& resource) { return read(vault->readableAsset(resource, "page-1")); }
  bool isSaved(const ContentResource& resource) {
    return codeOf([&] { vault->manifest(resource); }) == "success";
  }

  TemporaryFolder folder;
  const std::filesystem::path root = folder.path() / "vault";
  PlayedClock clock;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys, [this](std::string owner) -> Task<> {
                                      vault->putAside(owner);
                                      co_return;
                                    }};
  std::unique_ptr<OfflineVault> vault = std::make_unique<OfflineVault>(root, accounts, clock);
};

}  // namespace velmor::test
