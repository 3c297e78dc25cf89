#include "offline/download_run.h"

#include <algorithm>
#include <optional>
#include <system_error>
#include <utility>

#include "core/auth_failure.h"
#include "core/offline_error.h"
#include "platform/http_failure.h"
#include "platform/within_capacity.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

using State = OfflineJob::State;

State stateAfter(const OfflineError& failure) {
  switch (failure.kind()) {
    case OfflineError::Kind::cancelled:
      return State::cancelled;
    case OfflineError::Kind::capacity:
      return State::paused;
    default:
      return State::failed;
  }
}

enum class Host { service, storage };
constexpr int kNoAnswer = 0;

/// What a failure that may pass says of the others, by the status of the answer. Unlike for `saysAway`, which
/// only asks whether a later attempt may help, a status 500 concerns one document here: the service stumbles
/// over it each time, and the others must not wait for that.
DownloadEnd endAfter(Host host, int status) {
  const bool isAway = status == 429 || (status >= 502 && status <= 504);
  if (host == Host::storage) return isAway ? DownloadEnd::busy : DownloadEnd::refused;
  if (status == kNoAnswer) return DownloadEnd::unanswered;
  // Of a firewall, which may refuse everything or only some documents.
  if (status == 403) return DownloadEnd::busy;
  return isAway || status == 401 ? DownloadEnd::away : DownloadEnd::refused;
}

/// Whether it concerns this document, as far as one can tell.
bool isOfItsOwn(DownloadEnd end) {
  return end == DownloadEnd::refused || end == DownloadEnd::busy || end == DownloadEnd::noRoom;
}

bool isForbidden(const std::error_code& code) {
  return code == std::errc::permission_denied || code == std::errc::operation_not_permitted ||
         code == std::errc::read_only_file_system;
}

struct Reason {
  State state;
  std::string text;
  DownloadEnd end = DownloadEnd::other;
};

/// None when the task was cancelled: whoever did that knows what becomes of the job.
std::optional<Reason> reasonFor(const std::exception_ptr& failure, Host host) {
  try {
    std::rethrow_exception(failure);
  } catch (const Cancelled&) {
    return std::nullopt;
  } catch (const PassingRefusal& error) {
    return Reason{State::interrupted, error.text(), endAfter(host, error.status())};
  } catch (const OfflineError& error) {
    const auto state = stateAfter(error);
    return Reason{state, error.text(), state == State::paused ? DownloadEnd::noRoom : DownloadEnd::other};
  } catch (const HttpFailure& error) {
    if (!error.isLostNetwork()) return Reason{State::failed, error.text()};
    return Reason{State::interrupted, error.text(), endAfter(host, kNoAnswer)};
  } catch (const NativeAuthFailure& error) {
    return Reason{State::interrupted, error.text(), endAfter(host, kNoAnswer)};
  } catch (const std::system_error& error) {
    // Folders may lie on a server or an outside disk, which can be away for a moment. Only of a paused one is
    // the person told why: they alone can change what is forbidden.
    const auto state = isForbidden(error.code()) ? State::paused : State::interrupted;
    return Reason{state, error.code().message(), DownloadEnd::busy};
  } catch (...) {
    return Reason{State::failed, "The download could not be completed."};
  }
}

bool hasSameFiles(const ContentManifest& one, const ContentManifest& other) {
  return one.resource.revision == other.resource.revision &&
         std::ranges::equal(one.assets, other.assets, {}, &ContentAsset::id, &ContentAsset::id);
}

}  // namespace

DownloadEnd downloadEndOf(const std::exception_ptr& failure) {
  if (!failure) return DownloadEnd::complete;
  const auto reason = reasonFor(failure, Host::service);
  return reason ? reason->end : DownloadEnd::other;
}

