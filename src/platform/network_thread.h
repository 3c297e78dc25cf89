#pragma once

#include <gio/gio.h>

#include <memory>

#include "platform/gio.h"

namespace velmor {

/// The main loop of the one thread on which the HTTP library runs, so that no fast transfer stops the window.
GMainContext* networkLoop();

/// Shares an object that only the network thread may use and release; any thread may hold it.
template <class T>
std::shared_ptr<T> onNetworkThread(std::unique_ptr<T> object) {
  return {object.release(), [](T* last) { runOn(networkLoop(), [last] { delete last; }); }};
}

}  // namespace velmor
