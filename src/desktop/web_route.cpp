#include "desktop/web_route.h"

#include "core/url.h"
#include "platform/gobject.h"

namespace velmor {

void WebRoute::applyTo(WebKitNetworkSession* session) const {
  if (proxy.empty()) return;
  const Owned<WebKitNetworkProxySettings, webkit_network_proxy_settings_free> settings(
      webkit_network_proxy_settings_new(proxy.c_str(), nullptr));
  webkit_network_session_set_proxy_settings(session, WEBKIT_NETWORK_PROXY_MODE_CUSTOM, settings.get());
}

void WebRoute::admit(WebKitNetworkSession* session, const std::string& url) const {
  const auto parsed = Url::parse(url);
  if (!certificate || !parsed || !parsed->host()) return;
  const auto pem = certificate(*parsed->host());
  if (pem.empty()) return;
  const auto allowed = Ref<GTlsCertificate>::adopt(
      g_tls_certificate_new_from_pem(pem.c_str(), static_cast<gssize>(pem.size()), nullptr));
  if (!allowed) return;
  webkit_network_session_allow_tls_certificate_for_host(session, allowed.get(), parsed->host()->c_str());
}

}  // namespace velmor
