#include "desktop/pdf_window.h"

#include <optional>
#include <string_view>
#include <utility>

#include "core/outcome.h"
#include "desktop/page_view.h"
#include "desktop/pdf_viewer.h"
#include "desktop/printing.h"
#include "desktop/program_window.h"
#include "desktop/web_view.h"
#include "platform/plain_stream.h"

namespace velmor {
namespace {

constexpr auto kScheme = "velmor-preview";
constexpr auto kDocument = "velmor-preview://document/";
constexpr auto kType = "application/pdf";
constexpr std::string_view kMadeByViewer = "blob:webkit-pdfjs-viewer:";
constexpr auto kHiddenWorld = "velmor-preview";
constexpr auto kChannel = "viewer";
// A document that ends the viewer again so soon would do so every time.
constexpr std::chrono::minutes kBetweenRevivals{1};
constexpr int kWidth = 850;
constexpr int kHeight = 900;

/// A context whose private scheme gives this one document.
Ref<WebKitWebContext> contextFor(const std::shared_ptr<const Bytes>& document) {
  using Document = std::shared_ptr<const Bytes>;
  auto context = Ref<WebKitWebContext>::adopt(webkit_web_context_new());
  webkit_web_context_register_uri_scheme(
      context.get(), kScheme,
      [](WebKitURISchemeRequest* request, gpointer data) {
        const auto& bytes = *static_cast<Document*>(data);
        SchemeRequest(request).finish(plainStream(bytes), static_cast<std::int64_t>(bytes->size()), kType,
                                      {{"Content-Type", kType}});
      },
      new Document(document), [](gpointer data) { delete static_cast<Document*>(data); });
  return context;
}

/// Tells of each entry in a form, and when the viewer begins to write them or to draw pages for the printer.
constexpr auto kViewerScript = R"(
  const tell = (what) => webkit.messageHandlers.viewer.postMessage(what);
  addEventListener("input", ({target}) => { if (target.closest("#viewer")) tell("entry"); }, true);
  addEventListener("velmor-writing", () => tell("writing"));
  // Another one follows when they are ready.
  addEventListener("beforeprint", ({detail}) => { if (detail === "custom") tell("printing"); });
)";

Ref<WebKitUserContentManager> contentForViewer() {
  auto content = Ref<WebKitUserContentManager>::adopt(webkit_user_content_manager_new());
  webkit_user_content_manager_register_script_message_handler(content.get(), kChannel, kHiddenWorld);
  const Owned<WebKitUserScript, webkit_user_script_unref> script(webkit_user_script_new_for_world(
      kViewerScript, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START,
      kHiddenWorld, kPdfViewer, nullptr));
  webkit_user_content_manager_add_script(content.get(), script.get());
  return content;
}

/// Where there is room for the document: if not in the folder, then in memory.
std::filesystem::path roomFor(const Bytes& document, const std::filesystem::path& folder) {
  const bool fits = attempt([&] { const TransitFile room(folder, "room-", Bytes(document.size())); });
  return fits ? folder : g_get_user_runtime_dir();
}

GtkWidget* newWindow(const std::string& title, GtkWidget* view) {
  gtk_widget_set_size_request(view, 1, 1);
  gtk_widget_set_vexpand(view, TRUE);
  GtkWidget* window = programWindow(title.c_str(), {view});
  gtk_window_set_default_size(GTK_WINDOW(window), kWidth, kHeight);
  keepFromMinimizing(window);
  return window;
}

}  // namespace

PdfWindow::PdfWindow(Setup setup)
    : setup_(std::move(setup)),
      session_(Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral())),
      content_(contentForViewer()),
      view_(makeWebView("web-context", contextFor(setup_.document).get(), "network-session", session_.get(),
                        "user-content-manager", content_.get())),
      window_(Ref<GtkWidget>::keep(newWindow(setup_.title, GTK_WIDGET(view_.get())))) {
  leaveOutDeadItems(view_.get());
  connectSignals();
  webkit_web_view_load_uri(view_.get(), kDocument);
  gtk_window_present(window());
  // Not before: a window that has a focus when it appears is none for a screen reader.
  gtk_widget_grab_focus(GTK_WIDGET(view_.get()));
}

PdfWindow::~PdfWindow() {
  signals_.clear();
  if (download_) webkit_download_cancel(download_.get());
  // Whoever pressed "Print" there would print from a view that is gone.
  closePrintDialogs(window());
  gtk_window_destroy(window());
  webkit_web_view_terminate_web_process(view_.get());
}

void PdfWindow::hide() const {
  closePrintDialogs(window());
  gtk_widget_set_visible(window_.get(), FALSE);
}

