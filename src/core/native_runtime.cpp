#include "core/native_runtime.h"

#include <utility>

#include "core/build_settings.h"
#include "core/dates.h"
#include "core/identifiers.h"
#include "core/native_link_policy.h"
#include "core/notifications.h"

namespace velmor {
namespace {

constexpr std::size_t kMaxPending = 32;
constexpr auto kRepeatWindow = std::chrono::seconds(3);

std::optional<std::string> acceptedPath(const std::string& path) {
  const auto url = Url::parse(std::string(build::kServiceOrigin) + path);
  return url ? NativeLinkPolicy::path(*url) : std::nullopt;
}

Json linkRecord(const std::string& path, const std::string& source, Clock::Date received) {
  return {{"id", newUuid()}, {"path", path}, {"source", source}, {"receivedAt", isoText(received)}};
}

}  // namespace

bool NativeRuntime::open(const Url& url, const std::string& source) {
  const auto path = NativeLinkPolicy::path(url);
  if (path) enqueue(*path, source);
  return path.has_value();
}

void NativeRuntime::enqueue(const std::string& path, const std::string& source) {
  std::unique_lock lock(mutex_);
  const auto now = clock_.now();
  std::erase_if(recentLinks_, [&](const auto& link) { return now - link.second >= kRepeatWindow; });
  if (!recentLinks_.emplace(path, now).second) return;
  deliver(linkRecord(path, source, clock_.date()), std::move(lock));
}

void NativeRuntime::deliver(Json link, std::unique_lock<std::mutex> lock) {
  if (ready_) {
    lock.unlock();
    notify(DeepLinkArrived{std::move(link)});
    return;
  }
  if (pendingLinks_.size() == kMaxPending) pendingLinks_.erase(pendingLinks_.begin());
  pendingLinks_.push_back(std::move(link));
}

void NativeRuntime::beginConnection(const Url& url) {
  const auto connection = NativeLinkPolicy::connection(url);
  const std::lock_guard lock(mutex_);
  if (connection) connections_.insert(*connection);
}

bool NativeRuntime::endConnection(const Url& url) {
  const auto connection = NativeLinkPolicy::connection(url);
  const std::lock_guard lock(mutex_);
  if (!connection || !connections_.contains(*connection)) return false;
  // Whoever has declined it by mistake can go back in the browser, and make it after all.
  if (NativeLinkPolicy::path(url)) connections_.erase(*connection);
  return true;
}

void NativeRuntime::forgetConnections() {
  const std::lock_guard lock(mutex_);
  connections_.clear();
}

std::vector<Json> NativeRuntime::setReady(bool ready, const std::optional<std::string>& retryPath) {
  auto candidate = retryPath ? acceptedPath(*retryPath) : std::nullopt;
  std::vector<Json> links;
  {
    const std::lock_guard lock(mutex_);
    ready_ = ready;
    if (ready) {
      retryPath_.reset();
      links = std::exchange(pendingLinks_, {});
    } else if (candidate) {
      retryPath_ = std::move(candidate);
    }
  }
  notify(RuntimeReadinessChanged{ready});
  return links;
}

std::vector<Json> NativeRuntime::drainLinks() {
  const std::lock_guard lock(mutex_);
  return ready_ ? std::exchange(pendingLinks_, {}) : std::vector<Json>();
}

void NativeRuntime::setRetryPath(const std::string& path) {
  auto accepted = acceptedPath(path);
  if (!accepted) return;
  const std::lock_guard lock(mutex_);
  retryPath_ = std::move(accepted);
}

void NativeRuntime::routeAfterSignIn() {
  std::unique_lock lock(mutex_);
  const auto target = pendingLinks_.empty() ? retryPath_.value_or("/ask")
                                            : pendingLinks_.back().at("path").get<std::string>();
  const auto returnPath = acceptedPath(target).value_or("/ask");
  const auto path = "/callback?" + queryText({{.name = "returnPath", .value = returnPath}});
  deliver(linkRecord(path, "nativeLogin", clock_.date()), std::move(lock));
}

void NativeRuntime::reset() {
  {
    const std::lock_guard lock(mutex_);
    ready_ = false;
    retryPath_.reset();
    pendingLinks_.clear();
    recentLinks_.clear();
    connections_.clear();
  }
  notify(RuntimeReadinessChanged{false});
}

void NativeRuntime::setForeground(bool active) {
  {
    const std::lock_guard lock(mutex_);
    foreground_ = active;
  }
  notify(RuntimeLifecycleChanged{active});
}

bool NativeRuntime::isReady() const {
  const std::lock_guard lock(mutex_);
  return ready_;
}

bool NativeRuntime::isForeground() const {
  const std::lock_guard lock(mutex_);
  return foreground_;
}

std::optional<std::string> NativeRuntime::currentRetryPath() const {
  const std::lock_guard lock(mutex_);
  return retryPath_;
}

}  // namespace velmor
