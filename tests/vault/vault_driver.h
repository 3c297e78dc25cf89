#pragma once

#include <fstream>
#include <string>

#include "core/identifiers.h"
#include "vault/vault_intake.h"

namespace velmor::test {

/// A complete manifest of one asset that holds `text`.
inline ContentManifest manifestOf(ContentResource resource, const std::string& text,
                                  const std::string& revision = "r1") {
  resource.revision = revision;
  resource.processingStatus = "ready";
  resource.requiredArtifactCounts = {{"page", 1}};
  return {.ownerId = "ada",
          .resource = std::move(resource),
          .assets = {{.id = "page-1",
                      .role = "page",
                      .url = "https://assets.test/1",
                      .mimeType = "text/plain",
                      .sizeBytes = static_cast<std::int64_t>(text.size()),
                      .sha256 = sha256Hex(text)}}};
}

/// Plays those who bring content into a vault that runs on its own thread: the download run, the capture
/// store and the reply cache. They fail with what they met, after cleaning up.
class VaultDriver {
  const MobileAccountCoordinator& accounts_;
  std::filesystem::path work_;  // for plaintext files
  Files& files_;

 public:
  Isolated<OfflineVault> vault;
  VaultIntake intake;

  VaultDriver(const std::filesystem::path& root, const MobileAccountCoordinator& accounts,
              std::filesystem::path work, Clock& clock = Clock::system(), Files& files = Files::system())
      : accounts_(accounts),
        work_(std::move(work)),
        files_(files),
        vault(std::make_unique<OfflineVault>(root, accounts, clock, files)),
        intake(vault, accounts, files) {}

  Task<> download(ContentManifest manifest, std::string text, std::string reference, bool cached = false) {
    const auto account = accounts_.requireAccount();
    const auto job = co_await vault.run(
        [&](OfflineVault& v) { return v.enqueueJob(manifest.resource, reference, cached, account).id; });
    const auto end = co_await outcome(run(job, manifest, std::move(text), account));
    co_await vault.run([&](OfflineVault& v) {
      v.discardStaging(job, account);
      const auto state = end.succeeded() ? OfflineJob::State::complete : OfflineJob::State::failed;
      attempt([&] { v.updateJob(job, {.state = state}, account); });
    });
    end.value();
  }

  Task<> capture(ContentManifest manifest, std::string text) {
    const auto file = write(text);
    co_await intake.saveLocalCapture(manifest, {{"page-1", file}}, accounts_.requireAccount());
  }

  Task<> cache(ContentManifest manifest, std::string text) {
    const auto file = write(text);
    co_await intake.storeCachedAsset(manifest, manifest.assets.front(), file, accounts_.requireAccount());
  }

  /// A plaintext file as a download or capture leaves it.
  std::filesystem::path write(const std::string& text) const {
    auto file = work_ / newUuid();
    std::ofstream(file, std::ios::binary) << text;
    return file;
  }

 private:
  Task<> run(std::string job, ContentManifest manifest, std::string text, OfflineAccount account) {
    const auto staging = co_await vault.run([&](OfflineVault& v) {
      v.updateJob(job, {.state = OfflineJob::State::downloading, .manifest = &manifest}, account);
      return v.prepareStaging(job, manifest, account);
    });
    const auto& asset = manifest.assets.front();
    const auto sealed = co_await onWorker([&] {
      return ChunkCipher::sealFile(
          write(text), staging / (asset.fileKey() + ".sealed"), account.key,
          assetContext(account, manifest.resource, asset.id), [&] { accounts_.ensureCurrent(account); },
          files_);
    });
    co_await vault.run([&](OfflineVault& v) { v.commit(job, manifest, sealed.bytes, account); });
  }
};

}  // namespace velmor::test
