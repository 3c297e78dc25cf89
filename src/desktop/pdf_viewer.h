#pragma once

#include <webkit/webkit.h>

namespace velmor {

/// Where the library's viewer of PDF documents runs, for scripts and styles of ours.
inline constexpr const char* kPdfViewer[] = {"webkit-pdfjs-viewer://*/*", nullptr};

/// Takes the tools out of the library's viewer of PDF documents with which a person could write and draw on
/// the pages: nothing would keep that. The fields of a form stay. For all views with this manager.
void leaveOutDrawingTools(WebKitUserContentManager* content);

/// Has Ctrl+F open the viewer's own search. The library keeps the key for a program with another one.
void letPdfViewerFind(WebKitUserContentManager* content);

}  // namespace velmor
