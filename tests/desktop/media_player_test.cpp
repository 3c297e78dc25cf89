#include "desktop/media_player.h"

#include <gtest/gtest.h>

#include <optional>

#include "platform/gio.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// What another program on the desktop gets; throws if nobody answers.
std::string ask(const char* interface, const char* method, GVariant* parameters = nullptr) {
  return await(gioCall<std::string>(
      [=](auto* stop, auto ready, auto data) {
        const auto bus = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
        g_dbus_connection_call(bus.get(), "org.mpris.MediaPlayer2.law.velmor.test", "/org/mpris/MediaPlayer2",
                               interface, method, parameters, nullptr, G_DBUS_CALL_FLAGS_NONE, 5000, stop,
                               ready, data);
      },
      [](auto* bus, auto* result, auto** error) {
        const Owned<GVariant, g_variant_unref> reply(
            g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, error));
        return reply ? std::string(GText(g_variant_print(reply.get(), FALSE)).get()) : std::string();
      }));
}
std::string property(const char* name) {
  return ask("org.freedesktop.DBus.Properties", "Get",
             g_variant_new("(ss)", "org.mpris.MediaPlayer2.Player", name));
}

}  // namespace

TEST(MediaPlayer, IsSteeredByTheDesktop) {
  std::string done;
  std::optional<MediaPlayer> player;
  player.emplace(MediaPlayer::Setup{.applicationId = "law.velmor.test",
                                    .title = "An answer",
                                    .rate = 1.5,
                                    .onPlay = [&] { done += "play "; },
                                    .onPause = [&] { done += "pause "; },
                                    .onStop = [&] { player.reset(); }});
  runUntil([] {
    try {
      return property("PlaybackStatus") == "(<'Playing'>,)";
    } catch (const GlibError&) {
      return false;  // Not on the bus yet.
    }
  });
  EXPECT_EQ(property("Metadata"),
            "(<{'mpris:trackid': <objectpath '/law/velmor/readout'>, 'xesam:title': <'An answer'>}>,)");
  EXPECT_EQ(property("Rate"), "(<1.5>,)");
  EXPECT_EQ(property("CanSeek"), "(<false>,)");

  const auto press = [](const char* key) { ask("org.mpris.MediaPlayer2.Player", key); };
  press("PlayPause");
  player->setPlaying(false);
  EXPECT_EQ(property("PlaybackStatus"), "(<'Paused'>,)");
  press("PlayPause");
  press("Next");
  EXPECT_EQ(done, "pause play ");
  press("Stop");
  EXPECT_FALSE(player);
  EXPECT_THROW(press("Play"), GlibError);
}
