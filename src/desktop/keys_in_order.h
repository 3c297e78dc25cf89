#pragma once

namespace velmor {

/// Makes what is typed in any window of the program arrive in its order, also through the IBus of Debian 12.
/// To be called once, after GTK has begun.
void keepKeysInOrder();

}  // namespace velmor
