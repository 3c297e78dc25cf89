/*
 * Follows one installation from a refused update to a running one. The sandbox withholds its
 * approval and offers a changed web build, the program exports a request, and the test hands that
 * request back as the approval. After a first restart the check finds the build; after a second
 * the build is on show, and the sandbox has heard that it is healthy.
 */
#include "desktop/bring_to_front.h"
#include "journeys/journey.h"
#include "places.h"
#include "platform/files.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Somebody who looks for newer web builds.
class WebBuildUpdates : public Journey {
 protected:
  void openSettings() const {
    g_action_group_activate_action(G_ACTION_GROUP(g_application_get_default()), "settings", nullptr);
    // A check needs the program in front, which it is not while the focus takes long to get there.
    runUntil([this] {
      // The page's own window has to lose the focus first; otherwise the wait could end before the
      // settings have opened.
      const bool hasLeft = !gtk_window_is_active(GTK_WINDOW(gtk_widget_get_root(page())));
      return hasLeft && hasActiveWindow() && services().runtime.isForeground();
    });
  }
  /// Offers the web build of today with this text at its end.
  void release(const std::string& text) const {
    const TemporaryFolder folder;
    std::filesystem::copy(VELMOR_SOURCE "/web", folder.path(), std::filesystem::copy_options::recursive);
    std::ofstream(folder.path() / "index.html", std::ios::app) << "<footer>" << text << "</footer>";
    sandbox.ask("POST", "/releases", {{"web", folder.path().string()}});
  }
  std::vector<std::string> heardEvents() const {
    std::vector<std::string> types;
    const Json state = sandbox.ask("GET", "/updates");
    for (const Json& event : state.at("events")) types.push_back(event.at("type"));
    return types;
  }
  std::string exportRequest() const {
    const auto file = data.path() / "request.json";
    press("Export approval request…");
    type("Name:", file);
    press("Save");
    // The file appears some time after the press. As its existence is the signal, a second export
    // to the same name would end the wait at once.
    runUntil([&] { return std::filesystem::exists(file); });
    return std::string(textOf(readFile(file, 1 << 20)));
  }
};

}  // namespace

TEST_F(WebBuildUpdates, ArriveOnceTheInstallationIsApproved) {
  sandbox.ask("POST", "/updates", {{"approves", false}});
  release("What is new");
  start();
  signIn("ada@example.test");
  reads("Signed in");
  openSettings();
  press("Updates");
  press("Check for Updates…");
  sees("This desktop installation is waiting for update approval.");

  press("Device approval…");
  const auto request = exportRequest();
  EXPECT_NE(request.find(R"("proofType" : "desktop-key-v1")"), std::string::npos) << request;
  EXPECT_EQ(parseJson(request).at("ownerId"), services().accounts.requireAccount().ownerId);
  sandbox.ask("POST", "/updates/approve", parseJson(request));

  restart();
  reads("Signed in");
  runUntil([this] { return services().runtime.isReady(); });  // Only then is there a check.
  openSettings();
  press("Updates");
  press("Check for Updates…");
  sees("An update is ready. Quit and reopen Velmor.Law to use it.");
  restart();
  reads("What is new");
  // The list is compared whole, so an event too many or in another order keeps the wait from
  // ending.
  runUntil([&] { return heardEvents() == std::vector<std::string>{"verified", "activate", "healthy"}; });
}
