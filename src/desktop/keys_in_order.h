#pragma once

namespace velmor {

/// Makes each key wait until IBus has answered the one before it, in all windows. The IBus of Debian 12 lets
/// the next one overtake, and part of a password ends up in the field before. To be called once, after GTK
/// has begun.
void keepKeysInOrder();

}  // namespace velmor