void PdfWindow::connectSignals() {
  using View = WebKitWebView;
  signals_.on<gboolean(View*, WebKitPolicyDecision*, WebKitPolicyDecisionType)>(
      view_.get(), "decide-policy",
      [this](auto*, auto* decision, auto type) { return decide(decision, type); });
  signals_.on<void(View*, WebKitLoadEvent)>(view_.get(), "load-changed", [](auto* view, auto event) {
    // The viewer is a frame, and until somebody clicks there the page around it gets the keys.
    constexpr auto kFocus = "document.querySelector('iframe')?.focus()";
    if (event == WEBKIT_LOAD_FINISHED) {
      webkit_web_view_evaluate_javascript(view, kFocus, -1, nullptr, nullptr, nullptr, nullptr, nullptr);
    }
  });
  signals_.on<gboolean(View*, WebKitContextMenu*, WebKitHitTestResult*)>(
      view_.get(), "context-menu", [this](auto*, auto*, auto* place) {
        const char* link = webkit_hit_test_result_get_link_uri(place);
        linkInMenu_ = link ? link : "";
        return FALSE;
      });
  // A document that has something to say can do so on its pages.
  signals_.on<gboolean(View*, WebKitScriptDialog*)>(view_.get(), "script-dialog",
                                                    [](auto&&...) { return TRUE; });
  // Another file would take the document's place under its name.
  signals_.on<gboolean(View*, WebKitFileChooserRequest*)>(view_.get(), "run-file-chooser",
                                                          [](auto*, auto* request) {
                                                            webkit_file_chooser_request_cancel(request);
                                                            return TRUE;
                                                          });
  signals_.on<void(WebKitUserContentManager*, JSCValue*)>(
      content_.get(), (std::string("script-message-received::") + kChannel).c_str(),
      [this](auto*, JSCValue* what) { heard(GText(jsc_value_to_string(what)).get()); });
  signals_.on<void(View*, WebKitWebProcessTerminationReason)>(view_.get(), "web-process-terminated",
                                                              [this](auto&&...) { viewerDied(); });
  signals_.on<void(WebKitNetworkSession*, WebKitDownload*)>(session_.get(), "download-started",
                                                            [this](auto*, auto* begun) { download(begun); });
  signals_.on<gboolean(GtkWindow*)>(window_.get(), "close-request", [this](auto*) {
    setup_.onClose();
    return TRUE;
  });
}

void PdfWindow::heard(std::string_view what) {
  if (what == "writing") {
    written_ = entries_;
  } else if (what == "printing") {
    awaitPrint(view_.get());
  } else {
    ++entries_;
    setup_.onInput();
  }
}

void PdfWindow::viewerDied() {
  const auto now = Clock::system().now();
  const auto last = std::exchange(lastDeath_, now);
  const bool comesBack = !last || now - *last >= kBetweenRevivals;
  if (comesBack) webkit_web_view_load_uri(view_.get(), kDocument);
  setup_.onCrash(comesBack);
}

gboolean PdfWindow::decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
  auto* action =
      webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
  const std::string url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  if (url == kDocument) return FALSE;
  if (url.starts_with(kMadeByViewer)) {
    webkit_policy_decision_download(decision);
    return TRUE;
  }
  const bool isLink =
      webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
  // A script can click, too. A choice in the menu of a link comes without a gesture, and counts once.
  const bool isMeant = webkit_navigation_action_is_user_gesture(action) || url == linkInMenu_;
  if (isLink && isMeant) {
    linkInMenu_.clear();
    setup_.onLink(url);
  }
  webkit_policy_decision_ignore(decision);
  return TRUE;
}

/// The viewer's own button would write into the person's home folder without a word.
void PdfWindow::download(WebKitDownload* download) {
  const std::string_view url = webkit_uri_request_get_uri(webkit_download_get_request(download));
  if (download_ || !url.starts_with(kMadeByViewer)) return webkit_download_cancel(download);
  download_ = Ref<WebKitDownload>::keep(download);
  // The person may have another disk, and is asked where to save it only once the viewer has written it.
  const TransitFile file(roomFor(*setup_.document, setup_.transitFolder), "velmor-share-");
  const auto attachment = std::make_shared<std::optional<std::string>>();  // Its name, if it is one.
  signals_.on<gboolean(WebKitDownload*, const char*)>(
      download, "decide-destination", [file, attachment](auto* begun, const char* name) {
        // The viewer knows a type only for its own copy of the document.
        const char* type = webkit_uri_response_get_mime_type(webkit_download_get_response(begun));
        if (g_strcmp0(type, kType) != 0) *attachment = name;
        webkit_download_set_destination(begun, file.path().c_str());
        return TRUE;
      });
  signals_.on<void(WebKitDownload*)>(
      download, "finished", [this, file, attachment, entries = written_](auto*) {
        download_ = {};
        *attachment ? setup_.onSaveAttachment(file, **attachment) : setup_.onSave(file, entries);
      });
}

}  // namespace velmor
