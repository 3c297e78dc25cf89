#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "auth/session_fence.h"
#include "bridge/desktop_bridge.h"
#include "bridge/plugins.h"
#include "core/notifications.h"
#include "desktop/desktop_preferences.h"
#include "desktop/page_view.h"
#include "updates/web_build.h"

namespace velmor {

/// The main window shows another page, or the page has another history.
struct ShownPageChanged {};

/// The web front-end running for one session, with its bridge. Both end with this object.
class AccountPage {
 public:
  struct Setup {
    DesktopBridge::Collaborators bridge;
    const DesktopPreferences& preferences;
    NativeAuthSessionFence::Authorization authorization;
    /// May still be under check while the page's process starts; no file is served before it has passed.
    Running<std::shared_ptr<const WebBuild>> build;
    /// The owner's own website data.
    Ref<WebKitNetworkSession> session;
    /// Answers a request for an address of `ContentURLRegistry`.
    std::function<void(const SchemeRequest&)> serveContent;
    /// A person followed a link that leaves the page.
    std::function<void(const std::string& url)> onOutsideLink;
    std::function<void()> onCrash;
  };

  explicit AccountPage(const Setup& setup);
  ~AccountPage();
  AccountPage(const AccountPage&) = delete;

  GtkWidget* widget() const { return view_->widget(); }
  const DesktopBridge& bridge() const { return *bridge_; }

  /// For a command of a person, who gets there even when the page hangs.
  void open(const std::string& path);
  /// Makes a request of the page, once it is back if it has given way to a document.
  void ask(const std::function<void()>& request);
  void applyAppearance();
  /// Tells the page that the program quits, and ends once it has put away what was typed there last.
  Task<> prepareToQuit() const;
  /// Moves through the page's history, but only to pages of the application. A document that took the page's
  /// place has no way back of its own.
  bool canNavigate(bool back) const;
  void navigate(bool back);

 private:
  WebKitBackForwardListItem* neighbour(bool back) const;

  const DesktopPreferences& preferences_;
  NativeRuntime& runtime_;
  std::shared_ptr<DesktopBridge> bridge_;
  std::unique_ptr<PageView> view_;
  Connections moves_;
  /// For when the page is ready again.
  std::function<void()> request_;
  Observer readiness_;
};

}  // namespace velmor
