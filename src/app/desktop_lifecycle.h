#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "auth/auth_service.h"
#include "core/clock.h"
#include "core/growing_pause.h"
#include "core/notifications.h"
#include "core/spawn.h"
#include "platform/network_state.h"
#include "updates/native_updates.h"

namespace velmor {

/// Reacts to what happens around the program rather than in the page: the network, sleeping and waking, time
/// passing. Keeps the session and what hangs on it fresh, one refresh at a time.
class DesktopLifecycle {
 public:
  struct Collaborators {
    NativeAuthService& auth;
    NativeUpdates& updates;
    NetworkState& network;
    /// Whether the session must be left alone, because the person is just about to replace it.
    std::function<bool()> isSigningIn = [] { return false; };
    /// Brings up to date what needs a session with a network.
    AsyncFunction<void()> refreshContent;
    Clock& clock;
  };

  explicit DesktopLifecycle(Collaborators with) : with_(std::move(with)) {}

  void start();
  /// Starts a refresh unless one runs or the network is away; a request meanwhile is dropped. While the
  /// session is out of reach, it starts others by itself.
  void requestRefresh();

 private:
  void networkChanged(bool connected);
  void sessionOutOfReach();
  Task<> refreshRegularly();
  /// Also in place of one that runs.
  void startRefresh();
  void refresh();
  void tryAgain();

  Collaborators with_;
  std::vector<Observer> observers_;
  Held<> configuring_;
  Held<> timer_;
  Held<> refresh_;
  Held<> next_;
  GrowingPause pause_{std::chrono::seconds(2), std::chrono::seconds(30)};
};

}  // namespace velmor
