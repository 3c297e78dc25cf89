#include "desktop/typing.h"

#include <gtest/gtest.h>

#include "support/played_clock.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

void press(GtkWindow* window, guint key, GdkModifierType modifiers) {
  const auto all = Ref<GListModel>::adopt(gtk_widget_observe_controllers(GTK_WIDGET(window)));
  for (guint at = 0; at < g_list_model_get_n_items(all.get()); ++at) {
    const auto each = Ref<GObject>::adopt(G_OBJECT(g_list_model_get_item(all.get(), at)));
    gboolean isTaken = FALSE;
    if (GTK_IS_EVENT_CONTROLLER_KEY(each.get())) {
      g_signal_emit_by_name(each.get(), "key-pressed", key, 0U, modifiers, &isTaken);
    }
  }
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
