/*
 * Drives reading, previewing, saving and sharing documents in the real program against the
 * sandbox. The fixture leaves each test signed in as Ada on the documents page, with the lease in
 * view. From there a test either clicks in the page and answers the program's own dialogs, or
 * calls a plugin through given() and compares the text of the answer. Faults are planted in the
 * sandbox before the step that is to meet them, and the transit folder shows whether a download
 * has left something behind.
 */
#include <gtest/gtest.h>

#include "journeys/journey.h"
#include "platform/files.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/picture.h"
#include "support/sandbox_script.h"
#include "support/slow_disk.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Somebody who works with the documents of a case.
class DocumentsOfACase : public Journey {
 protected:
  DocumentsOfACase() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
    click("Documents");
    reads("Lease of the Corner House");
  }

  /// Answers the question where to save.
  std::string saveAs(const std::string& name) {
    type("Name:", (folder.path() / name).string());
    press("Save");
    // The file appears some time after the press, so its existence is awaited before it is read.
    runUntil([&] { return std::filesystem::exists(folder.path() / name); });
    return std::string(textOf(readFile(folder.path() / name, 1 << 20)));
  }
  /// The lease as the service has it.
  static std::string lease(const std::string& kind) {
    // The expected bytes come from the sandbox's own generator, so no copy of a document has to be
    // kept in step with it.
    return printedInSandbox("import documents; sys.stdout.buffer.write(documents.make_file('lease', 1, '" +
                            kind + "')[1])");
  }

  /// What the program answers a call of the page.
  std::string given(const std::string& plugin, const std::string& method, const std::string& options) const {
    // The order matters: answer() reads what the page got for the call that ask() has just made. A
    // test that expects no answer uses ask() alone.
    ask(plugin, method, options);
    return answer();
  }
  /// Links to files of the lease.
  Json links() const {
    return parseJson(given("VelmorArtifacts", "prime", "{path: '/documents/lease/metadata'}"));
  }
  // dump() keeps the quotes and escapes of a string, so the result can be pasted into a script as
  // an object literal.
  static std::string to(const Json& link) { return "{url: " + link.dump() + "}"; }
  /// What the next request for a rendered document gets.
  void next(Json fault) const {
    // Callers describe only the effect. Place and number are merged in here and would overwrite
    // keys of the same name.
    fault.update({{"at", "*/output.pdf*"}, {"times", 1}});
    sandbox.ask("POST", "/failures", fault);
  }
  bool nothingIsOnItsWay() const { return std::filesystem::is_empty(data.path() / "program/transit"); }

  TemporaryFolder folder;
};

}  // namespace

TEST_F(DocumentsOfACase, AreReadInThePageAndSeenInAWindow) {
  click("Read");
  runUntil([&] {
    // naturalWidth is 0 until an image has loaded, so this waits for two loaded images wider than
    // 600 pixels, not merely for two elements.
    return inPage(page(), "return [...document.images].filter((each) => each.naturalWidth > 600).length") ==
           "2";
  });
  savePicture(GTK_WINDOW(gtk_widget_get_root(page())), "documents");
  click("Preview");
  // sees() looks at GTK labels and not at the text of the page, so this can only be met outside
  // the web content.
  sees("Lease of the Corner House.pdf");
}

TEST_F(DocumentsOfACase, MakeWayForALink) {
  const Json opened = parseJson(given("VelmorArtifacts", "resolve", to(links()["document"])));
  // Kept from before the navigation, because page() waits for a ready runtime and would wait in
  // vain once the page has left.
  auto* view = WEBKIT_WEB_VIEW(page());
  inPage(GTK_WIDGET(view), "location.href = " + opened.at("url").dump());
  // Both conditions are needed: before the navigation begins nothing is loading either, and while
  // it is under way the new content is not there yet.
  runUntil([&] { return !services().runtime.isReady() && !webkit_web_view_is_loading(view); });
  // The program still runs, so start() hands it the address instead of launching another, and its
  // own page has to come back.
  start("velmorlaw://library/mail");
  reads("/library/mail");
}

