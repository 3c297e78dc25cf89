#include "desktop/sheet.h"

#include <gtest/gtest.h>

#include "desktop/question.h"
#include "support/picture.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SheetTest : public testing::Test {
 protected:
  SheetTest() { makeStill(); }

  Running<bool> asked() {
    const auto running = spawn([window = parent.window()]() -> Task<bool> {
      co_return co_await ask(window,
                             {.title = "Leave?", .text = "What is open <b>closes</b>.", .consent = "Leave"});
    });
    runUntil([&] { return parent.sheet() != nullptr; });
    return running;
  }
  void respond(const char* response) const {
    adw_message_dialog_response(ADW_MESSAGE_DIALOG(parent.sheet()), response);
  }

  ParentWindow parent;
};

}  // namespace

TEST_F(SheetTest, StaysOpenUntilItsOwnerLetsItGo) {
  EXPECT_FALSE(hasSheet(parent.window().get()));
  int wishes = 0;
  auto sheet =
      std::make_unique<Sheet>(Sheet::Setup{.parent = parent.window(),
                                           .title = "Account",
                                           .content = Ref<GtkWidget>::keep(gtk_label_new("Saving")),
                                           .header = Ref<GtkWidget>::keep(gtk_label_new("Own header"))},
                              [&] { ++wishes; });
  EXPECT_TRUE(hasSheet(parent.window().get()));
  gtk_window_close(parent.sheet());
  EXPECT_EQ(wishes, 1);
  EXPECT_TRUE(hasSheet(parent.window().get()));
  sheet.reset();
  EXPECT_FALSE(hasSheet(parent.window().get()));
}

TEST_F(SheetTest, TakesOnlyConsentForConsent) {
  const std::pair<std::function<void()>, bool> ends[] = {
      {[&] { respond("consent"); }, true},
      {[&] { respond("refuse"); }, false},
      {[&] { gtk_window_close(parent.sheet()); }, false},
      {[&] { parent.close(); }, false},
  };
  for (const auto& [end, consents] : ends) {
    const auto answer = asked();
    EXPECT_TRUE(hasSheet(parent.window().get()));
    end();
    EXPECT_EQ(await(answer), consents);
    EXPECT_FALSE(hasSheet(parent.window().get()));
  }
}
