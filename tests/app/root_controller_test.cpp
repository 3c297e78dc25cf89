/*
 * Runs the content of the main window in a plain GTK window over a session and checks what a
 * person would see in it. The fixture is also the page host, so what the root controller asks of
 * its surroundings ends in methods here that record the request, refuse it or throw. A test
 * typically signs in, waits until a web view has reported itself ready, then acts through the
 * controller or by script and turns the main loop until the widgets show the result. Sign-in and
 * sign-out go on in the background, so a test has to wait for their effect before it checks it.
 */
#include <adwaita.h>
#include <gtest/gtest.h>

#include <fstream>

#include "app/desktop_root_controller.h"
#include "auth/native_sign_in_services.h"
#include "bridge/page_host.h"
#include "bridge/shell_plugins.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "desktop/web_sign_in_window.h"
#include "identity/ui_error.h"
#include "support/in_page.h"
#include "support/session_fixture.h"
#include "support/web_sheet.h"
#include "support/widgets.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// The content of the main window over a real session, with a web build that the test may damage.
class Shell : public SessionTest, protected PageHost {
 protected:
  // The steps depend on each other: the toolkit must be up before a widget is made, and the build
  // must be copied and announced to updates before root starts.
  Shell() {
    adw_init();
    // Tests overwrite and remove files of the build, so they get a copy in the folder of the test
    // and leave the resource as it was.
    std::filesystem::copy(resource("Web"), build, std::filesystem::copy_options::recursive);
    updates.launchURL(build, "1");
    addRuntimePlugin(plugins, *runtime, *this);
    root = std::make_shared<DesktopRootController>(DesktopRootController::Collaborators{*service,
                                                                                        signInServices,
                                                                                        presenter,
                                                                                        fence,
                                                                                        *accounts,
                                                                                        updates,
                                                                                        websiteData,
                                                                                        appearance,
                                                                                        vault,
                                                                                        connections,
                                                                                        plugins,
                                                                                        *runtime,
                                                                                        *this,
                                                                                        clock,
                                                                                        {}});
    frame = Ref<GtkWidget>::keep(gtk_window_new());
    gtk_window_set_child(GTK_WINDOW(frame.get()), root->widget());
    gtk_window_present(GTK_WINDOW(frame.get()));
    root->start();
  }
  // Closes root while the collaborators that it was given are still alive, since members are
  // destroyed only after this body.
  ~Shell() override { root->close(); }

  // Null as long as no web view is in the tree. The pointer is borrowed, so a test that needs it
  // beyond the life of the page must keep a Ref.
  WebKitWebView* page() const {
    return reinterpret_cast<WebKitWebView*>(
        findWidget(root->widget(), [](auto* widget) { return WEBKIT_IS_WEB_VIEW(widget); }));
  }
  // A button without a text has a null label, which g_strcmp0 accepts.
  GtkWidget* retryButton() const {
    return findWidget(root->widget(), [](GtkWidget* widget) {
      return GTK_IS_BUTTON(widget) && g_strcmp0(gtk_button_get_label(GTK_BUTTON(widget)), "Retry") == 0;
    });
  }
  /// Waits for a page that is not the one given and that has reported itself ready.
  WebKitWebView* freshPage(const WebKitWebView* old = nullptr) {
    runUntil([&] { return page() && page() != old && runtime->isReady(); });
    return page();
  }
  // Returns as soon as a web view exists, which can be before its page is ready. Whoever wants to
  // use the page calls freshPage next.
  void enter() {
    signIn();
    runUntil([&] { return page() != nullptr; });
  }

  bool isActive() const override { return true; }
  Ref<GtkWindow> window() const override { return Ref<GtkWindow>::keep(GTK_WINDOW(frame.get())); }
  void followSession() override { root->showCurrentSession(false); }
  // A call without a section throws at value(), so it cannot pass for an opened account page.
  bool openAccount(const std::optional<std::string>& section,
                   const NativeAuthSessionFence::Authorization&) override {
    accountSection = section.value();
    return true;
  }
  // False keeps the session. Both ways out of it ask here: root through the host, and
  // signInServices through its last callback.
  Task<bool> closeUnsaved() override { co_return !keepsUnsaved; }
  bool openOutside(const std::string&) override { return true; }
  void openResearch(const std::string&, const OfflineAccount&) override {
    throw DesktopFailure::manual("Not now.");
  }

