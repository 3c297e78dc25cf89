#pragma once

#include <string>

#include "content/asset_cache.h"
#include "content/asset_opener.h"
#include "content/content_http.h"
#include "content/content_urls.h"
#include "offline/offline_runtime.h"
#include "support/session_journey.h"
#include "vault/references.h"

namespace velmor::test {

/// Ada, who is signed in at the sandbox, with a vault of her own.
class OfflineJourney : public SessionJourney {
 protected:
  enum class Time { real, turned };
  explicit OfflineJourney(Time passes = Time::real)
      : time(passes == Time::turned ? static_cast<Clock&>(clock) : Clock::system()) {
    std::filesystem::create_directory(transit);
    enter("ada@example.test");
  }

  ~OfflineJourney() override {
    accounts->deactivate();
    await(offline.reconcileAccount());
  }

  void enter(const std::string& email) { (void)await(service->signIn(email, "Sandbox-Pass-1", "form")); }
  OfflineAccount account() const { return accounts->requireAccount(); }

  static ContentResource document(const std::string& id) {
    return {.kind = "caseDocument", .id = id, .caseId = "C-2026-1"};
  }
  /// Saves it and waits for what becomes of that.
  OfflineJob save(const ContentResource& resource) {
    const auto job = await(offline.save(resource, "manual", false, account()));
    return await(offline.waitForJob(job.id, account()));
  }
  OfflineStatus status() {
    return await(vault.run([](OfflineVault& opened) { return opened.status(); }));
  }
  /// The bytes of a saved document, without the network.
  std::string read(const ContentResource& resource, const std::string& assetId) {
    const auto url = await(offline.resolveSavedAsset(resource, assetId, account()));
    return std::string(textOf(*await(opener.read(urls.asset(url)))));
  }

  /// Has the sandbox fail requests `at` this pattern from now on.
  void fail(const std::string& at, Json how) const {
    how["at"] = at;
    sandbox.ask("POST", "/failures", how);
  }
  /// Until the latest request is one with this text.
  void awaitRequest(const std::string& text) const {
    runUntil([&] {
      const auto latest = sandbox.ask("GET", "/requests").back().at("request").get<std::string>();
      return latest.find(text) != std::string::npos;
    });
  }
  /// Until nothing waits or runs any more.
  void settle() {
    runUntil([this] {
      const auto now = status();
      return std::ranges::none_of(now.jobs, isActive) &&
             std::ranges::none_of(now.groups, &OfflineDownloadGroup::discovering);
    });
  }
  /// The files of this kind of place in the vaults of all accounts.
  std::size_t filesIn(const std::string& place) const {
    std::size_t count = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path() / "vault")) {
      const bool isThere = entry.path().string().find("/" + place + "/") != std::string::npos;
      count += isThere && entry.is_regular_file() ? 1 : 0;
    }
    return count;
  }

  Clock& time;
  const std::filesystem::path transit = folder.path() / "transit";
  Isolated<OfflineVault> vault{std::make_unique<OfflineVault>(folder.path() / "vault", *accounts)};
  BoundedDownloadTransport transport{network, transit, {}, time};
  ContentHTTP content{
      {.transport = transport,
       .accounts = *accounts,
       .idToken = [this](bool renew) -> Task<std::string> { co_return co_await service->idToken(renew); },
       .transitFolder = transit}};
  AssetCache cache{vault, *accounts};
  AssetOpener opener{vault, *accounts};
  ContentURLRegistry urls{*accounts, time};
  NetworkState connection;
  OfflineRuntime offline{{.vault = vault,
                          .accounts = *accounts,
                          .http = content,
                          .cache = cache,
                          .urls = urls,
                          .network = connection,
                          .clock = time}};
};

}  // namespace velmor::test
