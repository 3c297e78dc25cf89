#pragma once

#include <webkit/webkit.h>

namespace velmor {

/// Where the library's viewer of PDF documents runs, for scripts and styles of ours.
inline constexpr const char* kPdfViewer[] = {"webkit-pdfjs-viewer://*/*", nullptr};

/// Makes the library's viewer fit for documents from anywhere, in all views with this manager: their scripts
/// reach nothing but their own forms, an attached PDF downloads like any other file, and Ctrl+F searches. A
/// form downloads as an empty file if what was filled in can't be written. The event "velmor-writing" in the
/// viewer's frame tells when that begins.
/// Gone are the tools with which a person could write and draw on the pages, because nothing would keep that,
/// and the one that opens another file in the document's place. The fields of a form stay.
void preparePdfViewer(WebKitUserContentManager* content);

/// From the menu, because the viewer is a frame, and would come back without the document.
void leaveOutReloadOfPdfs(WebKitWebView* view);

}  // namespace velmor