  std::string accountSection;
  bool keepsUnsaved = false;

  // Members are built in this order and destroyed in reverse. So signInServices stands before
  // presenter, which takes it, and root comes last.
  const std::filesystem::path build = folder.path() / "build";
  NativeUpdates updates;
  WebsiteData websiteData{*preferences, folder.path() / "profiles"};
  DesktopPreferences appearance{*preferences};
  Isolated<OfflineVault> vault{std::make_unique<OfflineVault>(folder.path() / "vault", *accounts)};
  NativeSignInServices signInServices{*service, *client, fence, [](const auto&) { return true; },
                                      [this]() -> Task<bool> { co_return co_await closeUnsaved(); }};
  // The callback uses root, which is null until the constructor has made it, so it must not run
  // earlier.
  NativeAuthenticationPresenter presenter{signInServices, [this] { followSession(); }};
  WebSignInWindow connections;
  Plugins plugins;
  Ref<GtkWidget> frame;
  std::shared_ptr<DesktopRootController> root;
};

}  // namespace

TEST_F(Shell, ExplainsALongWaitForTheKeyring) {
  const auto says = [&](const char* text) {
    return findWidget(root->widget(), [&](GtkWidget* widget) {
      return GTK_IS_LABEL(widget) && g_strcmp0(gtk_label_get_text(GTK_LABEL(widget)), text) == 0;
    });
  };
  const auto waits = [&] {
    // Turning the clock that root was given spares the test three real seconds.
    clock.turn(std::chrono::seconds(3));
    runUntil([&] { return says("Waiting for your keyring") != nullptr; });
    keys.release();
    runUntil([&] { return says("Sign in to your Velmor.Law account.") != nullptr; });
  };
  // The same wait is checked at the start and again during a sign-out. The first call of waits
  // releases the keyring, without which enter could not sign in.
  keys.hold();
  waits();

  enter();
  keys.hold();
  root->signOut();
  waits();
}

TEST_F(Shell, ShowsNoPageOfADamagedBuildUntilItIsWholeAgain) {
  std::fstream file(build / "index.html", std::ios::in | std::ios::out);
  const char first = static_cast<char>(file.get());
  // Replaces one byte, so the length of the file stays the same and only its content tells of the
  // damage. The seek is needed between reading and writing, and the flush brings the byte to other
  // readers of the file.
  file.seekp(0).put('!').flush();
  signIn();
  runUntil([&] { return retryButton() != nullptr; });
  EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(frame.get())), retryButton());
  EXPECT_FALSE(page());

  file.seekp(0).put(first).flush();
  gtk_widget_activate(retryButton());
  EXPECT_TRUE(freshPage());
}

TEST_F(Shell, LetsSomebodyWithoutAPageSignOut) {
  std::filesystem::remove(build / "index.html");
  signIn();
  runUntil([&] { return retryButton() != nullptr; });
  root->signOut();
  runUntil([&] { return retryButton() == nullptr; });
  EXPECT_FALSE(fence.authorization());
}

TEST_F(Shell, SignsNobodyOutWhoWouldRatherSaveSomething) {
  enter();
  keepsUnsaved = true;
  root->signOut();
  // A refused sign-out changes nothing that could be waited for, so the test runs what is ready
  // and then looks whether the session is still there.
  runReady();
  EXPECT_THROW(await(signInServices.signIn("ada@example.test", "Wrong-Pass-1", "flow")), NativeAuthUIError);
  EXPECT_TRUE(fence.authorization());
  keepsUnsaved = false;
  root->signOut();
  runUntil([&] { return !fence.authorization(); });
}

