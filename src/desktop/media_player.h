#pragma once

#include <gio/gio.h>

#include <functional>
#include <string>
#include <vector>

#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// Shows the desktop that something is played, for as long as this lives, so that its media keys and its
/// display of what is playing reach the program. Where there is no session bus nothing happens. Main loop
/// only.
class MediaPlayer {
 public:
  struct Setup {
    std::string applicationId;
    /// Everybody on the desktop can read it, also while the screen is locked.
    std::string title;
    double rate = 1;
    std::function<void()> onPlay, onPause, onStop;
  };

  /// It plays.
  explicit MediaPlayer(Setup setup);
  ~MediaPlayer();
  MediaPlayer(const MediaPlayer&) = delete;

  void setPlaying(bool playing);

 private:
  void askBus(const char* method, GVariant* parameters) const;
  static void call(GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant*,
                   GDBusMethodInvocation* call, gpointer self);
  static GVariant* get(GDBusConnection*, const char*, const char*, const char*, const char* property,
                       GError**, gpointer self);
  GVariant* property(const std::string& name) const;
  void perform(const std::string& method);

  const Setup setup_;
  bool playing_ = true;
  const std::string name_;
  Ref<GDBusConnection> bus_;
  std::vector<guint> objects_;
  Held<> appearing_;
};

}  // namespace velmor
