#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "app/desktop_root_controller.h"
#include "core/notifications.h"
#include "core/spawn.h"
#include "platform/gobject.h"
#include "settings/settings_controller.h"

namespace velmor {

/// The program's commands, as actions of the application: the menu and the keys of every window lead to them.
/// A command that can't be used now leaves its key to whatever has the focus.
class DesktopCommands {
 public:
  struct Collaborators {
    Ref<GtkApplication> application;
    DesktopRootController& root;
    Ref<GtkWindow> mainWindow;
    DesktopSettingsController& settings;
    const NetworkState& network;
    /// Whether people may look for newer web builds themselves.
    bool manualUpdates;
    std::function<bool(const std::string& url)> openOutside;
  };
  explicit DesktopCommands(Collaborators with);
  ~DesktopCommands();
  DesktopCommands(const DesktopCommands&) = delete;

 private:
  struct Command {
    const char* name;
    std::vector<const char*> keys;
    std::function<void()> run;
    std::function<bool()> isUsable = [] { return true; };
  };
  std::vector<Command> commands();
  /// For a command that brings another window to the front.
  std::function<void()> raises(std::function<void()> run);
  void add(const Command& command);
  void renew();

  bool isInMainWindow() const;
  void showAbout();

  const Collaborators with_;
  std::vector<std::pair<Ref<GSimpleAction>, std::function<bool()>>> actions_;
  std::vector<Observer> observers_;
  std::unique_ptr<Connection> activeWindow_, fullScreen_;
  Held<> raising_;
};

}  // namespace velmor
