#include "content/desktop_files.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include <csignal>

#include "content/content_world.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "desktop/bring_to_front.h"
#include "desktop/printing.h"
#include "support/full_disk.h"
#include "support/in_page.h"
#include "support/pdf.h"
#include "support/pdf_viewer.h"
#include "support/played_session_manager.h"
#include "support/private_display.h"
#include "support/slow_disk.h"
#include "support/web_sheet.h"
#include "support/widgets.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class SavedDocuments : public testing::Test, protected ContentWorld {
 protected:
  SavedDocuments() {
    adw_init();
    window = Ref<GtkWindow>::keep(GTK_WINDOW(gtk_window_new()));
    gtk_window_present(window.get());
  }
  ~SavedDocuments() override { gtk_window_destroy(window.get()); }

  static Document document(const std::string& text, const char* type = "application/pdf") {
    return {std::make_shared<const Bytes>(bytesOf(text)), type, "Draft.pdf"};
  }
  PdfViewer preview(const std::string& pdf) {
    await(files.preview(document(pdf), account()));
    return PdfViewer(viewIn(shown().get()).get());
  }
  /// The window that came last.
  static Ref<GtkWindow> shown() {
    return Ref<GtkWindow>::adopt(GTK_WINDOW(g_list_model_get_item(gtk_window_get_toplevels(), others())));
  }
  static Ref<WebKitWebView> viewIn(GtkWindow* window) {
    return Ref<WebKitWebView>::keep(
        WEBKIT_WEB_VIEW(findWidget(GTK_WIDGET(window), [](auto* each) { return WEBKIT_IS_WEB_VIEW(each); })));
  }

  /// A preview in which the person has ticked a box. Another PDF is attached to it.
  SheetOver fillIn() {
    const auto viewer = preview(pdfSaying(
        "Agreed",
        {.page = "/Annots [6 0 R 8 0 R]",
         .objects = {
             "<</Type /Annot /Subtype /Widget /FT /Btn /T (agreed) /Rect [72 600 92 620] /F 4 /AS /Off "
             "/AP <</N <</Yes 7 0 R /Off 7 0 R>>>>>>",
             "<</Type /XObject /Subtype /Form /BBox [0 0 20 20] /Length 0>>\nstream\n\nendstream",
             "<</Type /Annot /Subtype /FileAttachment /Rect [72 500 92 520] "
             "/FS <</Type /Filespec /F (annex.pdf) /EF <</F 9 0 R>>>>>>",
             "<</Length 5>>\nstream\nannex\nendstream"}}));
    viewer.click(".annotationLayer input");
    runUntil([&] { return files.hasUnsaved(); });
    return SheetOver(shown());
  }
  static void answer(const SheetOver& form, const char* response) {
    runUntil([&] { return form.sheet() != nullptr; });
    adw_message_dialog_response(ADW_MESSAGE_DIALOG(form.sheet()), response);
  }

  /// Answers the dialog that asks where, and gives what is there then.
  std::string saveAs(const SheetOver& form, const char* name) const {
    runUntil([&] { return form.sheet() != nullptr; });
    const auto path = folder.path() / name;
    gtk_file_chooser_set_current_name(GTK_FILE_CHOOSER(form.sheet()), path.c_str());
    gtk_dialog_response(GTK_DIALOG(form.sheet()), GTK_RESPONSE_ACCEPT);
    runUntil([&] { return std::filesystem::exists(path); });
    return std::string(textOf(readFile(path, 1 << 20)));
  }

  /// How many windows there are beside the main one.
  static guint others() { return g_list_model_get_n_items(gtk_window_get_toplevels()) - 1; }

  Ref<GtkWindow> window;
  std::vector<std::string> opened;
  DesktopFiles files{{.accounts = accounts,
                      .transitFolder = transit,
                      .openOutside =
                          [this](const auto& url) {
                            opened.push_back("outside: " + url);
                            return true;
                          },
                      .openResearch =
                          [this](const auto& url, const auto&) {
                            opened.push_back("research: " + url);
                            throw DesktopFailure::manual("Not now.");
                          }}};
};

/// Only who uses the window can print.
class PrintedDocuments : PrivateDisplay, public SavedDocuments {};

