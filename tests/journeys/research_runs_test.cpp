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
  inPage(page(),
         "document.querySelector('main > :not([hidden]) textarea').value = 'May a tenant be evicted?'");
  click("Ask");
  runUntil(
      [this] { return inPage(page(), "return document.body.innerText").find("3 of 3") != std::string::npos; },
      std::chrono::seconds(180));
  reads("Completed");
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
  std::ranges::replace(title, '/', '_');
  sees(title + ".pdf");

  // An earlier question that the program tells of later.
  inPage(page(), R"(
    const createdAt = "2020-01-01T00:00:00Z";
    const earlier = { id: "earlier", query: "Asked earlier", createdAt, status: "paused", progress: {} };
    window.__velmorDesktop.emit("VelmorAutomation", "statusChanged", { run: earlier }))");
  EXPECT_EQ(inPage(page(), "return [...document.querySelectorAll('.question')].at(-1).innerText"),
            "Asked earlier");
}
