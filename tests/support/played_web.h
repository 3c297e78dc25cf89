/*
 * Serves invented HTTPS sites from this process. A listener acts as the proxy in `route` and
 * accepts every tunnel, and one server behind it answers from `pages`, telling the sites apart by
 * their Host header. The tunnel's opening is read on a worker thread, while TLS and pages are left
 * to the main loop, which therefore has to run before a page can arrive.
 */
#pragma once

#include <gio/gio.h>
#include <libsoup/soup.h>

#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "core/run_queue.h"
#include "desktop/web_route.h"
#include "platform/gobject.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// Outside websites whose pages a test writes itself, served by its own main loop to web views that take
/// `route`.
class PlayedWeb {
 public:
  // Pages can be given by body alone, which makes them HTML with status 200. `answer` unpacks the
  // fields by position, so a new or moved field has to be matched there.
  struct Page {
    std::string body;
    std::string type = "text/html";
    int status = 200;
    std::map<std::string, std::string> headers = {};
    /// The request is heard and never answered.
    bool silent = false;
  };

  explicit PlayedWeb(std::initializer_list<std::string> hosts) {
    certify(hosts);
    // Without a path the handler gets the requests for all paths.
    soup_server_add_handler(server_.get(), nullptr, &PlayedWeb::answer, this, nullptr);
    connect<gboolean(GThreadedSocketService*, GSocketConnection*, GObject*)>(
        service_.get(), "run", [this](auto*, GSocketConnection* connection, auto*) -> gboolean {
          lead(connection);
          return TRUE;
        });
    const auto port =
        g_socket_listener_add_any_inet_port(G_SOCKET_LISTENER(service_.get()), nullptr, nullptr);
    route = {.proxy = "http://127.0.0.1:" + std::to_string(port), .certificates = folder_.path()};
  }
  ~PlayedWeb() {
    // First no new connections are taken, then the server drops those it has.
    g_socket_service_stop(service_.get());
    soup_server_disconnect(server_.get());
  }
  PlayedWeb(const PlayedWeb&) = delete;

  /// By their addresses, without a query.
  std::map<std::string, Page> pages;
  /// Method and address of each request, with its query.
  std::vector<std::string> requests;
  /// The cookies that came with the latest one.
  std::string cookies;
  WebRoute route;

 private:
  /// One certificate serves all: who opens a page trusts it by the name of its file.
  void certify(std::initializer_list<std::string> hosts) {
    const auto certificate = (folder_.path() / "certificate").string();
    const auto key = (folder_.path() / "key").string();
    // The key is written without a passphrase (`-nodes`), so that it can be loaded with nobody
    // there to type one.
    const auto openssl = Ref<GSubprocess>::adopt(
        g_subprocess_new(G_SUBPROCESS_FLAGS_STDERR_SILENCE, nullptr, "openssl", "req", "-x509", "-newkey",
                         "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes", "-subj", "/CN=played",
                         "-keyout", key.c_str(), "-out", certificate.c_str(), nullptr));
    // Null means that openssl could not be started, and a failed wait that it ended with an error.
    if (!openssl || !g_subprocess_wait_check(openssl.get(), nullptr, nullptr)) {
      throw std::runtime_error("no certificate");
    }
    // The host "a.test" gets the file "a.test.pem". A host named twice throws, because `copy_file`
    // does not overwrite.
    for (const auto& host : hosts) {
      std::filesystem::copy_file(certificate, folder_.path() / (host + ".pem"));
    }
    certificate_ = Ref<GTlsCertificate>::adopt(
        g_tls_certificate_new_from_files(certificate.c_str(), key.c_str(), nullptr));
  }

  /// Answers the client as a proxy, and hands the tunnel to the server. On a thread of its own: clients also
  /// connect before they have anything to ask.
  void lead(GSocketConnection* connection) {
    auto* plain = G_IO_STREAM(connection);
    std::string head;
    // Read byte by byte up to the blank line, because what follows belongs to the TLS handshake
    // and must stay in the stream. A client that closes early ends the loop with a read of 0.
    for (char next = 0; !head.ends_with("\r\n\r\n"); head += next) {
      if (g_input_stream_read(g_io_stream_get_input_stream(plain), &next, 1, nullptr, nullptr) != 1) return;
    }
    // The client starts its handshake only after this reply. The host it asked for is not looked
    // at, since all tunnels lead to the same server.
    const std::string ready = "HTTP/1.1 200 OK\r\n\r\n";
    g_output_stream_write_all(g_io_stream_get_output_stream(plain), ready.data(), ready.size(), nullptr,
                              nullptr, nullptr);
    // The reference keeps the connection alive after this handler returns and until the posted
    // work has run.
    post([this, connection = Ref<GSocketConnection>::keep(connection)] { serve(connection.get()); });
  }

  void serve(GSocketConnection* connection) {
    const auto secured = Ref<GIOStream>::adopt(
        g_tls_server_connection_new(G_IO_STREAM(connection), certificate_.get(), nullptr));
    const auto here = Ref<GSocketAddress>::adopt(g_socket_connection_get_local_address(connection, nullptr));
    const auto there =
        Ref<GSocketAddress>::adopt(g_socket_connection_get_remote_address(connection, nullptr));
    if (!there) return;  // The client has left.
    soup_server_accept_iostream(server_.get(), secured.get(), here.get(), there.get(), nullptr);
  }

  static void answer(SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, gpointer data) {
    auto& web = *static_cast<PlayedWeb*>(data);
    auto* headers = soup_server_message_get_request_headers(message);
    const auto site = "https://" + std::string(soup_message_headers_get_one(headers, "Host"));
    const char* query = g_uri_get_query(soup_server_message_get_uri(message));
    web.requests.push_back(soup_server_message_get_method(message) + (" " + site) + path +
                           (query ? std::string("?") + query : ""));
    const char* cookies = soup_message_headers_get_list(headers, "Cookie");
    web.cookies = cookies ? cookies : "";

    const auto page = web.pages.find(site + path);
    // The request was noted above, so a test also sees those for pages it did not write.
    if (page == web.pages.end()) return soup_server_message_set_status(message, 404, nullptr);
    const auto& [body, type, status, more, silent] = page->second;
    if (silent) return soup_server_message_pause(message);
    for (const auto& [name, value] : more) {
      soup_message_headers_append(soup_server_message_get_response_headers(message), name.c_str(),
                                  value.c_str());
    }
    soup_server_message_set_status(message, static_cast<guint>(status), nullptr);
    // The server takes a copy, so the test may change `pages` while the body is still being sent.
    soup_server_message_set_response(message, type.c_str(), SOUP_MEMORY_COPY, body.data(), body.size());
  }

  TemporaryFolder folder_;
  Ref<GTlsCertificate> certificate_;
  Ref<SoupServer> server_ = Ref<SoupServer>::adopt(soup_server_new(nullptr, nullptr));
  // No limit on threads: each client holds one until it asks for its tunnel, and idle ones could
  // use up a fixed number.
  Ref<GSocketService> service_ = Ref<GSocketService>::adopt(g_threaded_socket_service_new(-1));
};

}  // namespace velmor::test
