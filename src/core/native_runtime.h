#pragma once

#include <chrono>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/clock.h"
#include "core/json.h"
#include "core/url.h"

namespace velmor {

struct RuntimeReadinessChanged {
  bool ready;
};
/// An in-app link for the page: "id", "path", "source", "receivedAt".
struct DeepLinkArrived {
  Json link;
};
struct RuntimeLifecycleChanged {
  bool isActive;
};

/// Holds the links that reach the program until the page can take them, and knows whether the page is
/// ready and the program in front. Callable from any thread.
class NativeRuntime {
 public:
  explicit NativeRuntime(Clock& clock) : clock_(clock) {}

  /// Whether the link policy accepts the URL; an accepted one is announced, kept, or dropped as a repeat.
  bool open(const Url& url, const std::string& source = "appLink");

  /// Remembers the connection to an outside service that begins at the URL, if that names one.
  void beginConnection(const Url& url);
  /// Whether this session has begun the connection that the URL ends. Each is made once.
  bool endConnection(const Url& url);
  void forgetConnections();

  /// Gives the kept links when `ready`; otherwise a path to return to after a sign-in may be named.
  std::vector<Json> setReady(bool ready, const std::optional<std::string>& retryPath = {});
  std::vector<Json> drainLinks();
  void setRetryPath(const std::string& path);
  void routeAfterSignIn();
  void reset();
  void setForeground(bool active);

  bool isReady() const;
  bool isForeground() const;
  std::optional<std::string> currentRetryPath() const;

 private:
  void enqueue(const std::string& path, const std::string& source);
  /// Announces the link, once the lock is released, or keeps it for a page that is not ready.
  void deliver(Json link, std::unique_lock<std::mutex> lock);

  Clock& clock_;
  mutable std::mutex mutex_;
  bool ready_ = false;
  std::optional<std::string> retryPath_;
  std::vector<Json> pendingLinks_;
  std::unordered_map<std::string, Clock::Instant> recentLinks_;
  std::set<std::string> connections_;
  bool foreground_ = true;
};

}  // namespace velmor
