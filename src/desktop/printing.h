#pragma once

#include <webkit/webkit.h>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// Lets the page print only while the person uses its window, and not again and again: a page can open the
/// print dialog by itself.
void printOnlyForThePerson(WebKitWebView* view);

/// The page begins to prepare what it will print. Whoever uses its window now gets the dialog even if they
/// are elsewhere by then.
void awaitPrint(WebKitWebView* view);

/// Whether a page of the view's session has its print dialog open.
bool isPrinting(WebKitWebView* view);

/// Ends once nothing of the view's session is printed any more.
Task<> printed(Ref<WebKitWebView> view);

/// Those over one window, or all: when the program quits, because the library waits for the answer to each in
/// a main loop inside of ours, and when a session ends, because the next person could print from them.
void closePrintDialogs(GtkWindow* over = nullptr);

}  // namespace velmor
