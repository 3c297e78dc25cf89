/*
 * Offers the program on the session bus as an MPRIS media player. The constructor starts a task
 * that gets the bus, registers an object for each interface and then asks for the name; the
 * destructor undoes this. Reads of properties arrive in get and are answered from the constants,
 * the setup or the playing state. Method calls arrive in call and may end in a callback of the
 * setup, while setPlaying keeps the state and announces its changes.
 */
#include "desktop/media_player.h"

#include <map>
#include <string_view>
#include <utility>

#include "platform/gio.h"

namespace velmor {
namespace {

constexpr auto kObject = "/org/mpris/MediaPlayer2";
constexpr auto kPlayer = "org.mpris.MediaPlayer2.Player";

// The types here bind the answers: the texts in constants() and the values built in property()
// must have the type declared for their name.
constexpr auto kInterfaces = R"(
<node>
  <interface name="org.mpris.MediaPlayer2">
    <method name="Raise"/>
    <method name="Quit"/>
    <property name="CanQuit" type="b" access="read"/>
    <property name="CanRaise" type="b" access="read"/>
    <property name="HasTrackList" type="b" access="read"/>
    <property name="Identity" type="s" access="read"/>
    <property name="DesktopEntry" type="s" access="read"/>
    <property name="SupportedUriSchemes" type="as" access="read"/>
    <property name="SupportedMimeTypes" type="as" access="read"/>
  </interface>
  <interface name="org.mpris.MediaPlayer2.Player">
    <method name="Next"/>
    <method name="Previous"/>
    <method name="Pause"/>
    <method name="PlayPause"/>
    <method name="Stop"/>
    <method name="Play"/>
    <method name="Seek"><arg type="x" name="Offset" direction="in"/></method>
    <method name="SetPosition">
      <arg type="o" name="TrackId" direction="in"/><arg type="x" name="Position" direction="in"/>
    </method>
    <method name="OpenUri"><arg type="s" name="Uri" direction="in"/></method>
    <property name="PlaybackStatus" type="s" access="read"/>
    <property name="Rate" type="d" access="read"/>
    <property name="MinimumRate" type="d" access="read"/>
    <property name="MaximumRate" type="d" access="read"/>
    <property name="Metadata" type="a{sv}" access="read"/>
    <property name="Volume" type="d" access="read"/>
    <property name="Position" type="x" access="read"/>
    <property name="CanGoNext" type="b" access="read"/>
    <property name="CanGoPrevious" type="b" access="read"/>
    <property name="CanPlay" type="b" access="read"/>
    <property name="CanPause" type="b" access="read"/>
    <property name="CanSeek" type="b" access="read"/>
    <property name="CanControl" type="b" access="read"/>
  </interface>
</node>)";

/// What never changes, as GVariant texts. There is one thing to hear, from its beginning to its end.
const std::map<std::string_view, const char*>& constants() {
  // Each text is parsed anew for an answer, so its type must be plain from the text. An empty
  // array needs @as, and Position needs int64, since a bare 0 would be read as a 32-bit number.
  static const std::map<std::string_view, const char*> table = {
      {"CanQuit", "false"},
      {"CanRaise", "false"},
      {"HasTrackList", "false"},
      {"Identity", "'Velmor.Law'"},
      {"SupportedUriSchemes", "@as []"},
      {"SupportedMimeTypes", "@as []"},
      {"Volume", "1.0"},
      {"Position", "int64 0"},
      {"CanGoNext", "false"},
      {"CanGoPrevious", "false"},
      {"CanPlay", "true"},
      {"CanPause", "true"},
      {"CanSeek", "false"},
      {"CanControl", "true"},
  };
  return table;
}

GDBusNodeInfo* interfaces() {
  static auto* const node = g_dbus_node_info_new_for_xml(kInterfaces, nullptr);
  return node;
}

}  // namespace

