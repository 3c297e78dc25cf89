#include "desktop/microphone.h"

#include <gio/gio.h>
#include <gtest/gtest.h>

#include "platform/gobject.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

TEST(Microphone, IsClosedByThePrivacySettings) {
  g_setenv("GSETTINGS_BACKEND", "memory", TRUE);
  EXPECT_TRUE(await(Microphone::isAllowed()));
  const auto settings = Ref<GSettings>::adopt(g_settings_new("org.gnome.desktop.privacy"));
  g_settings_set_boolean(settings.get(), "disable-microphone", TRUE);
  EXPECT_FALSE(await(Microphone::isAllowed()));
}
