#pragma once

#include <webkit/webkit.h>

#include <string>

#include "platform/gobject.h"
#include "support/in_page.h"
#include "support/loop.h"

namespace velmor::test {

/// The library's viewer of PDF documents in a web view that has just begun to load one.
class PdfViewer {
 public:
  explicit PdfViewer(WebKitWebView* view) : view_(view) {
    constexpr auto kListen = R"(
      // What is said to the viewer's frame before it listens is lost.
      if (parent === window) {
        window.viewerListens = new Promise((done) => addEventListener('message', done, {once: true}));
      } else {
        addEventListener('message', ({data}) => {
          const isKey = data === 'Ctrl+F';
          if (isKey) dispatchEvent(new KeyboardEvent('keydown', {ctrlKey: true, keyCode: 70}));
          const found = document.querySelector(isKey ? '#findbar:not(.hidden)' : data);
          parent.postMessage(found !== null, '*');
          found?.click();
        });
        parent.postMessage('listens', '*');
      })";
    const Owned<WebKitUserScript, webkit_user_script_unref> script(
        webkit_user_script_new(kListen, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr));
    webkit_user_content_manager_add_script(webkit_web_view_get_user_content_manager(view), script.get());
  }

  /// As a person does: only then may the viewer open anything.
  void click(const std::string& selector) const {
    bool clicked = false;
    runUntil([&] { return clicked = clicked || clickIfThere(selector); });
  }
  /// Whether it was there.
  bool clickIfThere(const std::string& selector) const {
    runUntil([&] { return !webkit_web_view_is_loading(view_); });
    const auto ask =
        "await viewerListens;"
        "return await new Promise((done) => {"
        "  addEventListener('message', ({data}) => done(data), {once: true});"
        "  frames[0].postMessage('" +
        selector + "', '*');})";
    return inPage(GTK_WIDGET(view_), ask) == "true";
  }
  /// Whether the document of `pdfTakingOver` has run its script.
  bool isTakenOver() const {
    click(".textLayer .endOfContent");  // By then all is drawn.
    return clickIfThere("#taken");
  }
  /// Waits until the key has opened the search.
  void pressFind() const { click("Ctrl+F"); }
  void pressSave() const { click("#download, #downloadButton"); }  // By version of the viewer.

 private:
  WebKitWebView* view_;
};

}  // namespace velmor::test
