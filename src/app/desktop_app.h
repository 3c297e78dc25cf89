#pragma once

#include <adwaita.h>

#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/desktop_commands.h"
#include "app/desktop_lifecycle.h"
#include "app/desktop_root_controller.h"
#include "app/instance_lock.h"
#include "app/main_window.h"
#include "app/menu_bar.h"
#include "app/services.h"
#include "app/surroundings.h"
#include "bridge/page_host.h"
#include "platform/gobject.h"

namespace velmor {

/// The running program: answers the desktop's calls to start, show, open an address and quit, and hands each
/// to the service that owns it. A second launch reaches the first through the session bus.
class DesktopApp : public PageHost {
 public:
  explicit DesktopApp(Surroundings surroundings);
  ~DesktopApp() override;

  /// Returns the exit code once the person has quit.
  int run(int count, char** arguments);
  /// The same for a whole process, which ends at once: threads are still at work and would meet a program
  /// half taken apart. A launch that came during the farewell gets a run of its own.
  [[noreturn]] void runProcess(int count, char** arguments);

  /// Built at the start.
  Services& services() { return *services_; }

  bool isActive() const override { return active_ == true; }
  Ref<GtkWindow> window() const override { return Ref<GtkWindow>::keep(window_->window()); }
  void followSession() override;
  bool openAccount(const std::optional<std::string>& section,
                   const NativeAuthSessionFence::Authorization& session) override;
  Task<bool> closeUnsaved() override { co_return co_await services_->content.files.closeUnsaved(); }
  bool openOutside(const std::string& url) override { return surroundings_.openOutside(url); }
  void openResearch(const std::string& url, const OfflineAccount& account) override {
    services_->browser.open(url, account);
  }

 private:
  void renewApplication(GApplicationFlags launches);
  void connectSignals();
  /// Takes the data folder, or gives why the program can't work here.
  std::optional<std::string> obstacle();
  void showObstacle(const std::string& reason);
  void start();
  void launched(std::vector<std::string> addresses);
  void showWindow();
  void browserSignedOut(const std::string& address);
  bool open(const std::string& address);
  void noteActivity();
  /// For the person, who may still want to save something.
  void askAndQuit();
  void quit();
  void endWork();
  Task<> finish();

  Surroundings surroundings_;
  Ref<GtkApplication> application_;
  std::optional<InstanceLock> lock_;
  /// Found out while the program does other things; "Retry" finds out anew.
  std::future<std::optional<std::string>> webObstacle_;
  /// Until the services have it.
  std::optional<Preferences> preferences_;
  std::unique_ptr<Services> services_;
  std::shared_ptr<DesktopRootController> root_;
  std::unique_ptr<MainWindow> window_;
  std::unique_ptr<MenuBar> menu_;
  std::unique_ptr<DesktopCommands> commands_;
  std::unique_ptr<DesktopLifecycle> lifecycle_;
  std::unique_ptr<Connection> windows_;
  std::vector<guint> signals_;
  std::optional<bool> active_;  // As last told; none before the first time.
  Held<> activity_;
  Held<> asking_;
  bool quitting_ = false;
  /// Another run has taken over this one's launch, at another screen. This one only says so.
  bool isElsewhere_ = false;
  /// The addresses of the launches that met an obstacle.
  std::vector<std::string> unopened_;
  /// The addresses of the launches that came while quitting.
  std::optional<std::vector<std::string>> nextLaunch_;
};

}  // namespace velmor