/// On a desktop that asks the programs before it logs somebody out.
class UnsavedDocuments : protected PlayedSessionManager, public SavedDocuments {};

}  // namespace

TEST_F(SavedDocuments, ShowOnlyWhatOpensAsAPdf) {
  const auto refusal = DesktopFailure::unsupported().text();
  EXPECT_EQ(failureOf(files.preview(document("%PDF-1.4 damaged"), account())), refusal);
  EXPECT_EQ(failureOf(files.preview(document(pdfSaying("Hello"), "application/PDF"), account())), refusal);
  EXPECT_EQ(others(), 0U);
  for (const auto& pdf : {pdfSaying("Hello"), lockedPdf()}) await(files.preview(document(pdf), account()));
  EXPECT_EQ(others(), 2U);
  files.closePreviews();
  EXPECT_EQ(others(), 0U);
}

TEST_F(SavedDocuments, LeadWhereThePageLeads) {
  const auto link = [](const std::string& place, const std::string& url) {
    return "<</Type /Annot /Subtype /Link /Rect [" + place + "] /A <</S /URI /URI (" + url + ")>>>>";
  };
  const std::string research = "https://" + std::string(build::kResearchHost) + "/judgment";
  const auto viewer = preview(pdfSaying(
      "See there",
      {.page = "/Annots [6 0 R 7 0 R]",
       .objects = {link("72 600 400 720", research), link("72 100 400 200", "https://bar.test/")}}));
  viewer.click("a[href*=judgment]");
  viewer.click("a[href*=bar]");
  runUntil([&] { return opened.size() == 2; });
  EXPECT_EQ(opened, (std::vector<std::string>{"research: " + research, "outside: https://bar.test/"}));
}

TEST_F(SavedDocuments, AskOnceWhereToSaveThemForADoubleClick) {
  const auto viewer = preview(pdfSaying("Hello"));
  viewer.click("canvas");  // Without a page, the buttons do nothing.
  viewer.pressSave();
  viewer.pressSave();
  runUntil([] { return others() > 1; });
  viewer.pressSave();
  await(Clock::system().sleep(std::chrono::seconds(1)));
  EXPECT_EQ(others(), 2U);
}

TEST_F(SavedDocuments, AskBeforeWhatWasFilledInIsLost) {
  const auto form = fillIn();
  const auto closing = spawn([&]() -> Task<bool> { co_return co_await files.closeUnsaved(); });
  answer(form, "refuse");
  EXPECT_FALSE(await(closing));
  gtk_window_close(form.window().get());
  answer(form, "consent");
  runUntil([] { return others() == 0; });
}

TEST_F(SavedDocuments, KeepWhatWasFilledInWhenOnlyAnAttachmentIsSaved) {
  const auto form = fillIn();
  PdfViewer(viewIn(form.window().get()).get()).click("#attachmentsView a");
  runUntil([&] { return form.sheet() != nullptr; });
  EXPECT_STREQ(GText(gtk_file_chooser_get_current_name(GTK_FILE_CHOOSER(form.sheet()))).get(), "annex.pdf");
  EXPECT_EQ(saveAs(form, "annex.pdf"), "annex");
  await(Clock::system().sleep(std::chrono::milliseconds(200)));
  EXPECT_TRUE(files.hasUnsaved());
}

TEST_F(SavedDocuments, KeepWhatWasFilledInWhileTheyWereBeingWritten) {
  const auto form = fillIn();
  GtkWidget* view = GTK_WIDGET(viewIn(form.window().get()).get());
  inPage(view, R"(
    for (const part of ["#download, #downloadButton", ".annotationLayer input"]) frames[0].postMessage(part, "*");)");
  saveAs(form, "early.pdf");
  await(Clock::system().sleep(std::chrono::milliseconds(200)));
  EXPECT_TRUE(files.hasUnsaved());
  PdfViewer(WEBKIT_WEB_VIEW(view)).pressSave();
  saveAs(form, "whole.pdf");
  runUntil([&] { return !files.hasUnsaved(); });
}