TEST_F(DocumentsOfACase, AreSavedByteForByte) {
  click("Save…");
  EXPECT_EQ(saveAs("stored.pdf"), lease("pdf"));
  click("Save as PDF…");
  EXPECT_EQ(saveAs("rendered.pdf"), lease("pdf"));
  click("Save as DOCX…");
  EXPECT_EQ(saveAs("rendered.docx"), lease("docx"));
  click("Save draft…");
  EXPECT_EQ(saveAs("draft.md"), "# Draft\n\nTo the court:\n");
  // With one byte a letter, 800,000 bytes stay below the 1 << 20 (1,048,576) that saveAs() lets
  // readFile() take.
  inPage(page(), "document.querySelector('[aria-label=Draft]').value = 'x'.repeat(800000)");
  click("Save draft…");
  EXPECT_EQ(saveAs("long.md").size(), 800'000U);
}

TEST_F(DocumentsOfACase, AreSavedWholeOnASlowDiskThoughThePersonQuits) {
  click("Save…");
  // saveAs() would wait for the finished file, but here the person has to quit before it is there.
  type("Name:", (folder.path() / "lease.pdf").string());
  slowDown(std::chrono::seconds(10));  // Longer than the program waits for what the service is owed.
  press("Save");
  // Once the dialog is gone the program has taken the answer, and quitting now falls into the
  // save.
  runUntil([&] { return !seesNow("Name:"); });
  quit();
  // There is no waiting here: when quit() returns, the file has to be complete.
  EXPECT_EQ(textOf(readFile(folder.path() / "lease.pdf", 1 << 20)), lease("pdf"));
}

TEST_F(DocumentsOfACase, TellWhereThePersonIsWhyTheyAreNotSaved) {
  // A box of 100 rows makes the page longer than the window, and scrolling to its end puts the top
  // out of sight.
  inPage(page(), R"(
    document.querySelector("[aria-label=Draft]").rows = 100;
    scrollTo(0, document.body.scrollHeight);)");
  next({{"bytes", 9}, {"headers", {{"Content-Type", "text/html"}}}});
  click("Save as PDF…");
  reads("The content type is not permitted.");
  // The check on scrollY proves that the page is still scrolled. Without it, a message at the top
  // of an unscrolled page would pass too.
  const auto isInSight = inPage(page(), R"(
    const { top, bottom } = document.querySelector('main [role=status]:not(:empty)').getBoundingClientRect();
    return String(scrollY > 0 && top >= 0 && bottom <= innerHeight);)");
  EXPECT_EQ(isInSight, "true");
}

TEST_F(DocumentsOfACase, AreRefusedUnlessTheyAreWholeAndTheirOwners) {
  // The text is a JavaScript expression that btoa() evaluates in the page, so a literal needs its
  // own quotes.
  const auto inlineRefusal = [&](const std::string& text, const std::string& type, const std::string& owner) {
    return given("VelmorFiles", "share",
                 "{dataBase64: btoa(" + text + "), mimeType: '" + type + "', ownerId: '" + owner + "'}");
  };
  const auto owner = services().accounts.requireAccount().ownerId;
  const std::string docx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
  EXPECT_EQ(inlineRefusal("'text'", "text/plain", "somebody"),
            "Error: This content is no longer authorized for the current account.");
  // These bytes begin like a ZIP archive and name a part of an Office package, but hold no
  // archive.
  EXPECT_EQ(inlineRefusal("'PK\\x03\\x04 [Content_Types].xml'", docx, owner),
            "Error: The content asset is invalid: The Office export package is invalid.");
  // 16 MB are 16 * 1024 * 1024 = 16,777,216 bytes, so this is one byte too many.
  EXPECT_EQ(inlineRefusal("'x'.repeat(16777217)", "text/plain", owner),
            "Error: The content asset is invalid: Exports are limited to 16 MB.");

  const auto link = to(links()["rendered"]["pdf"]);
  const Json pdf = {{"Content-Type", "application/pdf"}};
  // The cases spoil in turn the status, the type, the length and the content. The third is set to
  // send 9,000 of 90,000 bytes, while the last has the right type but not the bytes of the lease.
  const std::pair<Json, std::string> faults[] = {
      {{{"status", 302}, {"headers", {{"Location", "https://api.velmor.test/"}}}},
       "The content asset is invalid: The document could not be downloaded. Try again."},
      {{{"bytes", 9}, {"headers", {{"Content-Type", "text/html"}}}},
       "The content asset is invalid: The content type is not permitted."},
      {{{"bytes", 90'000}, {"sent", 9000}, {"headers", pdf}}, "The native operation could not complete."},
      {{{"bytes", 9}, {"headers", pdf}}, "Saved content failed its integrity check. Download it again."},
  };
  for (const auto& [fault, refusal] : faults) {
    // Each fault is meant for one request, so it is planted anew before each call.
    next(fault);
    EXPECT_EQ(given("VelmorFiles", "share", link), "Error: " + refusal);
  }
  sandbox.ask("POST", "/links/expire");
  EXPECT_EQ(given("VelmorFiles", "share", link),
            "Error: The content asset is invalid: The content type is not permitted.");
  // Checked without waiting, so each refusal must have cleared its download by the time the page
  // got the answer.
  EXPECT_TRUE(nothingIsOnItsWay());
}

TEST_F(DocumentsOfACase, EndWithTheSession) {
  // Ada's link is kept to be tried again in the next person's session.
  const auto link = to(links()["document"]);
  EXPECT_TRUE(given("VelmorArtifacts", "resolve", link).starts_with("{\"url\""));
  click("Preview");
  sees("Lease of the Corner House.pdf");
  click("Save…");
  sees("Name:");
  next({{"silence", true}});
  // The sandbox stays silent, so only ask() is used; given() would wait for an answer.
  ask("VelmorFiles", "share", to(links()["rendered"]["pdf"]));
  // The list is empty once a request has taken the fault, which shows that the download is under
  // way when the person signs out.
  runUntil([&] { return sandbox.ask("GET", "/failures").empty(); });

  click("Overview");
  signOut();
  runUntil(
      [&] { return !seesNow("Lease of the Corner House.pdf") && !seesNow("Name:") && nothingIsOnItsWay(); });

  // The content host knows the next person by no cookie of the one before.
  sandbox.ask("POST", "/users",
              {{"email", "nora@firm.test"}, {"password", "Pass-Word-1"}, {"name", "Nora New"}});
  signIn("nora@firm.test", "Pass-Word-1");
  reads("Nora New");
  EXPECT_TRUE(given("VelmorArtifacts", "resolve", link).starts_with("Error: "));
  // Only the call counts, not its result: after it, the link that was refused a moment ago
  // resolves for Nora as well.
  links();
  EXPECT_TRUE(given("VelmorArtifacts", "resolve", link).starts_with("{\"url\""));
}
