#include "journeys/journey.h"
#include "support/wayland_desktop.h"

using namespace velmor::test;

namespace {

/// On X11 the libraries forgive much that ends the program here.
class Wayland : public Journey {
 protected:
  const WaylandDesktop desktop;
};

}  // namespace

TEST_F(Wayland, LeadsThroughSignInASheetALinkAndTheBrowser) {
  googleInBrowser = true;
  start();
  signIn("ada@example.test");
  reads("Signed in");
  openWithProgram("velmorlaw://library/running");
  reads("/library/running");

  ask("VelmorRuntime", "openIntegration", "{url: 'https://app.velmor.test/mobile/integrations/drive'}");
  runUntil([&] { return desktop.windowsNamed("law.velmor.desktop.journey") == 2; });
  sheet().runInPage("Connect drive", "document.getElementById('connect').click()");
  reads("/integrations/completed");

  signOut();
  press("Continue with Google");
  openWithProgram(signInInBrowser());
  reads("Signed in");
}