Task<DownloadEnd> DownloadRun::run(OfflineJob job, OfflineAccount account, std::function<void()> heard) {
  const int breaks = breaks_;
  const auto manifest = co_await outcome(withinCapacity(manifestFor(job, account)));
  heard();
  const auto end = co_await outcome(
      whileCurrent(accounts_, account, withinCapacity(download(job, manifest, account, heard))));
  if (end.succeeded()) co_return end.value() ? DownloadEnd::complete : DownloadEnd::unchanged;
  auto reason = reasonFor(end.failure(), manifest.succeeded() ? Host::storage : Host::service);
  // A connection can fall silent with the network, or in a sleep, and be given up only after it is back.
  const bool outlivedBreak = breaks != breaks_ && network_.connected();
  if (reason && reason->state == State::interrupted && outlivedBreak) {
    *reason = {State::queued, reason->text};
  }
  const bool isFirstRefusal = reason && isOfItsOwn(reason->end) && !job.error;
  co_await vault_.run([&](OfflineVault& vault) {
    if (!reason) {
      vault.discardStaging(job.id, account);
      attempt([&] { vault.saveKept(account); });  // The program may be about to quit.
      return;
    }
    // Refused when the account has ended, but only after it discarded what was staged.
    attempt([&] {
      vault.stopDownload(job.id, reason->state, reason->text, account);
      // Otherwise the next start of the program would ask for it at once.
      if (isFirstRefusal) vault.keepJobs(account);
    });
  });
  co_return reason ? reason->end : DownloadEnd::other;
}

Task<DownloadRun::Manifest> DownloadRun::manifestFor(OfflineJob job, OfflineAccount account) {
  // Nobody need be asked for what there is no room for.
  if (job.state == State::paused) {
    co_await vault_.run([&](OfflineVault& vault) { vault.requireRoom(job.id, account); });
  }
  co_return co_await http_.fetchManifest(job.resource, account);
}

Task<bool> DownloadRun::download(OfflineJob job, Outcome<Manifest> fetched, OfflineAccount account,
                                 std::function<void()> heard) {
  const auto& manifest = fetched.value();
  const auto staging =
      co_await vault_.run([&](OfflineVault& vault) { return vault.beginDownload(job, *manifest, account); });
  if (!staging) co_return false;
  std::int64_t sealedBytes = 0;
  OfflineVault::JobUpdate completed{.completedAssets = 0, .completedBytes = 0};
  auto links = manifest;
  for (std::size_t i = 0; i < manifest->assets.size(); ++i) {
    const ContentAsset& asset = manifest->assets[i];
    co_await stopIfCancelled();
    const auto progress = progressOf(*staging, completed, heard);
    auto file = co_await outcome(http_.downloadAsset(links->assets[i], account, progress));
    if (i > 0 && ExpiredLink::is(file.failure())) {
      // On a slow line the links of a long document don't last until its end.
      const auto latest = co_await http_.fetchManifest(job.resource, account);
      if (hasSameFiles(*latest, *manifest)) links = latest;
      file = co_await outcome(http_.downloadAsset(links->assets[i], account, progress));
    }
    sealedBytes += co_await intake_.sealAsset(*staging, asset, file.value().path());
    ++*completed.completedAssets;
    *completed.completedBytes += asset.sizeBytes;
    co_await vault_.run([&](OfflineVault& vault) { vault.updateJob(job.id, completed, account); });
  }
  co_await stopIfCancelled();
  co_await vault_.run([&](OfflineVault& vault) { vault.finishDownload(*staging, sealedBytes); });
  co_return true;
}

/// Tells how far the asset after those `completed` has come.
ContentDownloadTransport::Progress DownloadRun::progressOf(const OfflineVault::Staging& staging,
                                                           const OfflineVault::JobUpdate& completed,
                                                           std::function<void()> heard) {
  return [heard = std::move(heard), &vault = vault_, id = staging.job.id, account = staging.account,
          assets = *completed.completedAssets, before = *completed.completedBytes](std::uint64_t arrived) {
    heard();
    const auto bytes = before + static_cast<std::int64_t>(arrived);
    spawn([&vault, id, account, assets, bytes]() -> Task<> {
      co_await vault.run([&](OfflineVault& opened) { opened.recordProgress(id, assets, bytes, account); });
    });
  };
}

}  // namespace velmor
