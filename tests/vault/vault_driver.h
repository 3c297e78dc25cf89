#pragma once

#include <fstream>
#include <string>

#include "core/identifiers.h"
#include "vault/vault_intake.h"

namespace velmor::test {

/// A complete manifest of one asset that holds `text`.
inline ContentManifest manifestOf(ContentResource resource, const std::string& text,
                                  const std::string& revision = {}) {
  resource.revision = revision.empty() ? sha256Hex(text) : revision;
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

 public:
  Isolated<OfflineVault> vault;
  VaultIntake intake;

  VaultDriver(const std::filesystem::path& root, const MobileAccountCoordinator& accounts,
              std::filesystem::path work, Clock& clock = Clock::system(), Files& files = Files::system())
      : accounts_(accounts),
        work_(std::move(work)),
        vault(std::make_unique<OfflineVault>(root, accounts, clock, files)),
        intake(vault, accounts, files) {}

  Task<> download(ContentManifest manifest, std::string text, std::string reference, bool cached = false) {
    const auto account = accounts_.requireAccount();
    const auto job = co_await vault.run(
        [&](OfflineVault& v) { return v.enqueueJob(manifest.resource, reference, cached, account); });
    const auto end = co_await outcome(run(job, manifest, std::move(text), account));
    if (end.succeeded()) co_return;
    co_await vault.run([&](OfflineVault& v) {
      attempt([&] { v.stopDownload(job.id, OfflineJob::State::failed, "", account); });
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
    co_await vault.run([](OfflineVault& v) { v.saveCached(); });
  }

  /// A plaintext file as a download or capture leaves it.
  std::filesystem::path write(const std::string& text) const {
    auto file = work_ / newUuid();
    std::ofstream(file, std::ios::binary) << text;
    return file;
  }

 private:
  Task<> run(OfflineJob job, ContentManifest manifest, std::string text, OfflineAccount account) {
    const auto staging =
        co_await vault.run([&](OfflineVault& v) { return v.beginDownload(job, manifest, account); });
    if (!staging) co_return;
    const auto bytes = co_await intake.sealAsset(*staging, manifest.assets.front(), write(text));
    co_await vault.run([&](OfflineVault& v) { v.finishDownload(*staging, bytes); });
  }
};

}  // namespace velmor::test
