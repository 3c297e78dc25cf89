/*
 * Takes one signed-in person through the research page: a question runs to its end, its report
 * becomes a saved PDF, a second run has one search skipped, and an event brings in an older run.
 * What the page shows is compared with the run that the sandbox service lists. The steps build on
 * each other: the login for the research site is saved before the first question, and the held
 * requests are released before the second run is expected to complete.
 */
#include <algorithm>

#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/picture.h"

using namespace velmor;
using namespace velmor::test;

/// A question becomes saved findings, of which page, computer and service think the same.
TEST_F(Journey, ResearchesAQuestion) {
  start();
  signIn("ada@example.test");
  reads("Signed in");
  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"},
                                        services().accounts.requireAccount()));
  click("Research");
  // The question is pasted between single quotes in a script, so it must not contain an
  // apostrophe. The selector passes over hidden views and takes the textarea of the visible one.
  const auto research = [this](const std::string& question) {
    inPage(page(), "document.querySelector('main > :not([hidden]) textarea').value = '" + question + "'");
    click("Ask");
  };
  research("May a tenant be evicted?");
  runUntil(
      [this] { return inPage(page(), "return document.body.innerText").find("3 of 3") != std::string::npos; },
      std::chrono::seconds(180));
  reads("Completed");
  // The page and the service are waited for separately, because the report below is read from the
  // service as the last message of the run.
  runUntil([this] { return sandbox.ask("GET", "/runs")[0].at("state") == "completed"; });

  const Json run = sandbox.ask("GET", "/runs")[0];
  const Json& report = run.at("messages").back();
  EXPECT_EQ(run.at("charge"), 5);
  EXPECT_GT(report.at("source_count"), 0);
  reads(report.at("paragraph_count").dump() + " paragraphs from " + report.at("source_count").dump() +
        " sources");
  click("Findings");
  reads("Save PDF");
  savePicture(GTK_WINDOW(gtk_widget_get_root(page())), "research");
  click("Save PDF");
  reads("The judgement is saved with the findings.");
  click("Read PDF");
  auto title = inPage(page(), "return document.querySelector('.shelf .shelf h3').innerText");
  // A slash can't be part of a file name, so a title like "A/B" is looked for as "A_B.pdf".
  std::ranges::replace(title, '/', '_');
  sees(title + ".pdf");

  // A part doesn't look like the whole.
  sandbox.ask("POST", "/failures", {{"at", "*/NoteView.aspx*"}, {"held", true}});
  research("Who repairs the roof?");
  reads("Skip this search");
  click("Skip this search");
  reads("1 of 3 searches");
  // The skipped search is already lost, so the run should end at 2 of 3 once the others may go on.
  sandbox.ask("DELETE", "/failures");
  reads("Completed · 2 of 3 searches");
  click("Findings");
  reads("2 of 3 planned searches were carried out.");

  // An earlier question that the program tells of later.
  inPage(page(), R"(
    const createdAt = "2020-01-01T00:00:00Z";
    const earlier = { id: "earlier", query: "Asked earlier", createdAt, status: "paused", progress: {} };
    window.__velmorDesktop.emit("VelmorAutomation", "statusChanged", { run: earlier }))");
  // The event arrives last, but its run dates from 2020, so it is looked for at the end of the
  // questions.
  EXPECT_EQ(inPage(page(), "return [...document.querySelectorAll('.question')].at(-1).innerText"),
            "Asked earlier");
}
