/*
 * Saves cases and single documents from the Downloads page, then checks that they can be read
 * offline, tried again after failures, followed and removed. The fixture starts the program, signs
 * in and opens Downloads; its helpers build small scripts that find a line by its title and a
 * button by its label. Waiting goes by the state text of a line, while calls to the VelmorOffline
 * plugin show what is really stored. Failures are set up in the sandbox service and stay in force
 * until they are deleted.
 */
#include <gtest/gtest.h>

#include "core/formats.h"
#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/picture.h"
#include "support/sandbox_script.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const std::string kCase = "Corner House, Harbour Street";
const std::string kLease = "Lease of the Corner House";
const std::string kAppeal = "Grounds of Appeal";
/// The court has sealed a fourth one.
const std::string kWhole = "3 documents saved on ";

/// Somebody who takes a case along on a train.
class SavedCase : public Journey {
 protected:
  SavedCase() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
    click("Downloads");
  }

  /// The line on the page that has this title, as a script.
  static std::string line(const std::string& title) {
    // The title must match the heading exactly and is pasted between single quotes, so it can't
    // contain an apostrophe. If no line has it, the expression is undefined, which is why its
    // users go on with "?.".
    return "[...document.querySelectorAll('.shelf li')].find((each) => each.querySelector('h3').innerText "
           "=== '" +
           title + "')";
  }
  std::string stateOf(const std::string& title) const {
    return inPage(page(), "return " + line(title) + "?.querySelector('.state').innerText");
  }
  // Just the beginning is compared, because some states end in a date: "Saved on " is enough for a
  // document saved at any time.
  void waitUntil(const std::string& title, const std::string& state) const {
    runUntil([&] { return stateOf(title).starts_with(state); });
  }
  // Gives an expression, not a result. A line that isn't there becomes an empty list, so the
  // search ends in undefined instead of an exception, and hidden buttons with the same label are
  // passed over.
  static std::string buttonAt(const std::string& title, const std::string& label) {
    return "[..." + line(title) +
           "?.querySelectorAll('button') ?? []].find((each) => !each.hidden && each.innerText === '" + label +
           "')";
  }
  void clickAt(const std::string& title, const std::string& label) const {
    // What is tried again by itself can take the button away at any moment.
    const auto press =
        "const button = " + buttonAt(title, label) + "; button?.click(); return Boolean(button)";
    // Finding and clicking happen in one script, so the page can't take the button away between
    // the two. The script says whether there was a button, and it is run again until there was.
    runUntil([&] { return inPage(page(), press) == "true"; });
  }
  /// Again and again, as long as the button is there.
  void hammerAt(const std::string& title, const std::string& label) const {
    // The first click waits for the button to appear; without it the loop below could end before
    // it began. The loop then finds the button afresh every 50 milliseconds until it is gone or
    // hidden.
    clickAt(title, label);
    inPage(page(), "for (let button; button = " + buttonAt(title, label) +
                       ";) { button.click(); await new Promise((done) => setTimeout(done, 50)); }");
  }

  void agree() const { inPage(page(), "document.querySelector('dialog button:last-child').click()"); }

  // Options are pasted in as a script expression, so keys without quotes will do. The answer of
  // the plugin must be JSON.
  Json given(const std::string& method, const std::string& options = "{}") const {
    ask("VelmorOffline", method, options);
    return parseJson(answer());
  }
  /// Every saved file with its digest, as the page reads it.
  std::string savedFiles() const {
    // Each file is fetched by the address that resolveAsset gives, so this also tests the way by
    // which the page reads it. The result has one line per file, an id and the SHA-256 in hex,
    // sorted so that two lists can be compared as plain text.
    return inPage(page(), R"(
      const call = (method, options = {}) => window.webkit.messageHandlers.velmorDesktop.postMessage(
        { plugin: "VelmorOffline", method, options });
      const files = [];
      for (const { manifest: { resource, assets } } of (await call("list")).resources) {
        for (const { id: assetId } of assets) {
          const { url } = await call("resolveAsset", { resource, assetId });
          const digest = await crypto.subtle.digest("SHA-256", await (await fetch(url)).arrayBuffer());
          const bytes = Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0"));
          files.push(`${assetId} ${bytes.join("")}\n`);
        }
      }
      return files.sort().join("");)");
  }
  /// The same as the service has them.
  static std::string filesOfService() {
    // Builds the same lines as savedFiles, with ids of the form name-kind and in sorted order.
    // Sealed documents are left out, since they aren't expected among the saved ones.
    return printedInSandbox(R"(
import hashlib, cases, documents
files = [(name, kind) for name in cases.CASES[cases.CASE][1] if name not in cases.SEALED
         for kind in cases.kinds(name, "all")]
digest = lambda *file: hashlib.sha256(documents.make_file(file[0], 1, file[1])[1]).hexdigest()
print(*sorted(f"{name}-{kind} {digest(name, kind)}\n" for name, kind in files), sep="", end="")
)");
  }
  void loseTheNetwork() {
    // The connection is reported as lost, and the sandbox also drops whatever is still sent, with
    // a pattern of its own for CONNECT requests.
    connect(false);
    for (const char* everything : {"*", "CONNECT *"}) {
      sandbox.ask("POST", "/failures", {{"at", everything}, {"drop", true}});
    }
  }
};

}  // namespace

