#include "platform/http_message.h"

#include <array>
#include <memory>
#include <string_view>

namespace velmor {
namespace {

constexpr int kMostInterimAnswers = 20;
constexpr auto kNewConnection = "velmor-new-connection";
constexpr auto kProxyPassword = "velmor-proxy-password";

void prepareTls(SoupMessage* message, GSocketClientEvent event, GIOStream* connection) {
  if (event != G_SOCKET_CLIENT_TLS_HANDSHAKING) return;
  g_object_set_data(G_OBJECT(message), kNewConnection, message);
  GTlsConnection* const tls = G_TLS_CONNECTION(connection);
  // Over HTTP/2 the library reads on while nobody takes the data, and never leaves a connection that died.
  std::array<const char*, 2> protocols = {"http/1.1", nullptr};
  g_tls_connection_set_advertised_protocols(tls, protocols.data());
  // Otherwise an answer that was cut off counts as complete.
  g_tls_connection_set_require_close_notify(tls, TRUE);
}

/// The library reads interim answers for as long as they keep coming, and does nothing else meanwhile.
void limitInterimAnswers(SoupMessage* message, const Ref<GCancellable>& stop) {
  connect<void(SoupMessage*)>(message, "got-informational",
                              [stop, count = std::make_shared<int>(0)](SoupMessage*) {
                                if (++*count == kMostInterimAnswers) g_cancellable_cancel(stop.get());
                              });
}

}  // namespace

Ref<SoupMessage> newMessage(const HttpRequest& request, GCancellable* stop) {
  auto message = Ref<SoupMessage>::adopt(soup_message_new(request.method.c_str(), request.url.c_str()));
  if (!message) throw HttpFailure(HttpFailure::Kind::connection);
  if (!request.followsRedirects) soup_message_add_flags(message.get(), SOUP_MESSAGE_NO_REDIRECT);
  connect<void(SoupMessage*, GSocketClientEvent, GIOStream*)>(message.get(), "network-event", prepareTls);
  limitInterimAnswers(message.get(), Ref<GCancellable>::keep(stop));

  SoupMessageHeaders* const headers = soup_message_get_request_headers(message.get());
  // Only what comes as it is can be held against its announced length.
  soup_message_headers_append(headers, "Accept-Encoding", "identity");
  for (const auto& [name, value] : request.headers) {
    soup_message_headers_append(headers, name.c_str(), value.c_str());
  }
  if (!request.body.empty()) {
    const Owned<GBytes, g_bytes_unref> body(g_bytes_new(request.body.data(), request.body.size()));
    soup_message_set_request_body_from_bytes(message.get(), nullptr, body.get());
  }
  return message;
}

bool lostKeptConnection(SoupMessage* message, const GError* error) {
  return g_error_matches(error, G_TLS_ERROR, G_TLS_ERROR_EOF) &&
         !g_object_get_data(G_OBJECT(message), kNewConnection) &&
         soup_message_get_status(message) == SOUP_STATUS_NONE;
}

void watchForProxyPassword(SoupSession* session) {
  connect<void(SoupSession*, SoupMessage*)>(session, "request-queued", [](auto* queue, SoupMessage* queued) {
    // The library's own request for a way through a proxy begins anew once it has the password.
    if (soup_message_get_method(queued) != std::string_view("CONNECT")) return;
    connect<void(SoupMessage*)>(
        queued, "restarted", [queue](auto*) { g_object_set_data(G_OBJECT(queue), kProxyPassword, queue); });
  });
}

bool lostToProxyPassword(SoupSession* session, SoupMessage* message) {
  return g_object_get_data(G_OBJECT(session), kProxyPassword) && !isFromServer(message);
}

bool isFromServer(SoupMessage* message) {
  const std::string_view scheme = g_uri_get_scheme(soup_message_get_uri(message));
  return scheme != "https" ||
         soup_message_get_tls_protocol_version(message) != G_TLS_PROTOCOL_VERSION_UNKNOWN;
}

}  // namespace velmor
