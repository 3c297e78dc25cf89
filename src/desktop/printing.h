#pragma once

#include <webkit/webkit.h>

namespace velmor {

/// Lets the page print only while the person uses its window, and not again and again: a page can open the
/// print dialog by itself.
void printOnlyForThePerson(WebKitWebView* view);

/// Whether a page of the view's session has its print dialog open.
bool isPrinting(WebKitWebView* view);

/// To be called when the program quits. The library waits for the answer to each print dialog in a main loop
/// inside of ours, which could not end before.
void closePrintDialogs();

}  // namespace velmor
