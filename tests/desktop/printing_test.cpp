#include "desktop/printing.h"

#include <gtest/gtest.h>

#include "core/clock.h"
#include "desktop/web_view.h"
#include "support/in_page.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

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
