#include "app/desktop_commands.h"

#include <adwaita.h>

#include <utility>

#include "app/after_menu.h"
#include "auth/session.h"
#include "core/build_settings.h"
#include "desktop/bring_to_front.h"

namespace velmor {

DesktopCommands::DesktopCommands(Collaborators with) : with_(std::move(with)) {
  for (const auto& command : commands()) add(command);
  if (with_.manualUpdates) {
    add({"updates", {}, raises([this] { with_.settings.checkForUpdates(); }), [this] {
           return with_.root.servesCurrentAccount() && with_.network.connected();
         }});
  }
  // Those of GTK's own windows.
  const char* const close[] = {"<Control>w", nullptr};
  gtk_application_set_accels_for_action(with_.application.get(), "window.close", close);
  const char* const minimize[] = {"<Control>m", nullptr};
  gtk_application_set_accels_for_action(with_.application.get(), "window.minimize", minimize);

  const auto renews = [this](const auto&) { renew(); };
  observers_.push_back(observe<SessionChanged>(renews));
  observers_.push_back(observe<SessionLocked>(renews));
  observers_.push_back(observe<MobileAccountChanged>(renews));
  observers_.push_back(observe<ShownPageChanged>(renews));
  observers_.push_back(observe<NetworkStateChanged>(renews));
  const auto renewsToo = [this](auto*, auto*) { renew(); };
  activeWindow_ =
      connectWhile<void(GObject*, GParamSpec*)>(with_.application.get(), "notify::active-window", renewsToo);
  fullScreen_ =
      connectWhile<void(GObject*, GParamSpec*)>(with_.mainWindow.get(), "notify::fullscreened", renewsToo);
  renew();
}

DesktopCommands::~DesktopCommands() {
  for (const auto& action : actions_) {
    g_action_map_remove_action(G_ACTION_MAP(with_.application.get()),
                               g_action_get_name(G_ACTION(action.first.get())));
  }
}

std::vector<DesktopCommands::Command> DesktopCommands::commands() {
  const auto servesAccount = [this] { return with_.root.servesCurrentAccount(); };
  const auto opens = [this](const char* path) { return [this, path] { with_.root.open(path); }; };
  const auto website = [this](const char* path) {
    return raises([this, path] { with_.openOutside(std::string(build::kWebsiteOrigin) + path); });
  };
  const auto moves = [this](bool back) { return [this, back] { with_.root.navigate(back); }; };
  const auto canMove = [this](bool back) {
    return [this, back] { return isInMainWindow() && with_.root.canNavigate(back); };
  };
  const auto canFill = [this](bool screen) {
    return [this, screen] {
      return isInMainWindow() && (gtk_window_is_fullscreen(with_.mainWindow.get()) == FALSE) == screen;
    };
  };
  return {
      {"about", {}, [this] { showAbout(); }},
      {"settings", {"<Control>comma"}, raises([this] { with_.settings.show(); })},
      {"account", {}, opens("/account"), servesAccount},
      {"billing", {}, opens("/subscriptions"), servesAccount},
      {"downloads", {}, opens("/downloads"), servesAccount},
      {"fullScreen", {"F11"}, [this] { gtk_window_fullscreen(with_.mainWindow.get()); }, canFill(true)},
      {"exitFullScreen",
       {"F11"},
       [this] { gtk_window_unfullscreen(with_.mainWindow.get()); },
       canFill(false)},
      {"goBack", {"<Control>bracketleft", "<Alt>Left"}, moves(true), canMove(true)},
      {"goForward", {"<Control>bracketright", "<Alt>Right"}, moves(false), canMove(false)},
      {"computerUseTasks",
       {"<Control><Shift>s"},
       [this] { with_.root.showComputerUseTasks(); },
       servesAccount},
      {"connection",
       {},
       raises([this] { with_.settings.show(settings_sections::kConnections); }),
       servesAccount},
      {"mainWindow", {}, [this] { bringToFront(with_.mainWindow.get()); }},
      {"helpPage", {}, website("/")},
      {"privacy", {}, website("/legal/privacy-policy")},
      {"terms", {}, website("/legal/service-terms")},
  };
}

std::function<void()> DesktopCommands::raises(std::function<void()> run) {
  return [this, run = std::move(run)] { raising_ = afterMenu(run); };
}

void DesktopCommands::add(const Command& command) {
  const auto action = Ref<GSimpleAction>::adopt(g_simple_action_new(command.name, nullptr));
  connect<void(GSimpleAction*, GVariant*)>(action.get(), "activate",
                                           [run = command.run](auto*, auto*) { run(); });
  g_action_map_add_action(G_ACTION_MAP(with_.application.get()), G_ACTION(action.get()));
  auto keys = command.keys;
  keys.push_back(nullptr);
  gtk_application_set_accels_for_action(with_.application.get(), (std::string("app.") + command.name).c_str(),
                                        keys.data());
  actions_.emplace_back(action, command.isUsable);
}

void DesktopCommands::renew() {
  for (const auto& [action, isUsable] : actions_)
    g_simple_action_set_enabled(action.get(), isUsable() ? TRUE : FALSE);
}

/// Not whether the window is active, which ends with every menu that opens.
bool DesktopCommands::isInMainWindow() const {
  return gtk_application_get_active_window(with_.application.get()) == with_.mainWindow.get();
}

void DesktopCommands::showAbout() {
  const std::string version(build::kVersion);
  auto* application = with_.application.get();
  // Without its application the program's keys would do nothing there.
  adw_show_about_window(gtk_application_get_active_window(application), "application", application,
                        "application-name", "Velmor.Law", "application-icon", "AuthBrand-symbolic", "version",
                        version.c_str(), nullptr);
}

}  // namespace velmor
