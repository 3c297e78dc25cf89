#include "platform/http.h"

#include <libsoup/soup.h>

#include "platform/gio.h"
#include "platform/network_thread.h"

namespace velmor {
namespace {

Ref<SoupSession> newSession(const HttpRoute& route, HttpClient::Cookies cookies) {
  // Time limits are ours: the library's count only silence, and in whole seconds. There are enough
  // connections for a few servers that never answer.
  auto session = Ref<SoupSession>::adopt(
      soup_session_new_with_options("timeout", 0, "max-conns", 32, "max-conns-per-host", 6, nullptr));
  if (!route.proxy.empty()) {
    const auto resolver =
        Ref<GProxyResolver>::adopt(g_simple_proxy_resolver_new(route.proxy.c_str(), nullptr));
    soup_session_set_proxy_resolver(session.get(), resolver.get());
  }
  if (!route.authorities.empty()) {
    GlibCheck error;
    const auto authorities =
        Ref<GTlsDatabase>::adopt(g_tls_file_database_new(route.authorities.c_str(), error));
    error.raise();
    soup_session_set_tls_database(session.get(), authorities.get());
  }
  if (cookies == HttpClient::Cookies::kept) {
    soup_session_add_feature_by_type(session.get(), SOUP_TYPE_COOKIE_JAR);
  }
  return session;
}

Ref<SoupMessage> newMessage(const HttpRequest& request) {
  auto message = Ref<SoupMessage>::adopt(soup_message_new(request.method.c_str(), request.url.c_str()));
  if (!message) throw HttpFailure(HttpFailure::Kind::connection);
  if (!request.followsRedirects) soup_message_add_flags(message.get(), SOUP_MESSAGE_NO_REDIRECT);
  for (const auto& [name, value] : request.headers) {
    soup_message_headers_append(soup_message_get_request_headers(message.get()), name.c_str(), value.c_str());
  }
  if (!request.body.empty()) {
    const Owned<GBytes, g_bytes_unref> body(g_bytes_new(request.body.data(), request.body.size()));
    soup_message_set_request_body_from_bytes(message.get(), nullptr, body.get());
  }
  return message;
}

HttpResponse responseOf(SoupMessage* message, const HttpRequest& request) {
  HttpResponse response;
  response.status = static_cast<int>(soup_message_get_status(message));
  // The library writes addresses in its own way.
  response.url =
      request.followsRedirects ? GText(g_uri_to_string(soup_message_get_uri(message))).get() : request.url;
  soup_message_headers_foreach(
      soup_message_get_response_headers(message),
      [](const char* name, const char* value, gpointer headers) {
        static_cast<HttpHeaders*>(headers)->emplace_back(name, value);
      },
      &response.headers);
  return response;
}

std::optional<std::uint64_t> announcedBy(SoupMessage* message) {
  SoupMessageHeaders* const headers = soup_message_get_response_headers(message);
  if (soup_message_headers_get_encoding(headers) != SOUP_ENCODING_CONTENT_LENGTH) return std::nullopt;
  return static_cast<std::uint64_t>(soup_message_headers_get_content_length(headers));
}

HttpStream streamOf(SoupSession* session, GAsyncResult* result, GError** error, const HttpRequest& request,
                    Clock& clock) {
  auto body = std::make_unique<Ref<GInputStream>>(
      Ref<GInputStream>::adopt(soup_session_send_finish(session, result, error)));
  SoupMessage* const message = soup_session_get_async_result_message(session, result);
  return {responseOf(message, request), announcedBy(message), onNetworkThread(std::move(body)), clock,
          request.timeLimit};
}

Task<HttpResponse> receive(HttpClient client, HttpRequest request, std::uint64_t maximumBytes) {
  const auto piece = std::make_shared<Bytes>(65'536);
  auto stream = co_await client.open(request);
  auto response = stream.response();
  if (stream.announced() > maximumBytes) throw HttpFailure(HttpFailure::Kind::tooLarge);
  for (;;) {
    const auto size = co_await stream.read(piece);
    if (size == 0) co_return response;
    if (size > maximumBytes - response.body.size()) throw HttpFailure(HttpFailure::Kind::tooLarge);
    response.body.insert(response.body.end(), piece->begin(),
                         piece->begin() + static_cast<std::ptrdiff_t>(size));
  }
}

}  // namespace

/// Lives on the network thread, where the first request makes the library's session.
struct HttpClient::Session {
  HttpRoute route;
  Cookies cookies;
  Ref<SoupSession> session;

  SoupSession* open() {
    if (!session) session = newSession(route, cookies);
    return session.get();
  }
};

HttpClient::HttpClient(const HttpRoute& route, Cookies cookies, Clock& clock)
    : session_(onNetworkThread(std::make_unique<Session>(route, cookies))), clock_(clock) {}

Task<HttpStream> HttpClient::open(HttpRequest request) {
  co_return co_await httpWithin(clock_, request.timeLimit,
                                gioCall<HttpStream>(
                                    [session = session_, request](auto* stop, auto ready, auto data) {
                                      soup_session_send_async(session->open(), newMessage(request).get(),
                                                              G_PRIORITY_DEFAULT, stop, ready, data);
                                    },
                                    [request, &clock = clock_](auto* session, auto* result, auto** error) {
                                      return streamOf(SOUP_SESSION(session), result, error, request, clock);
                                    },
                                    networkLoop()));
}

Task<HttpResponse> HttpClient::send(HttpRequest request, std::uint64_t maximumBytes) {
  co_return co_await httpWithin(clock_, request.timeLimit, receive(*this, request, maximumBytes));
}

}  // namespace velmor
