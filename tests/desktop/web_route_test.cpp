#include "desktop/web_route.h"

#include <gtest/gtest.h>

#include "core/notifications.h"
#include "desktop/web_view.h"
#include "platform/connections_lost.h"
#include "support/hand_fed_server.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// New settings and the request of a page reach the library's network process on two ways, the later perhaps
/// first. Its answer tells that the settings are there.
void awaitSettings(WebKitNetworkSession* session) {
  bool answered = false;
  webkit_cookie_manager_get_accept_policy(
      webkit_network_session_get_cookie_manager(session), nullptr,
      [](GObject* manager, GAsyncResult* result, gpointer data) {
        webkit_cookie_manager_get_accept_policy_finish(WEBKIT_COOKIE_MANAGER(manager), result, nullptr);
        *static_cast<bool*>(data) = true;
      },
      &answered);
  runUntil([&] { return answered; });
}

}  // namespace

/// A connection that died silently looks like this one: it is there, and no answer comes.
TEST(WebRoute, LeavesLostConnections) {
  WebRoute::speakHttp11();
  gtk_init();
  HandFedServer server;
  for (const auto& [proxy, page] :
       {std::pair(std::string(), server.url), {server.url, "http://page.test/"}}) {
    const auto session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral());
    WebRoute{.proxy = proxy}.applyTo(session.get());
    const auto view = makeWebView("network-session", session.get());
    // The library connects ahead of a request, and can leave that connection unused.
    const auto accept = [&] {
      do server.accept();
      while (!server.awaitBytes());
    };
    const auto answer = [&] {
      server.awaitBytes();
      (void)server.receive();
      server.send(
          "HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nCache-Control: no-store\r\nContent-Length: "
          "1\r\n\r\n.");
      runUntil([&] { return !webkit_web_view_is_loading(view.get()); });
    };
    webkit_web_view_load_uri(view.get(), page.c_str());
    accept();
    answer();

    webkit_web_view_reload(view.get());
    answer();  // Over the kept connection.
    EXPECT_FALSE(server.isCalled());

    notify(ConnectionsLost{});
    runReady();
    awaitSettings(session.get());
    webkit_web_view_reload(view.get());
    accept();
    answer();
  }
}
