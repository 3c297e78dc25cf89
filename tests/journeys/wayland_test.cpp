/*
 * Runs the program on a Wayland desktop and checks what depends on windows, focus and workspaces.
 * Links come in from outside, sheets and browser sign-ins take turns with the page, and workspaces
 * hide and show the windows. The desktop belongs to the fixture, so it stands before a test calls
 * start; what a test sets for the start, such as the workspace or the renderer, has to come before
 * that call.
 */
#include "core/formats.h"
#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/wayland_desktop.h"

using namespace velmor::test;

namespace {

/// On X11 the libraries forgive much that ends the program here.
class Wayland : public Journey {
 protected:
  const WaylandDesktop desktop;
};

}  // namespace

TEST_F(Wayland, LeadsThroughSignInALinkTheBrowserAndAPageInASheet) {
  googleInBrowser = true;
  start();
  signIn("ada@example.test");
  reads("Signed in");
  openWithProgram("velmorlaw://library/running");
  reads("/library/running");

  ask("VelmorRuntime", "openIntegration", "{url: 'https://app.velmor.test/mobile/integrations/drive'}");
  // The browser and the second window need not come together, so the next link waits for both. It
  // then has to reach the page while the sheet is open.
  runUntil([&] { return !opened.empty() && desktop.windowsNamed("law.velmor.desktop.journey") == 2; });
  openWithProgram("velmorlaw://library/opened-meanwhile");
  reads("/library/opened-meanwhile");
  openWithProgram("velmorlaw://integrations/completed?status=connected");
  EXPECT_EQ(answer(), R"({"complete":true})");
  reads("/integrations/completed");

  signOut();
  opened.clear();
  press("Continue with Google");
  openWithProgram(signInInBrowser());
  reads("Signed in");

  signOut();
  press("Continue with Apple");
  sheet().runInPage("Sign in with Apple", "document.getElementById('continue').click()");
  reads("Signed in");
}

TEST_F(Wayland, ShowsFreshFiguresToAPersonWhoComesBackFromTheWebsite) {
  g_setenv("GSK_RENDERER", "cairo", TRUE);  // The focus matters here, and not the drawing.
  start();
  // GTK hides the focus after a while, also from a person who needs the keyboard and hasn't touched it yet.
  GtkWindow* window = sheet().window().get();
  runUntil([window] { return gtk_window_is_active(window) == TRUE; });
  // Stands for the hiding that GTK does after a while. The program has to undo it at once, which
  // is why the next line expects the opposite of what is set here.
  gtk_window_set_focus_visible(window, FALSE);
  EXPECT_TRUE(gtk_window_get_focus_visible(window));
  signIn("ada@example.test");
  reads("Signed in");
  const auto turns = [this] { return heard("VelmorRuntime lifecycle"); };
  const int before = turns();
  auto* program = GTK_APPLICATION(g_application_get_default());
  g_action_group_activate_action(G_ACTION_GROUP(program), "settings", nullptr);
  const auto settings = [&] { return gtk_application_get_active_window(program); };
  runUntil([&] { return settings() != sheet().window().get() && gtk_window_is_active(settings()); });
  gtk_window_close(settings());
  click("AI data sharing…");
  press("Allow AI data sharing");
  press("Turn off AI data sharing");
  press("Keep sharing on");
  press("Done");
  runUntil([&] { return sheet().sheet() == nullptr; });
  click("Usage & billing…");
  sees("420");
  EXPECT_EQ(turns(), before);  // Only the windows of the program had the focus.

  press("Manage plan on the website");
  EXPECT_EQ(opened, std::vector<std::string>{"https://app.velmor.test/subscriptions"});
  sandbox.ask("POST", "/failures",
              {{"at", "GET https://api.velmor.test/credits/balance"},
               {"status", 200},
               {"body", {{"totalAvailable", 5420}}}});
  // Leaving the workspace counts as one turn and coming back as another, hence before + 2 at the
  // end. The balance is 5420 by now, but the old figure stays on show until the return.
  desktop.showWorkspace(2);
  runUntil([&] { return turns() == before + 1; });
  EXPECT_TRUE(seesNow("420"));
  desktop.showWorkspace(1);
  sees(velmor::Formats().number(std::int64_t{5420}));
  EXPECT_EQ(turns(), before + 2);

  press("Done");
  closeWindow();
  runUntil([this] { return !services().runtime.isForeground(); });
}

/// Or else a new web build would be taken back for not starting in time.
TEST_F(Wayland, KnowsThatNobodySeesTheWorkspaceItStartsOn) {
  desktop.openOnWorkspace(2);
  start();
  runUntil([this] { return !services().runtime.isForeground(); });
}

TEST_F(Wayland, LeavesTheKeyboardToWhoeverTypesWhileTheProgramResearches) {
  start();
  signIn("ada@example.test");
  reads("Signed in");
  click("Research");
  const std::string box = "const box = document.querySelector('main > :not([hidden]) textarea'); ";
  inPage(page(), box + "box.value = 'May a tenant be evicted?'");
  click("Ask");
  reads("Waiting for its turn");
  // Both are needed: the widget has to have the focus in its window, and the box has to have it
  // within the page, before typed keys arrive there.
  gtk_widget_grab_focus(page());
  inPage(page(), box + "box.focus()");
  const auto type = [&](const std::string& text) {
    desktop.type(text);
    // Were the focus taken away, the text would not reach the box and this would not come true.
    runUntil([&] { return inPage(page(), box + "return box.value").ends_with(text); });
  };
  type("And who keeps ");
  reads("Waits for you on SCC Online");
  type("the deposit?");
  EXPECT_EQ(desktop.windowsNamed("law.velmor.desktop.journey"), 1);

  click("Open SCC Online");
  sees("Sign in to SCC Online to continue this search.");
}