TEST_F(Shell, BuildsThePageAnewForEachSession) {
  enter();
  // The Ref keeps the first view allocated, so the later one cannot get the same address and be
  // taken for it.
  const auto first = Ref<WebKitWebView>::keep(freshPage());
  EXPECT_TRUE(gtk_widget_is_focus(GTK_WIDGET(first.get())));
  // A notice about a session that is still the same must leave the page alone. Only the sign-out
  // below removes it.
  notify(SessionChanged{});
  for (int i = 0; i < 2; ++i) await(WebBuild::verify(build));  // Longer than a new page would take.
  EXPECT_EQ(page(), first.get());

  await(signOut());
  runUntil([&] { return !page(); });
  enter();
  EXPECT_NE(freshPage(), first.get());
}

TEST_F(Shell, OpensThePagesOfAMenuAndGoesBack) {
  enter();
  auto* view = freshPage();
  for (const std::string section : {"profile", "account", "subscriptions"}) {
    root->open("/" + section);
    EXPECT_EQ(accountSection, section);
  }
  root->open("/settings");
  // True asks for the way back and false for the way forward. Here there is nothing to go back to
  // yet; after /downloads the way back leads to /ask, and going there opens the way forward.
  EXPECT_FALSE(root->canNavigate(true));
  root->open("/downloads");
  runUntil([&] { return root->canNavigate(true); });
  EXPECT_STREQ(webkit_web_view_get_uri(view), "capacitor://localhost/downloads");
  root->navigate(true);
  runUntil([&] { return root->canNavigate(false); });
  EXPECT_STREQ(webkit_web_view_get_uri(view), "capacitor://localhost/ask");
}

TEST_F(Shell, SaysWhyALinkToTheResearchSiteDoesNotOpen) {
  enter();
  inPage(GTK_WIDGET(freshPage()), "Object.assign(document.createElement('a'), {href: 'https://" +
                                      std::string(velmor::build::kResearchHost) + "/'}).click()");
  // The window of the fixture is toplevel 0 and the dialog becomes 1. Until then the item is null,
  // which the type check answers with false, so this can be polled. The list hands over a
  // reference, hence adopt.
  const auto notice = [] {
    return Ref<GtkWidget>::adopt(GTK_WIDGET(g_list_model_get_item(gtk_window_get_toplevels(), 1)));
  };
  runUntil([&] { return ADW_IS_MESSAGE_DIALOG(notice().get()); });
  EXPECT_STREQ(adw_message_dialog_get_heading(ADW_MESSAGE_DIALOG(notice().get())), "Not now.");
}

TEST_F(Shell, EndsABusyPageOnlyIfThePersonAgrees) {
  enter();
  GtkWidget* busy = GTK_WIDGET(freshPage());
  // A variable of the window is lost when the document is loaded anew, so it shows whether the
  // page lived on.
  inPage(busy, "window.typed = 'a letter'");
  keepBusy(busy, "5");
  root->showComputerUseTasks();
  EXPECT_EQ(inPage(busy, "return window.typed"), "a letter");

  keepBusy(busy);
  root->open("/downloads");
  const SheetOver main(window());
  runUntil([&] { return main.sheet() != nullptr; });
  // The question alone must not move the page: it stays where showComputerUseTasks led it until
  // the person consents.
  EXPECT_STREQ(webkit_web_view_get_uri(page()), "capacitor://localhost/research");
  adw_message_dialog_response(ADW_MESSAGE_DIALOG(main.sheet()), "consent");
  runUntil([&] { return g_str_equal(webkit_web_view_get_uri(page()), "capacitor://localhost/downloads"); });
  // After consent the same view goes to the new address; it is not replaced.
  EXPECT_EQ(page(), WEBKIT_WEB_VIEW(busy));
}

TEST_F(Shell, RevivesADeadPageButNotForEver) {
  enter();
  // Deaths 1 and 2 each bring a new page without help. The third, below, brings the Retry button
  // instead, so a page that keeps dying does not start over endlessly.
  for (int death = 1; death <= 2; ++death) {
    auto* old = freshPage();
    webkit_web_view_terminate_web_process(old);
    freshPage(old);
  }
  webkit_web_view_terminate_web_process(page());
  runUntil([&] { return retryButton() != nullptr; });

  gtk_widget_activate(retryButton());
  auto* revived = freshPage();
  webkit_web_view_terminate_web_process(revived);
  // Retry grants new attempts: the next death is again followed by a new page, not by the button.
  EXPECT_TRUE(freshPage(revived));
}
