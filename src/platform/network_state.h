#pragma once

#include <memory>

#include "platform/gobject.h"

namespace velmor {

struct NetworkStateChanged {
  bool connected;
};

/// Connections that exist by now may lead nowhere: the network changed, the computer slept, or a server fell
/// silent.
struct ConnectionsInDoubt {};

/// Whether the network leads anywhere. By itself a switch, for whoever plays the network. Main loop only.
class NetworkState {
 public:
  explicit NetworkState(bool connected = true) : connected_(connected) {}
  virtual ~NetworkState() = default;
  NetworkState(const NetworkState&) = delete;

  bool connected() const { return connected_; }
  /// Announces a change with `NetworkStateChanged`.
  void set(bool connected);

 private:
  bool connected_;
};

/// The state that the system reports. It tells whether there is a route, not whether a server answers.
class SystemNetworkState : public NetworkState {
 public:
  SystemNetworkState();

 private:
  std::unique_ptr<Connection> changes_;
};

}  // namespace velmor
