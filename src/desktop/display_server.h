#pragma once

#include <sys/types.h>

namespace velmor {

/// The process that shows this program's windows; 0 if that can't be told, as over a network. Programs that
/// have the same one are on the same screen, whether they reach it through Wayland or X11.
pid_t displayServer();

}  // namespace velmor
