#pragma once

namespace velmor {

/// Connections that exist by now lead nowhere: the computer has slept, or has another way to the outside.
/// `ConnectionsInDoubt` is told too.
struct ConnectionsLost {};

}  // namespace velmor
