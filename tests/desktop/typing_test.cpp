#include "desktop/typing.h"

#include <gtest/gtest.h>

#include <functional>

#include "support/played_clock.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

void eachController(GtkWindow* window, GType type, const std::function<void(GObject*)>& visit) {
  const auto all = Ref<GListModel>::adopt(gtk_widget_observe_controllers(GTK_WIDGET(window)));
  for (guint at = 0; at < g_list_model_get_n_items(all.get()); ++at) {
    const auto each = Ref<GObject>::adopt(G_OBJECT(g_list_model_get_item(all.get(), at)));
    if (g_type_is_a(G_OBJECT_TYPE(each.get()), type)) visit(each.get());
  }
}

void press(GtkWindow* window, guint key, GdkModifierType modifiers) {
  eachController(window, GTK_TYPE_EVENT_CONTROLLER_KEY, [&](GObject* keys) {
    gboolean isTaken = FALSE;
    g_signal_emit_by_name(keys, "key-pressed", key, 0U, modifiers, &isTaken);
  });
}

void click(GtkWindow* window, GtkWidget* widget) {
  double x = 0, y = 0;
  gtk_widget_translate_coordinates(widget, GTK_WIDGET(window), gtk_widget_get_width(widget) / 2.0,
                                   gtk_widget_get_height(widget) / 2.0, &x, &y);
  eachController(window, GTK_TYPE_GESTURE_CLICK,
                 [&](GObject* clicks) { g_signal_emit_by_name(clicks, "pressed", 1, x, y); });
}

}  // namespace

TEST(Typing, IsTextInTheChosenWindows) {
  PlayedClock clock;
  const ParentWindow chosen;
  const Typing typing([&](auto* window) { return window != chosen.window().get(); }, clock);
  const ParentWindow other;
  const auto hears = [&](const ParentWindow& window, guint key, int modifiers = 0) {
    const auto before = clock.now();
    clock.turn(1s);
    press(window.window().get(), key, GdkModifierType(modifiers));
    return typing.isLaterThan(before);
  };
  EXPECT_TRUE(hears(other, GDK_KEY_a));
  EXPECT_TRUE(hears(other, GDK_KEY_A, GDK_SHIFT_MASK));
  EXPECT_FALSE(hears(other, GDK_KEY_Tab, GDK_ALT_MASK));
  EXPECT_FALSE(hears(other, GDK_KEY_c, GDK_CONTROL_MASK));
  EXPECT_FALSE(hears(other, GDK_KEY_Shift_L));
  EXPECT_FALSE(hears(chosen, GDK_KEY_a));
}

TEST(Typing, BeginsWithAClickIntoAField) {
  PlayedClock clock;
  const ParentWindow window;
  const Typing typing([](auto*) { return true; }, clock);
  GtkWidget* row = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  GtkWidget* button = gtk_button_new_with_label("Send");
  GtkWidget* field = gtk_entry_new();
  for (GtkWidget* part : {button, field}) gtk_box_append(GTK_BOX(row), part);
  adw_window_set_content(ADW_WINDOW(window.window().get()), row);
  runUntil([&] { return gtk_widget_get_width(field) > 0; });

  const auto before = clock.now();
  clock.turn(1s);
  click(window.window().get(), button);
  EXPECT_FALSE(typing.isLaterThan(before));
  click(window.window().get(), field);
  EXPECT_TRUE(typing.isLaterThan(before));
}
