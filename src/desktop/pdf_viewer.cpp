#include "desktop/pdf_viewer.h"

#include "platform/gobject.h"

namespace velmor {

void leaveOutDrawingTools(WebKitUserContentManager* content) {
  constexpr auto kTools = "#editorModeButtons, #editorModeSeparator { display: none !important; }";
  const Owned<WebKitUserStyleSheet, webkit_user_style_sheet_unref> sheet(webkit_user_style_sheet_new(
      kTools, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_STYLE_LEVEL_USER, kPdfViewer, nullptr));
  webkit_user_content_manager_add_style_sheet(content, sheet.get());
}

void letPdfViewerFind(WebKitUserContentManager* content) {
  constexpr auto kFinds =
      "addEventListener('keydown', () => { PDFViewerApplication.supportsIntegratedFind = false; }, true);";
  const Owned<WebKitUserScript, webkit_user_script_unref> script(
      webkit_user_script_new(kFinds, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES,
                             WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, kPdfViewer, nullptr));
  webkit_user_content_manager_add_script(content, script.get());
}

}  // namespace velmor
