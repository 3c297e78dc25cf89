#include "desktop/printing.h"

#include <gtest/gtest.h>

#include "core/clock.h"
#include "desktop/bring_to_front.h"
#include "desktop/web_view.h"
#include "support/in_page.h"
#include "support/private_display.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// Only who uses the window can print.
class PrintingInUse : PrivateDisplay, public testing::Test {
 protected:
  PrintingInUse() {
    adw_window_set_content(ADW_WINDOW(parent.window().get()), GTK_WIDGET(view.get()));
    runUntil([this] { return isInUse(parent.window().get()); });
  }

  Ref<WebKitPrintOperation> print() const {
    auto operation = Ref<WebKitPrintOperation>::adopt(webkit_print_operation_new(view.get()));
    gboolean isTaken = FALSE;
    g_signal_emit_by_name(view.get(), "print", operation.get(), &isTaken);
    return operation;
  }

  const ParentWindow parent;
  const Ref<WebKitWebView> view = makeWebView();
};

}  // namespace

TEST(Printing, IsNothingThatAPageBeginsUnseen) {
  gtk_init();
  const auto view = makeWebView();
  EXPECT_EQ(inPage(GTK_WIDGET(view.get()), "print(); return 'goes on'"), "goes on");
}

TEST(Printing, DoesNotKeepTheProgramFromQuitting) {
  const ParentWindow parent;
  const auto view = makeWebView();
  const auto operation = Ref<WebKitPrintOperation>::adopt(webkit_print_operation_new(view.get()));
  const auto quit = spawn([&]() -> Task<> {
    while (!parent.sheet()) co_await Clock::system().sleep(10ms);
    closePrintDialogs();
  });
  EXPECT_EQ(webkit_print_operation_run_dialog(operation.get(), parent.window().get()),
            WEBKIT_PRINT_OPERATION_RESPONSE_CANCEL);
}

TEST_F(PrintingInUse, LastsUntilAllIsPrinted) {
  auto first = print();
  print();  // Its dialog closes at once.
  EXPECT_TRUE(isPrinting(view.get()));
  first = {};
  EXPECT_FALSE(isPrinting(view.get()));
}

TEST_F(PrintingInUse, SaysWhyItHasFailed) {
  const auto operation = print();
  const Owned<GError, g_error_free> full(
      g_error_new_literal(WEBKIT_PRINT_ERROR, WEBKIT_PRINT_ERROR_GENERAL, "No space left on device"));
  g_signal_emit_by_name(operation.get(), "failed", full.get());
  ASSERT_TRUE(parent.sheet());
  EXPECT_STREQ(adw_message_dialog_get_body(ADW_MESSAGE_DIALOG(parent.sheet())), "No space left on device");
}
