#include "desktop/pdf_viewer.h"

#include "platform/gobject.h"

namespace velmor {
namespace {

constexpr auto kHiddenTools =
    "#editorModeButtons, #editorModeSeparator, #secondaryOpenFile { display: none !important; }";

constexpr auto kSettings = R"(
  addEventListener('webviewerloaded', ({detail: {source: viewer}}) => {
    // It would make functions of what a document says about its fonts, and that can be any script.
    viewer.PDFViewerApplicationOptions.set('isEvalSupported', false);
    const app = viewer.PDFViewerApplication;
    app.initializedPromise.then(() => {
      const files = app.downloadManager;
      // It would show an attached PDF in another window, and none may open. So that is saved as all others are.
      files.openOrDownloadData = (data, name) => files.downloadData(data, name, '');
      // When it can't write what was filled in, it would save the document without that.
      const {download} = app;
      app.download = () =>
        app._saveInProgress ? files.downloadData('', 'unwritten.pdf', 'application/pdf') : download.call(app);
      // What is filled in while a long document is being written is not in it.
      const {save} = app;
      app.save = (options) => {
        if (!app._saveInProgress) dispatchEvent(new Event('velmor-writing'));
        return save.call(app, options);
      };
      // The Tab key would lead to the frame around a link first, where the Enter key does nothing.
      app.eventBus.on('annotationlayerrendered', ({source: {div}}) => {
        for (const frame of div.querySelectorAll('.linkAnnotation')) frame.removeAttribute('tabindex');
      });
    });
  });
  // A script of the document could show one dialog after the other. By itself it may open only the first, as
  // receipts do that print as they open.
  let hasAsked = false;
  addEventListener('updatefromsandbox', (event) => {
    if (!['SaveAs', 'print'].includes(event.detail.command) || navigator.userActivation.isActive) return;
    if (hasAsked) event.stopImmediatePropagation();
    hasAsked = true;
  }, true);
  // The library keeps Ctrl+F for a program with a search of its own.
  addEventListener('keydown', () => { PDFViewerApplication.supportsIntegratedFind = false; }, true);
)";

bool showsPdf(WebKitWebView* view) {
  auto* page = webkit_web_view_get_main_resource(view);
  auto* response = page ? webkit_web_resource_get_response(page) : nullptr;
  return response && g_strcmp0(webkit_uri_response_get_mime_type(response), "application/pdf") == 0;
}

}  // namespace

void preparePdfViewer(WebKitUserContentManager* content) {
  constexpr auto kPrepared = "velmor-pdf-viewer";
  if (g_object_get_data(G_OBJECT(content), kPrepared)) return;  // Tabs share theirs.
  g_object_set_data(G_OBJECT(content), kPrepared, content);

  const Owned<WebKitUserStyleSheet, webkit_user_style_sheet_unref> sheet(
      webkit_user_style_sheet_new(kHiddenTools, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES,
                                  WEBKIT_USER_STYLE_LEVEL_USER, kPdfViewer, nullptr));
  webkit_user_content_manager_add_style_sheet(content, sheet.get());
  const Owned<WebKitUserScript, webkit_user_script_unref> script(
      webkit_user_script_new(kSettings, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES,
                             WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, kPdfViewer, nullptr));
  webkit_user_content_manager_add_script(content, script.get());
}

void leaveOutReloadOfPdfs(WebKitWebView* view) {
  connect<gboolean(WebKitWebView*, WebKitContextMenu*, WebKitHitTestResult*)>(
      view, "context-menu", [](WebKitWebView* shown, WebKitContextMenu* menu, auto*) -> gboolean {
        for (guint at = showsPdf(shown) ? webkit_context_menu_get_n_items(menu) : 0; at-- > 0;) {
          auto* item = webkit_context_menu_get_item_at_position(menu, at);
          const auto action = webkit_context_menu_item_get_stock_action(item);
          if (action == WEBKIT_CONTEXT_MENU_ACTION_RELOAD) webkit_context_menu_remove(menu, item);
        }
        return FALSE;
      });
}

}  // namespace velmor
