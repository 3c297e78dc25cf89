#pragma once

#include <webkit/webkit.h>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// Ends with the first answer of the page's process, whatever it is; never while a script keeps that busy.
Task<> signOfLife(Ref<WebKitWebView> view);

}  // namespace velmor