TEST_F(SavedDocuments, AskWhereToSaveThemAlsoIfTheProgramsOwnDiskIsFull) {
  const auto form = fillIn();
  std::filesystem::remove_all(transit);  // Like a full disk, it takes nothing.
  PdfViewer(viewIn(form.window().get()).get()).pressSave();
  EXPECT_TRUE(saveAs(form, "elsewhere.pdf").starts_with("%PDF"));
  runUntil([&] { return !files.hasUnsaved(); });
}

TEST_F(SavedDocuments, SayThatThereIsNoRoomForThem) {
  signal(SIGXFSZ, SIG_IGN);  // Also for the library's process.
  const auto form = fillIn();
  fillDisk(storingProcess(), true);
  PdfViewer(viewIn(form.window().get()).get()).pressSave();
  runUntil([&] { return form.sheet() != nullptr; });
  ASSERT_TRUE(ADW_IS_MESSAGE_DIALOG(form.sheet()));
  EXPECT_STREQ(adw_message_dialog_get_body(ADW_MESSAGE_DIALOG(form.sheet())), "No space left on device.");
  EXPECT_TRUE(files.hasUnsaved());
}

TEST_F(SavedDocuments, ComeBackOnceWhenTheirViewerCrashes) {
  const auto form = fillIn();
  const auto view = viewIn(form.window().get());
  const auto crash = [&] {
    webkit_web_view_terminate_web_process(view.get());
    runUntil([&] { return form.sheet() != nullptr; });
    const std::string notice = adw_message_dialog_get_heading(ADW_MESSAGE_DIALOG(form.sheet()));
    answer(form, "close");
    return notice;
  };
  EXPECT_EQ(crash(), "The document had to be opened again");
  EXPECT_FALSE(files.hasUnsaved());
  PdfViewer(view.get()).click(".annotationLayer input");
  EXPECT_EQ(crash(), "The document can't be shown any longer");
}

TEST_F(SavedDocuments, AreSavedAsTheyWereOnlyIfNothingWasFilledIn) {
  // Its second page is missing, and its script ticks the box before the person does anything.
  const auto damaged = pdfSaying(
      "Agreed",
      {.page = "/Annots [6 0 R]",
       .trailer = "/Root 8 0 R",
       .objects = {"<</Type /Annot /Subtype /Widget /FT /Btn /T (agreed) /Rect [72 600 92 620] /F 4 /AS /Off "
                   "/AP <</N <</Yes 7 0 R /Off 7 0 R>>>>>>",
                   "<</Type /XObject /Subtype /Form /BBox [0 0 20 20] /Length 0>>\nstream\n\nendstream",
                   "<</Type /Catalog /Pages 9 0 R /AcroForm <</Fields [6 0 R]>> "
                   "/OpenAction <</S /JavaScript /JS (this.getField('agreed').value = 'Yes')>>>>",
                   "<</Type /Pages /Kids [3 0 R 10 0 R] /Count 2>>"}});
  const auto viewer = preview(damaged);
  const SheetOver form(shown());
  viewer.click("section:has(input:checked)");
  viewer.pressSave();
  EXPECT_EQ(saveAs(form, "copy.pdf"), damaged);

  viewer.click(".annotationLayer input");
  runUntil([&] { return files.hasUnsaved() && !form.sheet(); });
  viewer.pressSave();
  runUntil([&] { return form.sheet() != nullptr; });
  EXPECT_TRUE(ADW_IS_MESSAGE_DIALOG(form.sheet())) << "It asks where to save what it can't write.";
  EXPECT_TRUE(files.hasUnsaved());
}

TEST_F(SavedDocuments, KeepNobodyFromQuittingWhoseSessionEndsMeanwhile) {
  const auto form = fillIn();
  const auto closing = spawn([&]() -> Task<bool> { co_return co_await files.closeUnsaved(); });
  runUntil([&] { return form.sheet() != nullptr; });
  files.closePreviews();
  EXPECT_TRUE(await(closing));
}

TEST_F(PrintedDocuments, KeepNobodyFromQuitting) {
  const auto form = fillIn();
  runUntil([&] { return isInUse(form.window().get()); });
  const auto view = viewIn(form.window().get());
  auto operation = Ref<WebKitPrintOperation>::adopt(webkit_print_operation_new(view.get()));
  gboolean isTaken = FALSE;
  g_signal_emit_by_name(view.get(), "print", operation.get(), &isTaken);

  const auto closing = spawn([&]() -> Task<bool> { co_return co_await files.closeUnsaved(); });
  answer(form, "consent");
  EXPECT_TRUE(await(closing));
  EXPECT_FALSE(files.hasUnsaved());
  EXPECT_EQ(others(), 1U) << "What is printed comes from there.";
  operation = {};
  runUntil([] { return others() == 0; });
}

