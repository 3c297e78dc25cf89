#include "desktop/web_route.h"

#include "core/notifications.h"
#include "platform/connections_lost.h"
#include "platform/gobject.h"

namespace velmor {
namespace {

void setProxy(WebKitNetworkSession* session, const std::string& proxy) {
  if (proxy.empty()) {
    webkit_network_session_set_proxy_settings(session, WEBKIT_NETWORK_PROXY_MODE_DEFAULT, nullptr);
    return;
  }
  const Owned<WebKitNetworkProxySettings, webkit_network_proxy_settings_free> settings(
      webkit_network_proxy_settings_new(proxy.c_str(), nullptr));
  webkit_network_session_set_proxy_settings(session, WEBKIT_NETWORK_PROXY_MODE_CUSTOM, settings.get());
}

/// The library waits up to a quarter of an hour for a connection that died silently, also when the page is
/// loaded again. It leaves its connections only for other settings.
void leaveLostConnections(WebKitNetworkSession* session, const std::string& proxy) {
  const auto leave = [session, proxy](const ConnectionsLost&) {
    webkit_network_session_set_proxy_settings(session, WEBKIT_NETWORK_PROXY_MODE_NO_PROXY, nullptr);
    setProxy(session, proxy);
  };
  g_object_set_data_full(G_OBJECT(session), "velmor-lost-connections",
                         new Observer(observe<ConnectionsLost>(leave)),
                         [](gpointer observer) { delete static_cast<Observer*>(observer); });
}

}  // namespace

void WebRoute::speakHttp11() { g_setenv("SOUP_FORCE_HTTP1", "1", TRUE); }

void WebRoute::applyTo(WebKitNetworkSession* session) const {
  setProxy(session, proxy);
  leaveLostConnections(session, proxy);

  if (certificates.empty()) return;
  for (const auto& file : std::filesystem::directory_iterator(certificates)) {
    if (file.path().extension() != ".pem") continue;
    const auto allowed =
        Ref<GTlsCertificate>::adopt(g_tls_certificate_new_from_file(file.path().c_str(), nullptr));
    const std::string host = file.path().stem();
    if (allowed) webkit_network_session_allow_tls_certificate_for_host(session, allowed.get(), host.c_str());
  }
}

}  // namespace velmor
