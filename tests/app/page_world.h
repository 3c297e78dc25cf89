/*
 * Holds a page together with what it needs of the program, and acts as its host. Tests `serve` the
 * methods they want to play, load the page with `openPage`, which returns once it is ready, and
 * then speak to it through `run` and `call`. Addresses that would leave the page are collected in
 * `outside` and `research` instead of being opened.
 */
#pragma once

#include <adwaita.h>

#include "app/account_page.h"
#include "bridge/page_host.h"
#include "bridge/shell_plugins.h"
#include "content/content_services.h"
#include "core/native_runtime.h"
#include "desktop/web_sign_in_window.h"
#include "platform/network_state.h"
#include "platform/resources.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"
#include "updates/native_updates.h"

namespace velmor::test {

/// One signed-in owner with the real page in a real web view; only the keyring and the network are played.
class PageWorld : public PageHost {
 public:
  PageWorld() {
    adw_init();
    addRuntimePlugin(plugins, runtime, *this);
    addDevicePlugins(plugins, appearance, network, *this);
    addUpdatesPlugin(plugins, updates);
    // A session has to exist before `openPage`, which dereferences the authorization of the fence.
    signIn("ada", 1);
  }

  void signIn(const std::string& owner, std::int64_t generation) {
    await(accounts.activateAccount(owner));
    fence.update(generation, owner);
  }

  /// Answers a method of the page in place of the program.
  void serve(const char* plugin, const char* method, AsyncFunction<Json(PageCall)> reply) {
    // Keeps the reply for as long as the plugin: a lambda that is a coroutine reads its captures
    // from the lambda object, which must outlive a suspended call.
    struct Played {
      AsyncFunction<Json(PageCall)> reply;
      Task<Json> call(PageCall request) { co_return co_await reply(std::move(request)); }
    };
    plugins.add(plugin, Played{std::move(reply)}, {{method, &Played::call}});
  }

  /// Opens the page for the current session and waits until its own scripts have run.
  void openPage(const std::filesystem::path& root = resource("Web")) {
    const auto build = spawn(
        [root]() -> Task<std::shared_ptr<const WebBuild>> { co_return co_await WebBuild::verify(root); });
    // Web storage lies in the temporary folder, so `localStorage` survives a reload within a test
    // but not the test.
    const auto data = folder.path() / "data";
    page = std::make_unique<AccountPage>(AccountPage::Setup{
        .bridge = {fence, accounts, vault, connections, plugins, runtime, *this},
        .preferences = appearance,
        .authorization = *fence.authorization(),
        .build = build,
        .session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new(data.c_str(), data.c_str())),
        .serveContent = [this](const SchemeRequest& request) { content.serve(request); },
        .onOutsideLink = [this](const std::string& url) { outside.push_back(url); },
        .onCrash = [this] { ++crashes; }});
    gtk_window_set_child(GTK_WINDOW(frame.get()), page->widget());
    gtk_window_present(GTK_WINDOW(frame.get()));
    runUntil([this] { return runtime.isReady(); });
  }

  std::string run(const std::string& script) { return inPage(page->widget(), script); }
  // `options` is JavaScript and not JSON, so "{fail: 'coded'}" or a call to `repeat` within it
  // will do. A failed call gives the text of its error instead of throwing here.
  std::string call(const std::string& plugin, const std::string& method, const std::string& options = "{}") {
    askFromPage(page->widget(), plugin, method, options);
    return answerInPage(page->widget());
  }

  bool isActive() const override { return true; }
  Ref<GtkWindow> window() const override { return Ref<GtkWindow>::keep(GTK_WINDOW(frame.get())); }
  void followSession() override {}
  bool openAccount(const std::optional<std::string>&, const NativeAuthSessionFence::Authorization&) override {
    return false;
  }
  Task<bool> closeUnsaved() override { co_return true; }
  bool openOutside(const std::string& url) override {
    outside.push_back(url);
    return true;
  }
  void openResearch(const std::string& url, const OfflineAccount&) override { research.push_back(url); }

  // Members are destroyed from the last to the first. The folder stands first because others keep
  // their files in it, and `page` follows what it refers to, so it goes before the vault, the
  // runtime and the plugins.
  TemporaryFolder folder;
  NativeRuntime runtime{Clock::system()};
  Preferences preferences{folder.path() / "preferences.json"};
  NetworkState network;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  DesktopPreferences appearance{preferences};
  Isolated<OfflineVault> vault{std::make_unique<OfflineVault>(folder.path() / "vault", accounts)};
  NativeAuthSessionFence fence;
  NativeUpdates updates;
  WebSignInWindow connections;
  HttpClient http{HttpRoute{}};
  ContentServices content{{.http = http,
                           .vault = vault,
                           .accounts = accounts,
                           .transitFolder = emptyTransitFolder(folder.path() / "transit"),
                           .openOutside = [this](const std::string& url) { return openOutside(url); },
                           .clock = Clock::system()}};
  Plugins plugins;
  // Members are built before the constructor's body reaches `adw_init`, yet a window needs GTK to
  // be initialized; hence `gtk_init` within the initializer.
  Ref<GtkWidget> frame = Ref<GtkWidget>::keep((gtk_init(), gtk_window_new()));
  std::unique_ptr<AccountPage> page;
  std::vector<std::string> outside, research;
  int crashes = 0;
};

}  // namespace velmor::test