TEST_F(PrintedDocuments, AreStillAwaitedByWhoGoesElsewhere) {
  const auto viewer = preview(pdfSaying("Hello"));
  const SheetOver document(shown());
  runUntil([&] { return isInUse(document.window().get()); });
  viewer.click("canvas");  // Without a page, the buttons do nothing.
  viewer.click("#print, #printButton");
  gtk_window_present(window.get());
  await(spawn([&]() -> Task<> {
    while (!document.sheet()) co_await Clock::system().sleep(std::chrono::milliseconds(10));
    closePrintDialogs();
  }));
}

TEST_F(UnsavedDocuments, HoldBackTheLogoutUntilNoneIsLeft) {
  const auto first = fillIn();
  EXPECT_EQ(holds(), 1);
  const auto second = fillIn();
  runUntil([&] { return holds() == 2; });
  gtk_window_close(first.window().get());
  answer(first, "consent");
  runUntil([&] { return holds() == 1; });
  webkit_web_view_terminate_web_process(viewIn(second.window().get()).get());
  runUntil([&] { return holds() == 0; });
}

TEST_F(SavedDocuments, AreWhatTheirNamesSayInTheFolderThatIsShown) {
  const std::pair<std::string, std::string> names[] = {
      {"~$lease.pdf", "_$lease.pdf"},  // The dialog would look for a home folder of that name.
      {".bash_aliases", "_bash_aliases"},
      {"Lease.pdf" + std::string(150, ' ') + ".desktop", "Lease.pdf .desktop"}};
  for (const auto& [name, proposed] : names) {
    auto named = document("text");
    named.fileName = name;
    auto saving = spawn([&]() -> Task<> { co_await files.save(named, window, account()); });
    runUntil([] { return others() == 1; });
    const auto dialog =
        Ref<GtkFileChooser>::adopt(GTK_FILE_CHOOSER(g_list_model_get_item(gtk_window_get_toplevels(), 1)));
    EXPECT_EQ(GText(gtk_file_chooser_get_current_name(dialog.get())).get(), proposed);
    saving.cancel();
    runUntil([] { return others() == 0; });
  }
}

TEST_F(SavedDocuments, AreWrittenThoughTheSessionEndsMeanwhile) {
  const SheetOver form(window);
  spawn([this]() -> Task<> { co_await files.save(document("text"), window, account()); });
  runUntil([&] { return form.sheet() != nullptr; });
  const auto path = folder.path() / "saved.pdf";
  gtk_file_chooser_set_current_name(GTK_FILE_CHOOSER(form.sheet()), path.c_str());
  slowDown(std::chrono::seconds(1));
  gtk_dialog_response(GTK_DIALOG(form.sheet()), GTK_RESPONSE_ACCEPT);
  runUntil([&] { return form.sheet() == nullptr; });
  accounts.deactivate();
  await(files.written());
  EXPECT_EQ(textOf(readFile(path, 1 << 20)), "text");
}

TEST_F(SavedDocuments, AskNoMoreWhereToSaveOnceTheAccountOrTheWindowHasEnded) {
  const auto ask = [&] {
    auto saving = spawn([this]() -> Task<> { co_await files.save(document("text"), window, account()); });
    runUntil([] { return others() == 1; });
    return saving;
  };
  auto saving = ask();
  accounts.deactivate();
  EXPECT_EQ(failureOf([](Running<> task) -> Task<> { co_await task; }(saving)),
            OfflineError::accountChanged().text());
  runUntil([] { return others() == 0; });

  signIn("ada");
  saving = ask();
  gtk_widget_set_visible(GTK_WIDGET(window.get()), FALSE);
  gtk_widget_unrealize(GTK_WIDGET(window.get()));
  EXPECT_EQ(failureOf([](Running<> task) -> Task<> { co_await task; }(saving)),
            DesktopFailure::cancelled().text());
}
