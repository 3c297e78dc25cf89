#pragma once

#include <adwaita.h>

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/account_page.h"
#include "auth/auth_service.h"
#include "auth/authentication_presenter.h"
#include "auth/authentication_view.h"
#include "core/clock.h"
#include "core/notifications.h"
#include "core/spawn.h"
#include "desktop/website_data.h"
#include "updates/native_updates.h"

namespace velmor {

/// Decides what the main window holds: the sign-in form while nobody is signed in, the account's page, or the
/// reason why there is none. It follows the session by itself once `start` was called.
class DesktopRootController : public std::enable_shared_from_this<DesktopRootController> {
 public:
  struct Collaborators {
    NativeAuthService& auth;
    SignInServices& signIn;
    NativeAuthenticationPresenter& presenter;
    NativeAuthSessionFence& fence;
    MobileAccountCoordinator& accounts;
    NativeUpdates& updates;
    WebsiteData& websiteData;
    DesktopPreferences& appearance;
    Isolated<OfflineVault>& vault;
    WebSignIn& connections;
    const Plugins& plugins;
    NativeRuntime& runtime;
    PageHost& host;
    Clock& clock;
    std::function<void(const SchemeRequest&)> serveContent;
  };

  explicit DesktopRootController(Collaborators with);

  GtkWidget* widget() const { return GTK_WIDGET(slot_.get()); }
  void start();
  /// Ends once there is something to show.
  Task<> filled() const { co_await filled_.wait(); }
  /// To be awaited before `close`, but not for long: the page may hang.
  Task<> prepareToQuit() const;
  /// Takes the page down, so that nothing of it runs while the program ends.
  void close();

  /// Looks at the session again; `force` builds a new page even for the same session. A request made while
  /// another is served is acted on afterwards.
  void showCurrentSession(bool force);

  /// Whether a sheet over any window is where the person signs in again. The attempt has ended the session
  /// that the page was for, and whoever asked for that one now would take the sheet away.
  bool isSigningInElsewhere() const;
  bool servesCurrentAccount() const;
  bool canNavigate(bool back) const { return page_ && page_->canNavigate(back); }
  void navigate(bool back);
  /// For a link that waits: has the page come back if it has given way to a document.
  void returnToPage();
  /// Opens a page of the application, or the account window; others than those a menu offers are ignored.
  void open(const std::string& path);
  /// Has the page show the research runs.
  void showComputerUseTasks();
  void signOut();

 private:
  Task<> explainWait();
  Task<> follow();
  Task<> show(bool force);
  Task<> showPage(NativeAuthSessionFence::Authorization authorization);
  void showSignIn();
  void showError(const std::string& message);
  void setContent(GtkWidget* content);
  void pageCrashed();
  void outsideLink(const std::string& url);

  Collaborators with_;
  Ref<AdwBin> slot_;
  Completion<> filled_;
  std::vector<Observer> observers_;

  enum class Wish { none, look, rebuild };
  Wish wish_ = Wish::none;
  bool follows_ = false;
  Running<> following_;
  Running<> explaining_;

  std::unique_ptr<AccountPage> page_;
  std::unique_ptr<DesktopAuthenticationView> signIn_;
  std::deque<Clock::Instant> crashes_;
};

}  // namespace velmor
