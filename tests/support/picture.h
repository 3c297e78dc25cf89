#pragma once

#include <gtk/gtk.h>

#include <filesystem>
#include <string>

#include "places.h"
#include "platform/gobject.h"
#include "support/loop.h"

namespace velmor::test {

/// Stops everything that would draw without end, so that the main loop can become idle.
inline void makeStill() {
  gtk_init();
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, "gtk-cursor-blink", FALSE,
               "gtk-font-name", "Cantarell 11", nullptr);
}

/// Runs the main loop until the widget's window has drawn what changed.
inline void drawn(GtkWidget* widget) {
  int frames = 0;
  const auto count = [](GtkWidget*, GdkFrameClock*, gpointer frames) -> gboolean {
    return ++*static_cast<int*>(frames) < 4 ? G_SOURCE_CONTINUE : G_SOURCE_REMOVE;
  };
  gtk_widget_add_tick_callback(widget, count, &frames, nullptr);
  runUntil([&] { return frames == 4; });
}

/// Saves what the window shows as pictures/NAME.png in the build folder, for people to look at.
inline void savePicture(GtkWindow* window, const std::string& name) {
  drawn(GTK_WIDGET(window));
  const auto picture = Ref<GdkPaintable>::adopt(gtk_widget_paintable_new(GTK_WIDGET(window)));
  GtkSnapshot* snapshot = gtk_snapshot_new();
  gdk_paintable_snapshot(picture.get(), snapshot, gdk_paintable_get_intrinsic_width(picture.get()),
                         gdk_paintable_get_intrinsic_height(picture.get()));
  const Owned<GskRenderNode, gsk_render_node_unref> node(gtk_snapshot_free_to_node(snapshot));
  const auto texture = Ref<GdkTexture>::adopt(
      gsk_renderer_render_texture(gtk_native_get_renderer(GTK_NATIVE(window)), node.get(), nullptr));
  const auto folder = std::filesystem::path(VELMOR_BUILD) / "pictures";
  std::filesystem::create_directories(folder);
  gdk_texture_save_to_png(texture.get(), (folder / (name + ".png")).c_str());
}

}  // namespace velmor::test
