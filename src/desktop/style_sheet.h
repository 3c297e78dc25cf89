#pragma once

namespace velmor {

/// Gives all windows the program's own style and icons, in the colours of the desktop's light or dark
/// appearance.
/// To be called before the first widget that uses it; more calls do no harm.
void useStyleSheet();

}  // namespace velmor
