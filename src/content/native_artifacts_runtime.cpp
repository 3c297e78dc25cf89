/*
 * Asks viewer endpoints for JSON and fetches artifacts through one transport per account session,
 * whose client keeps cookies. `prime` sends a request with the token through that transport, and
 * `resolve` lets the cache call `fetch`, which uses the same transport without a token. Both get
 * it from `transport`, which replaces `session_` when its account is no longer current. `resolve`
 * finally registers the cached asset and returns its address.
 */
#include "content/native_artifacts_runtime.h"

#include <chrono>
#include <utility>

#include "content/native_artifact_policy.h"
#include "core/offline_error.h"
#include "core/outcome.h"
#include "core/worker.h"
#include "platform/files.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kArtifact = "artifact";

/// Under which the vault keeps the artifact, for the rest of this minute.
ContentResource resourceOf(const Url& artifact, Clock::Date now) {
  // Whole minutes since the epoch serve as the revision: seconds 120 to 179 give 2, second 180
  // gives 3. So a link is looked up under a new revision once the minute turns, even if the last
  // fetch was a second ago.
  const auto minute = std::chrono::duration_cast<std::chrono::minutes>(now.time_since_epoch()).count();
  return {.kind = "caseIndex",
          .id = "artifact " + NativeArtifactPolicy::artifactKey(artifact),
          .revision = std::to_string(minute),
          .processingStatus = "ready",
          .requiredArtifactCounts = {{{kArtifact, 1}}}};
}

/// The object that the file holds; null for anything else.
Json objectIn(const std::filesystem::path& file) {
  // Only JSON errors become null, as do arrays and plain values. Failures to read the file pass
  // through to the caller.
  try {
    auto json = parseJson(textOf(readFile(file, NativeArtifactPolicy::kMaximumJSONBytes)));
    return json.is_object() ? json : nullptr;
  } catch (const Json::exception&) {
    return nullptr;
  }
}

Json answerOf(const Download& answer) {
  const auto type = answer.response.mimeType();
  const int status = answer.response.status;
  // The type matters only for a 200. A refusal may come as HTML, and should then still be reported
  // with its status.
  if (status == 200 && type != "application/json" && type != "text/json") {
    throw OfflineError::invalidAsset("The viewer endpoint did not return JSON.");
  }
  auto object = objectIn(answer.file.path());
  if (status != 200) {
    // Gives the error a body with a message even when the service sent no object.
    if (object.is_null()) object = {{"message", "The viewer request failed."}};
    throw NativeArtifactHTTPError(status, std::move(object));
  }
  if (object.is_null()) throw OfflineError::invalidAsset("The viewer endpoint did not return an object.");
  return object;
}

}  // namespace

void NativeArtifactsRuntime::reconcileAccount() {
  if (!session_ || attempt([&] { with_.accounts.ensureCurrent(session_->account); })) return;
  // Running downloads hold the transport through their own `shared_ptr`, so dropping the session
  // alone would not end them.
  session_->transport->invalidate();
  session_.reset();
}

NativeArtifactsRuntime::Transport NativeArtifactsRuntime::transport(const OfflineAccount& account) {
  // Comes first, so that an outdated account fails here and never gets a session. After
  // `reconcileAccount`, a session that is left belongs to a current account and can be reused with
  // its cookies.
  with_.accounts.ensureCurrent(account);
  reconcileAccount();
  if (!session_) {
    const HttpClient client(with_.route, HttpClient::Cookies::kept, with_.clock);
    session_ = {account, std::make_shared<BoundedDownloadTransport>(
                             client, with_.transitFolder, NativeArtifactPolicy::mimeLimits(), with_.clock)};
  }
  return session_->transport;
}

Task<Json> NativeArtifactsRuntime::prime(std::string path, OfflineAccount account) {
  const auto url = NativeArtifactPolicy::viewerURL(path, ContentHTTPConfiguration::load());
  co_return co_await whileCurrent(with_.accounts, account, askViewer(url.text(), account));
}

Task<Json> NativeArtifactsRuntime::askViewer(std::string url, OfflineAccount account) {
  const auto answer = co_await sendWithToken<Download>(
      {.url = url, .headers = {{"Accept", "application/json"}}}, with_.idToken,
      [&](HttpRequest signedIn) -> Task<Download> {
        // Looked up inside the callback, so it is the session's transport at the time of sending.
        // The local pointer keeps it alive if `session_` is reset during the download.
        const auto session = transport(account);
        co_return co_await session->download(std::move(signedIn), NativeArtifactPolicy::kMaximumJSONBytes);
      });
  co_return co_await onWorker([answer] { return answerOf(answer); });
}

Task<std::string> NativeArtifactsRuntime::resolve(std::string url, OfflineAccount account) {
  const auto artifact = NativeArtifactPolicy::artifactURL(url, ContentHTTPConfiguration::load());
  const auto readable =
      co_await with_.cache.asset(resourceOf(artifact, with_.clock.date()), {.id = kArtifact}, account,
                                 [this, artifact, account]() -> Task<AssetCache::Fetched> {
                                   co_return co_await fetch(artifact, account);
                                 });
  // The account may have changed while the cache was awaited; without this check its artifact
  // would still get an address.
  with_.accounts.ensureCurrent(account);
  co_return with_.urls.url(readable);
}

Task<AssetCache::Fetched> NativeArtifactsRuntime::fetch(Url artifact, OfflineAccount account) {
  const auto session = transport(account);
  const auto answer =
      co_await session->download({.url = artifact.text()}, NativeArtifactPolicy::downloadLimit(artifact));
  const int status = answer.response.status;
  // Kept apart from other failures, so that callers can tell refused access from an artifact that
  // cannot be had.
  if (status == 401 || status == 403) throw OfflineError::unauthorized();
  if (status != 200) throw OfflineError::invalidAsset("The artifact could not be fetched.");
  // The asset is recorded with the type found in the file, and below with the file's real size,
  // not with what the answer declared.
  const auto type = co_await onWorker([answer] {
    return NativeArtifactPolicy::validatedMIMEType(answer.file.path(), answer.response.mimeType());
  });
  co_return AssetCache::Fetched{
      answer.file,
      {.id = kArtifact,
       .role = kArtifact,
       .url = artifact.text(),
       .mimeType = type,
       .sizeBytes = static_cast<std::int64_t>(std::filesystem::file_size(answer.file.path()))}};
}

}  // namespace velmor