// The name is built from setup_, since the parameter has been moved from by then. This needs
// setup_ to stay declared before name_.
MediaPlayer::MediaPlayer(Setup setup)
    : setup_(std::move(setup)), name_("org.mpris.MediaPlayer2." + setup_.applicationId) {
  appearing_ = spawn([this]() -> Task<> {
    bus_ = co_await gioCall<Ref<GDBusConnection>>(
        [](auto* stop, auto ready, auto data) { g_bus_get(G_BUS_TYPE_SESSION, stop, ready, data); },
        [](auto*, auto* result, auto** error) {
          return Ref<GDBusConnection>::adopt(g_bus_get_finish(result, error));
        });
    static const GDBusInterfaceVTable table = {&MediaPlayer::call, &MediaPlayer::get, nullptr, {}};
    // The objects come before the name, so that whoever sees the name appear can already call
    // them. The array ends with a null pointer.
    for (auto** interface = interfaces()->interfaces; *interface; ++interface) {
      objects_.push_back(
          g_dbus_connection_register_object(bus_.get(), kObject, *interface, &table, this, nullptr, nullptr));
    }
    askBus("RequestName", g_variant_new("(su)", name_.c_str(), 0));
  });
}

MediaPlayer::~MediaPlayer() {
  // Without a connection nothing was registered and no name was asked for.
  if (!bus_) return;
  for (const guint object : objects_) g_dbus_connection_unregister_object(bus_.get(), object);
  askBus("ReleaseName", g_variant_new("(s)", name_.c_str()));
}

/// Without waiting for the answer, as the library's own functions for names do.
void MediaPlayer::askBus(const char* method, GVariant* parameters) const {
  g_dbus_connection_call(bus_.get(), "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                         method, parameters, nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr, nullptr);
}

void MediaPlayer::setPlaying(bool playing) {
  // The new state is stored even without a bus, so that a later read is right. A fresh player
  // counts as playing: the first setPlaying(false) announces Paused, a second one returns here.
  if (std::exchange(playing_, playing) == playing || !bus_) return;
  GVariantBuilder changed;
  g_variant_builder_init(&changed, G_VARIANT_TYPE_VARDICT);
  g_variant_builder_add(&changed, "{sv}", "PlaybackStatus", property("PlaybackStatus"));
  // Without a destination the signal goes to all who listen. The last null stands for an empty
  // list of properties that changed but whose values aren't sent.
  g_dbus_connection_emit_signal(bus_.get(), nullptr, kObject, "org.freedesktop.DBus.Properties",
                                "PropertiesChanged", g_variant_new("(sa{sv}as)", kPlayer, &changed, nullptr),
                                nullptr);
}

GVariant* MediaPlayer::get(GDBusConnection*, const char*, const char*, const char*, const char* name,
                           GError**, gpointer self) {
  return static_cast<const MediaPlayer*>(self)->property(name);
}

GVariant* MediaPlayer::property(const std::string& name) const {
  if (const auto found = constants().find(name); found != constants().end()) {
    return g_variant_new_parsed(found->second);
  }
  if (name == "DesktopEntry") return g_variant_new_string(setup_.applicationId.c_str());
  if (name == "PlaybackStatus") return g_variant_new_string(playing_ ? "Playing" : "Paused");
  if (name == "Metadata") {
    // The title goes in as a value, not as part of the text, so quotes in it can't break the
    // parsing.
    return g_variant_new_parsed("{'mpris:trackid': <%o>, 'xesam:title': <%s>}", "/law/velmor/readout",
                                setup_.title.c_str());
  }
  // Of the declared properties only Rate, MinimumRate and MaximumRate get here. A new one without
  // a case above would be answered with this number too.
  return g_variant_new_double(setup_.rate);  // Also the lowest and the highest: nobody else sets it.
}

void MediaPlayer::call(GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant*,
                       GDBusMethodInvocation* call, gpointer self) {
  // Answered first: stopping takes this object off the bus.
  g_dbus_method_invocation_return_value(call, nullptr);
  // The player may be gone when this returns, so nothing may use it afterwards.
  static_cast<MediaPlayer*>(self)->perform(method);
}

void MediaPlayer::perform(const std::string& method) {
  // A copy, because the program may end this player.
  std::function<void()> action;
  if (method == "Play") action = setup_.onPlay;
  if (method == "Pause") action = setup_.onPause;
  // The choice rests on what setPlaying last stored. Nothing here changes it, so the new state has
  // to be reported through setPlaying.
  if (method == "PlayPause") action = playing_ ? setup_.onPause : setup_.onPlay;
  if (method == "Stop") action = setup_.onStop;
  // Some desktops also call what they were told is not there, such as the next track.
  if (action) action();
}

}  // namespace velmor
