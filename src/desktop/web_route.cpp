#include "desktop/web_route.h"

#include "platform/gobject.h"

namespace velmor {

void WebRoute::applyTo(WebKitNetworkSession* session) const {
  if (proxy.empty()) return;
  const Owned<WebKitNetworkProxySettings, webkit_network_proxy_settings_free> settings(
      webkit_network_proxy_settings_new(proxy.c_str(), nullptr));
  webkit_network_session_set_proxy_settings(session, WEBKIT_NETWORK_PROXY_MODE_CUSTOM, settings.get());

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
