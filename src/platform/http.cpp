#include "platform/http.h"

#include <libsoup/soup.h>

#include "core/build_settings.h"
#include "platform/gio.h"
#include "platform/http_message.h"
#include "platform/network_state.h"
#include "platform/network_thread.h"

namespace velmor {
namespace {

Ref<SoupSession> newSession(const HttpRoute& route, SoupCookieJar* cookies) {
  // Time limits are ours: the library's count only silence, and in whole seconds. They run while a request
  // waits for a connection, so there are enough even beside many slow transfers.
  auto session = Ref<SoupSession>::adopt(
      soup_session_new_with_options("timeout", 0, "max-conns", 128, "max-conns-per-host", 32, nullptr));
  // Firewalls commonly refuse whoever doesn't say which program it is.
  soup_session_set_user_agent(session.get(), ("Velmor.Law/" + std::string(build::kVersion)).c_str());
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
  if (cookies) soup_session_add_feature(session.get(), SOUP_SESSION_FEATURE(cookies));
  watchForProxyPassword(session.get());
  return session;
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

/// Some stores compress whatever they keep. The announced length is that of the compressed body then, which
/// for a small file is the longer one.
std::optional<std::uint64_t> announcedBy(SoupMessage* message) {
  SoupMessageHeaders* const headers = soup_message_get_response_headers(message);
  const bool isWithLength = soup_message_headers_get_encoding(headers) == SOUP_ENCODING_CONTENT_LENGTH;
  if (!isWithLength || soup_message_headers_get_one(headers, "Content-Encoding")) return std::nullopt;
  return static_cast<std::uint64_t>(soup_message_headers_get_content_length(headers));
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

/// Lives on the network thread.
class HttpClient::Session {
 public:
  Session(HttpRoute route, Cookies cookies) : route_(std::move(route)) {
    if (cookies == Cookies::kept) cookies_ = Ref<SoupCookieJar>::adopt(soup_cookie_jar_new());
  }

  /// What is under way goes on; later requests open new connections.
  void leaveConnections() { library_ = nullptr; }

  static Task<HttpStream> open(std::shared_ptr<Session> session, HttpRequest request, Clock& clock) {
    const auto knowsPassword = std::make_shared<bool>(false);
    for (;;) {
      if (const auto stream = co_await ask(session, request, knowsPassword, clock)) co_return *stream;
    }
  }

 private:
  /// Gives nothing if a kept connection was lost, which is no longer kept then, or if all that came of the
  /// request is that a proxy now `knowsPassword`.
  static Task<std::optional<HttpStream>> ask(std::shared_ptr<Session> session, HttpRequest request,
                                             std::shared_ptr<bool> knowsPassword, Clock& clock) {
    co_return co_await gioCall<std::optional<HttpStream>>(
        [session, request](auto* stop, auto ready, auto data) { session->start(request, stop, ready, data); },
        [session, request, knowsPassword, &clock](auto* library, auto* result, auto** error) {
          return session->finish(SOUP_SESSION(library), result, error, request, *knowsPassword, clock);
        },
        networkLoop());
  }

  void start(const HttpRequest& request, GCancellable* stop, GAsyncReadyCallback ready, gpointer data) {
    if (!library_) library_ = newSession(route_, cookies_.get());
    soup_session_send_async(library_.get(), newMessage(request, stop).get(), G_PRIORITY_DEFAULT, stop, ready,
                            data);
  }
  std::optional<HttpStream> finish(SoupSession* library, GAsyncResult* result, GError** error,
                                   const HttpRequest& request, bool& knowsPassword, Clock& clock) {
    auto body = std::make_unique<Ref<GInputStream>>(
        Ref<GInputStream>::adopt(soup_session_send_finish(library, result, error)));
    SoupMessage* const message = soup_session_get_async_result_message(library, result);
    if (lostKeptConnection(message, *error)) {
      g_clear_error(error);
      leaveConnections();
      return std::nullopt;
    }
    if (lostToProxyPassword(library, message) && !std::exchange(knowsPassword, true)) {
      g_clear_error(error);
      return std::nullopt;
    }
    if (!*error && !isFromServer(message)) throw HttpFailure(HttpFailure::Kind::offline);
    return HttpStream(responseOf(message, request), announcedBy(message), onNetworkThread(std::move(body)),
                      clock, request.timeLimit);
  }

  HttpRoute route_;
  Ref<SoupCookieJar> cookies_;
  Ref<SoupSession> library_;  // With its connections; the next request makes one.
};

HttpClient::HttpClient(const HttpRoute& route, Cookies cookies, Clock& clock)
    : session_(onNetworkThread(std::make_unique<Session>(route, cookies))),
      onDoubt_(observe<ConnectionsInDoubt>([session = session_](const auto&) {
        runOn(networkLoop(), [session] { session->leaveConnections(); });
      })),
      clock_(clock) {}

Task<HttpStream> HttpClient::open(HttpRequest request) {
  co_return co_await httpWithin(clock_, request.timeLimit, Session::open(session_, request, clock_));
}

Task<HttpResponse> HttpClient::send(HttpRequest request, std::uint64_t maximumBytes) {
  co_return co_await httpWithin(clock_, request.timeLimit, receive(*this, request, maximumBytes));
}

}  // namespace velmor
