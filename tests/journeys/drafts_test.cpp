/*
 * Checks that what a person types in the page is there again after a restart, and stays with that
 * person. One draft is stored by a script in an older form, another is typed while its encryption
 * is held back until the program quits. After the restart both must be back in their boxes. Then
 * somebody else signs in and finds an empty box, and the data folder must not hold the question in
 * plain text.
 */
#include "journeys/journey.h"
#include "support/files_with.h"
#include "support/in_page.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Into another box, in the form of earlier web builds.
constexpr auto kStoreAsBefore = R"(
  const { keptReply } = await import("/assets/replies.js");
  const { api } = await import("/assets/service.js");
  let secret;
  while (!secret) secret = await keptReply(`${api}/documents/drafts`);
  const key = await crypto.subtle.importKey("raw", new Uint8Array(secret), "AES-GCM", false, ["encrypt"]);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const text = new TextEncoder().encode("To the court of Leeds");
  const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, text);
  localStorage.setItem("draft: Draft", JSON.stringify([[...iv], [...new Uint8Array(data)]])))";

class Drafts : public Journey {
 protected:
  // Reads the value of the box itself, because reads() looks at innerText, which leaves out what
  // is typed into boxes.
  std::string typed(const std::string& box) const {
    return inPage(page(), "return document.querySelector('[aria-label=\"" + box + "\"]').value");
  }
};

}  // namespace

TEST_F(Drafts, OutlastTheProgramAndAreNobodyElses) {
  const std::string question = "Can the tenant of the corner house leave early?";
  start();
  signIn("ada@example.test");
  reads("Signed in");
  inPage(page(), kStoreAsBefore);
  // So long a text that it is not encrypted before the program quits.
  inPage(page(), R"(
    const quitting = new Promise((heard) => __velmorDesktop.addListener("VelmorRuntime", "quitting", heard));
    const { encrypt } = SubtleCrypto.prototype;
    SubtleCrypto.prototype.encrypt = async function (...given) {
      await quitting;
      return encrypt.apply(this, given);
    };
    const box = document.querySelector('[aria-label="Question to research"]');
    for (const letter of ")" +
                     question + R"(") {
      box.value += letter;
      box.dispatchEvent(new Event("input"));
    })");
  // Quitting sends the event that releases the held encryption, so the draft has to be encrypted
  // and stored before the program ends.
  restart();
  reads("Signed in");
  // The draft may come back later than the text "Signed in", so it is polled for.
  runUntil([&] { return typed("Question to research") == question; });
  EXPECT_EQ(typed("Draft"), "To the court of Leeds");

  signOut();
  press("Continue with Google");
  sheet().runInPage("Sign in with Google", "document.getElementById('continue').click()");
  reads("Signed in");
  EXPECT_EQ(typed("Question to research"), "");
  // The program ends first, so that the search also covers what it writes while quitting.
  quit();
  EXPECT_EQ(filesWith(question, data.path()), std::vector<std::string>{});
}