TEST_F(SavedCase, StandsBesideWhatIsFollowed) {
  // The subscription changes at the service first; the explicit synchronization then lets the
  // program learn of it without waiting for its own time to do so.
  const auto follow = [&](const std::string& document, bool followed) {
    sandbox.ask("POST", "/subscriptions", {{"document", document}, {"followed", followed}});
    given("synchronizeSubscriptions");
    click("Downloads");
  };
  const std::string matter = "Appeal 112 of 2026";
  // The second round starts from what the first one left behind, so a matter that was removed must
  // be saved again when it is followed again.
  for (int time = 0; time < 2; ++time) {
    follow("court_case:112-2026", true);
    waitUntil(matter, "Followed, and saved on ");
    follow("court_case:112-2026", false);
    clickAt(matter, "Remove");
    waitUntil(matter, "Not saved");
  }

  // One reference comes from saving and one from following. The lease is taken as the first
  // resource because the matter above has been removed by then.
  const auto isKeptTwice = [&] { return given("list")["resources"][0]["references"].size() == 2; };
  clickAt(kLease, "Save");
  waitUntil(kLease, "Saved on ");
  follow("lease", true);
  runUntil(isKeptTwice);
  // This takes back the saving by hand. The copy must stay, because following still refers to it.
  clickAt(kLease, "Remove");
  waitUntil(kLease, "Followed, and saved on ");
  clickAt(kLease, "Save");
  runUntil(isKeptTwice);
  follow("lease", false);
  // Clicks that come while the removal is already under way must not bring up a message that the
  // document isn't saved; the last line looks for that.
  hammerAt(kLease, "Remove");
  waitUntil(kLease, "Not saved");
  EXPECT_EQ(inPage(page(), "return document.body.innerText.includes('not saved on this device')"), "false");
}

TEST_F(SavedCase, IsReadWithoutANetwork) {
  clickAt(kCase, "Save case");
  waitUntil(kCase, kWhole);
  EXPECT_GT(heard("VelmorOffline downloadProgress"), 3);
  clickAt(kLease, "Save");
  waitUntil(kLease, "Saved on ");
  // The closing brace is left off on purpose: the same beginning serves to store the reply, with
  // more fields added, and later to ask for it.
  const std::string reply = "{url: 'https://api.velmor.test/cases/C-2026-1', ownerId: '" +
                            services().accounts.requireAccount().ownerId + "'";
  given("cacheResponse", reply + ", method: 'GET', status: 200, mimeType: 'text/plain', bodyBase64: 'AP8='}");

  // The network goes before the restart, so the program has to start from what it has stored.
  loseTheNetwork();
  restart();
  reads("Working offline");
  click("Downloads");
  waitUntil(kCase, kWhole);
  EXPECT_EQ(savedFiles(), filesOfService());
  savePicture(GTK_WINDOW(gtk_widget_get_root(page())), "downloads");
  EXPECT_EQ(given("getCachedResponse", reply + "}")["bodyBase64"], "AP8=");
  clickAt(kLease, "Read");
  sees("Lease of the Corner House.pdf");

  const auto used = given("status")["usedBytes"].get<std::int64_t>();
  reads(Formats().storage(used) + " of 1 GB used");
  clickAt(kCase, "Remove");
  reads("Remove “" + kCase + "” from this computer?");
  // Asking alone must change nothing; the case is still whole until the person agrees.
  EXPECT_TRUE(stateOf(kCase).starts_with(kWhole));
  agree();
  // The appeal was saved as part of the case and goes with it. The lease belongs to the case too,
  // but was also saved by itself, so it stays as the one remaining resource.
  waitUntil(kAppeal, "Not saved");
  waitUntil(kLease, "Saved on ");
  EXPECT_LT(given("status")["usedBytes"].get<std::int64_t>(), used);
  EXPECT_EQ(given("list")["resources"].size(), 1U);
}

TEST_F(SavedCase, TellsWhatIsTriedAgain) {
  // Earlier rules are deleted first, so each call starts from a single failure.
  const auto refuse = [&](const std::string& at, int status) {
    sandbox.ask("DELETE", "/failures");
    sandbox.ask("POST", "/failures", {{"at", at}, {"status", status}});
  };
  refuse("*/offline-catalog", 500);
  clickAt(kCase, "Save case");
  waitUntil(kCase, "What belongs to this case could not be looked up yet. It is tried again.");
  refuse("*/assets/*", 403);
  clickAt(kCase, "Try again");
  waitUntil(kCase, "0 of 3 documents saved. Interrupted. It is tried again by itself.");
  // The lease matches this rule and the next, and the expected text needs the 404 to count for it.
  // That gives one document that could not be saved and two that are tried again, three in all.
  refuse("*/assets/lease/*", 404);
  sandbox.ask("POST", "/failures", {{"at", "*/assets/*"}, {"status", 403}});
  clickAt(kCase, "Try again");
  waitUntil(kCase, "0 of 3 documents saved, 1 could not be saved, 2 will be tried again");
  sandbox.ask("DELETE", "/failures");
  clickAt(kCase, "Try again");
  waitUntil(kCase, kWhole);

  refuse("*/offline-catalog", 500);
  // The case is already whole here, so a failed lookup must be reported even when earlier copies
  // exist.
  clickAt(kCase, "Save again");
  reads("1 can't be. What belongs to this case could not be looked up yet. It is tried again.");
}

TEST_F(SavedCase, LetsADocumentGoThatTheServiceRefuses) {
  clickAt(kCase, "Save case");
  waitUntil(kCase, kWhole);
  sandbox.ask("POST", "/failures", {{"at", "*/content-manifests"}, {"status", 403}});
  // The appeal is already there through the case, yet saving it by itself needs a manifest, which
  // the service now refuses.
  clickAt(kAppeal, "Save");
  reads("This content is no longer authorized");
  clickAt(kCase, "Remove");
  agree();
  waitUntil(kCase, "Not saved");
  // The refused saving leaves an entry of its own that outlives the case. It must be possible to
  // remove it too, so that the list ends up empty.
  clickAt(kAppeal, "Remove");
  waitUntil(kAppeal, "Not saved");
  EXPECT_TRUE(given("list")["resources"].empty());
}
