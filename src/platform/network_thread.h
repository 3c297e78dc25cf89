#pragma once

#include <gio/gio.h>

#include <memory>

#include "platform/gio.h"

namespace velmor {

/// The main loop of the one thread on which the HTTP library runs. Over HTTP/2 the library reads for as
/// long as data keeps arriving, which would stop the window for a quarter of a second at a time.
GMainContext* networkLoop();

/// Shares an object that only the network thread may use and release; any thread may hold it.
template <class T>
std::shared_ptr<T> onNetworkThread(std::unique_ptr<T> object) {
  return {object.release(), [](T* last) { runOn(networkLoop(), [last] { delete last; }); }};
}

}  // namespace velmor
