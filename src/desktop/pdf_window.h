#pragma once

#include <webkit/webkit.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/bytes.h"
#include "core/clock.h"
#include "platform/gobject.h"
#include "platform/transit_file.h"

namespace velmor {

/// Shows a PDF document in a window of its own, which closes with this object. Nothing but the document loads
/// there, and no script of it can open anything.
class PdfWindow {
 public:
  struct Setup {
    std::string title;
    std::shared_ptr<const Bytes> document;
    std::filesystem::path transitFolder;
    /// The person wants to keep the document, which this file has with the first `entries` of what they
    /// filled in. It is missing if the viewer could not write it, and empty if the document can't take that.
    std::function<void(const TransitFile&, int entries)> onSave;
    /// The same for a file of that name which is attached to the document.
    std::function<void(const TransitFile&, const std::string& name)> onSaveAttachment;
    /// The person fills in a form in the document.
    std::function<void()> onInput;
    /// The viewer has crashed, and all that was filled in is lost. It shows the document again unless it
    /// crashes too often.
    std::function<void(bool comesBack)> onCrash;
    /// The person followed a link.
    std::function<void(const std::string& url)> onLink;
    /// The person wants it gone; it stays until this object goes away.
    std::function<void()> onClose;
  };

  explicit PdfWindow(Setup setup);
  ~PdfWindow();
  PdfWindow(const PdfWindow&) = delete;

  /// Takes it from the screen, with its print dialog, while something of it is still being printed.
  void hide() const;

  /// How often the person has filled in something.
  int entries() const { return entries_; }

  GtkWindow* window() const { return GTK_WINDOW(window_.get()); }
  WebKitWebView* view() const { return view_.get(); }

 private:
  void connectSignals();
  void heard(std::string_view what);
  void viewerDied();
  gboolean decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
  void download(WebKitDownload* download);

  const Setup setup_;
  Ref<WebKitNetworkSession> session_;
  Ref<WebKitUserContentManager> content_;
  Ref<WebKitWebView> view_;
  Ref<GtkWidget> window_;
  Ref<WebKitDownload> download_;
  int entries_ = 0;
  /// How many of them there were when the viewer last began to write them.
  int written_ = 0;
  std::optional<Clock::Instant> lastDeath_;
  /// Whose menu the person opened last, until they follow one.
  std::string linkInMenu_;
  Connections signals_;
};

}  // namespace velmor
