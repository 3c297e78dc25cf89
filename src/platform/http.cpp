#include "platform/http.h"

#include <libsoup/soup.h>

#include "platform/gio.h"

namespace velmor {
namespace {

Ref<SoupSession> newSession(const HttpRoute& route, HttpClient::Cookies cookies) {
  // Time limits are ours: the library's count only silence, and in whole seconds.
  auto session =
      Ref<SoupSession>::adopt(soup_session_new_with_options("timeout", 0, "max-conns-per-host", 6, nullptr));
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

std::string addressOf(SoupMessage* message) {
  return GText(g_uri_to_string(soup_message_get_uri(message))).get();
}

HttpResponse responseOf(SoupMessage* message, std::string url) {
  HttpResponse response;
  response.status = static_cast<int>(soup_message_get_status(message));
  response.url = std::move(url);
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

Task<HttpStream> begin(Ref<SoupSession> session, HttpRequest request, Clock& clock) {
  const auto message = newMessage(request);
  const auto asked = addressOf(message.get());
  const auto body = co_await exchange(
      clock, request.timeLimit,
      gioCall<Ref<GInputStream>>(
          [session, message](auto* stop, auto ready, auto data) {
            soup_session_send_async(session.get(), message.get(), G_PRIORITY_DEFAULT, stop, ready, data);
          },
          [](auto* source, auto* result, auto** error) {
            return Ref<GInputStream>::adopt(soup_session_send_finish(SOUP_SESSION(source), result, error));
          }));
  // The library writes addresses in its own way, so the request's text is kept where it can be.
  const auto answered = addressOf(message.get());
  co_return HttpStream(responseOf(message.get(), answered == asked ? request.url : answered),
                       announcedBy(message.get()), body, clock, request.timeLimit);
}

Task<HttpResponse> receive(Ref<SoupSession> session, HttpRequest request, std::uint64_t maximumBytes,
                           Clock& clock) {
  constexpr std::size_t kPiece = 65'536;
  auto stream = co_await begin(session, request, clock);
  auto response = stream.response();
  if (stream.announced() > maximumBytes) throw HttpFailure(HttpFailure::Kind::tooLarge);
  for (;;) {
    const auto piece = co_await stream.read(kPiece);
    if (piece->empty()) co_return response;
    if (piece->size() > maximumBytes - response.body.size()) throw HttpFailure(HttpFailure::Kind::tooLarge);
    response.body.insert(response.body.end(), piece->begin(), piece->end());
  }
}

}  // namespace

HttpClient::HttpClient(const HttpRoute& route, Cookies cookies, Clock& clock)
    : session_(newSession(route, cookies)), clock_(clock) {}

Task<HttpStream> HttpClient::open(HttpRequest request) {
  co_return co_await begin(session_, request, clock_);
}

Task<HttpResponse> HttpClient::send(HttpRequest request, std::uint64_t maximumBytes) {
  co_return co_await exchange(clock_, request.timeLimit, receive(session_, request, maximumBytes, clock_));
}

}  // namespace velmor
