#pragma once

#include <webkit/webkit.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/outcome.h"
#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// A request of the page for an address of a private scheme. It must be answered once, now or later;
/// answering a page that has gone is harmless.
class SchemeRequest {
 public:
  explicit SchemeRequest(WebKitURISchemeRequest* request)
      : request_(Ref<WebKitURISchemeRequest>::keep(request)) {}

  std::string url() const { return webkit_uri_scheme_request_get_uri(request_.get()); }
  std::string method() const { return webkit_uri_scheme_request_get_http_method(request_.get()); }

  using Headers = std::vector<std::pair<std::string, std::string>>;
  /// `headers` name the type as well: scripts see only those.
  void finish(const Ref<GInputStream>& body, std::int64_t length, const std::string& mimeType,
              const Headers& headers) const;
  void fail(const std::string& text) const;

 private:
  Ref<WebKitURISchemeRequest> request_;
};

/// For a view that neither opens windows nor saves files: takes out of its menus what would.
void leaveOutDeadItems(WebKitWebView* view);

/// The web view of the main window: one page of a private scheme, with scripts of ours and one channel for
/// its requests. What it calls is set once, before the first load, and ends with this object.
class PageView {
 public:
  struct Script {
    std::string source;
    /// In a world that the page's own scripts cannot reach.
    bool hidden = false;
  };
  using Answer = std::function<void(const Outcome<std::string>&)>;

  struct Setup {
    Ref<WebKitNetworkSession> session;
    std::string origin;  // "scheme://host": only this origin gets the scripts
    std::vector<std::pair<std::string, std::function<void(SchemeRequest)>>> schemes;
    std::vector<Script> scripts;
    std::string channel;
    /// A text from the hidden script. The answer may come later. It always arrives there as an error, with
    /// "value " or "error " before its text.
    std::function<void(std::string, Answer)> onMessage;
    /// A status line of the page says something new.
    std::function<void(const std::string&)> onStatus;
    /// Whether the view may go to the address; `clicked` tells a link that a person followed.
    std::function<bool(const std::string& url, bool clicked)> mayNavigate;
    /// A new document has replaced the old one.
    std::function<void()> onDocument;
    /// The page's process has ended by itself.
    std::function<void()> onCrash;
  };

  explicit PageView(Setup setup);
  ~PageView();
  PageView(const PageView&) = delete;

  GtkWidget* widget() const { return GTK_WIDGET(view_.get()); }
  WebKitWebView* view() const { return view_.get(); }

  /// Empty before the first load and after a crash.
  std::string url() const;
  void load(const std::string& url);
  /// For a person who wants to get there. A page that doesn't answer may be at work, or wait for them: it
  /// ends only if they agree, because what they typed there goes with it.
  void leaveFor(const std::string& url);
  /// Runs a script in the page's own world; its result and its errors are dropped.
  void run(const std::string& script) const;
  /// The same for one that uses `await`. Ends with it, or with the page's process.
  Task<> runToEnd(std::string script) const;
  /// Replaces the scripts from the next document on.
  void setScripts(const std::vector<Script>& scripts);

 private:
  void connectSignals();

  std::shared_ptr<const Setup> setup_;
  Ref<WebKitUserContentManager> content_;
  std::vector<Owned<WebKitUserScript, webkit_user_script_unref>> scripts_;
  Ref<WebKitWebView> view_;
  bool endsProcess_ = false;
  Held<> leaving_;
  Connections signals_;
};

}  // namespace velmor
