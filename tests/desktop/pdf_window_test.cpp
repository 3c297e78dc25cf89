#include "desktop/pdf_window.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include "core/clock.h"
#include "platform/files.h"
#include "support/loop.h"
#include "support/pdf.h"
#include "support/pdf_viewer.h"
#include "support/picture.h"
#include "support/temporary_folder.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class Pdf : public testing::Test {
 protected:
  Pdf() { adw_init(); }

  void open(const std::string& pdf) {
    auto bytes = std::make_shared<const Bytes>(bytesOf(pdf));
    document = bytes;
    window = std::make_unique<PdfWindow>(PdfWindow::Setup{
        .title = "Judgment.pdf",
        .document = std::move(bytes),
        .transitFolder = folder.path(),
        .onSave = [this](const TransitFile& file, auto&&...) { saved = readFile(file.path(), 1 << 20); },
        .onSaveAttachment = [](auto&&...) {},
        .onInput = [] {},
        .onCrash = [](auto&&...) {},
        .onLink = [this](const std::string& url) { links.push_back(url); },
        .onClose = [this] { post([this] { window.reset(); }); }});
  }

  TemporaryFolder folder;
  std::weak_ptr<const Bytes> document;
  std::unique_ptr<PdfWindow> window;
  std::optional<Bytes> saved;
  std::vector<std::string> links;
};

}  // namespace

TEST_F(Pdf, IsFreedWithItsWindow) {
  open(pdfSaying("Hello"));
  runUntil([&] { return !webkit_web_view_is_loading(window->view()); });
  gtk_window_close(window->window());
  runUntil([&] { return document.expired(); });
}

TEST_F(Pdf, LeadsLinksAndItsSaveButtonToUs) {
  open(pdfSaying("See there", {.page = "/Annots [6 0 R]",
                               .objects = {"<</Type /Annot /Subtype /Link /Rect [72 600 400 720] "
                                           "/A <</S /URI /URI (https://www.velmor.test/help)>>>>"}}));
  const PdfViewer viewer(window->view());
  viewer.click(".annotationLayer :not([tabindex]) > a:not([tabindex])");  // Where the Tab key leads, too.
  runUntil([&] { return !links.empty(); });
  viewer.pressSave();
  runUntil([&] { return saved.has_value(); });
  EXPECT_EQ(links, std::vector<std::string>{"https://www.velmor.test/help"});
  EXPECT_TRUE(textOf(*saved).starts_with("%PDF-"));
  savePicture(window->window(), "preview");
}

TEST_F(Pdf, RunsNoScript) {
  open(pdfTakingOver());
  EXPECT_FALSE(PdfViewer(window->view()).isTakenOver());
}

TEST_F(Pdf, OffersNoReloadThatWouldEmptyIt) {
  open(pdfSaying("Hello"));
  PdfViewer(window->view()).click("canvas");
  const auto menu = Ref<WebKitContextMenu>::adopt(webkit_context_menu_new());
  webkit_context_menu_append(
      menu.get(), webkit_context_menu_item_new_from_stock_action(WEBKIT_CONTEXT_MENU_ACTION_RELOAD));
  const auto place = Ref<GObject>::adopt(G_OBJECT(g_object_new(WEBKIT_TYPE_HIT_TEST_RESULT, nullptr)));
  gboolean isTaken = FALSE;
  g_signal_emit_by_name(window->view(), "context-menu", menu.get(), place.get(), &isTaken);
  EXPECT_EQ(webkit_context_menu_get_n_items(menu.get()), 0U);
}

TEST_F(Pdf, CanBeSearched) {
  open(pdfSaying("Hello"));
  PdfViewer(window->view()).pressFind();
}

TEST_F(Pdf, TakesItsPrintDialogAlong) {
  open(pdfSaying("Hello"));
  const SheetOver preview(Ref<GtkWindow>::keep(window->window()));
  const auto operation = Ref<WebKitPrintOperation>::adopt(webkit_print_operation_new(window->view()));
  const auto close = spawn([&]() -> Task<> {
    while (!preview.sheet()) co_await Clock::system().sleep(std::chrono::milliseconds(10));
    window.reset();
  });
  EXPECT_EQ(webkit_print_operation_run_dialog(operation.get(), preview.window().get()),
            WEBKIT_PRINT_OPERATION_RESPONSE_CANCEL);
}
