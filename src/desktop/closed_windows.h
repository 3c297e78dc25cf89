#pragma once

namespace velmor {

/// Gives back what closed windows took for drawing. The GTK of Debian 12 forgets it on Wayland, some ten
/// megabytes for each. To be called once, after GTK has begun.
void freeClosedWindows();

}  // namespace velmor
