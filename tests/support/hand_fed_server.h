#pragma once

#include <gio/gio.h>

#include <array>
#include <chrono>
#include <functional>
#include <stdexcept>
#include <string>

#include "platform/gobject.h"
#include "support/loop.h"
#include "support/sandbox.h"

namespace velmor::test {

/// The rest of an answer that says "tea", by gzip.
inline const std::string kCompressedTea =
    "Content-Encoding: gzip\r\nContent-Length: 23\r\n\r\n" +
    std::string("\x1f\x8b\x08\0\0\0\0\0\x02\x03\x2b\x49\x4d\x04\0\xb2\xd7\x86\x8e\x03\0\0\0", 23);

/// A server whose every byte the test sends itself, one connection at a time. All but `accept` block.
class HandFedServer {
 public:
  HandFedServer() : listener_(listen()) {
    const auto address = Ref<GSocketAddress>::adopt(g_socket_get_local_address(listener_.get(), nullptr));
    port_ = std::to_string(g_inet_socket_address_get_port(G_INET_SOCKET_ADDRESS(address.get())));
    url = "http://127.0.0.1:" + port_ + "/";
  }
  /// Speaks TLS, and would speak HTTP/2, with a certificate of the sandbox's authority.
  explicit HandFedServer(const Sandbox& sandbox) : HandFedServer() {
    const auto files = (sandbox.certificates / "localhost").string();
    certificate_ = Ref<GTlsCertificate>::adopt(
        g_tls_certificate_new_from_files((files + ".pem").c_str(), (files + ".key").c_str(), nullptr));
    url = "https://localhost:" + port_ + "/";
  }

  bool isCalled() const { return g_socket_condition_check(listener_.get(), G_IO_IN) != 0; }

  void accept() {
    runUntil([this] { return isCalled(); });
    socket_ = Ref<GSocket>::adopt(g_socket_accept(listener_.get(), nullptr, nullptr));
    g_socket_set_timeout(socket_.get(), 20);
    connection_ =
        Ref<GIOStream>::adopt(G_IO_STREAM(g_socket_connection_factory_create_connection(socket_.get())));
    if (certificate_) greet();
  }
  /// For clients that need the main loop before they say something. Whether they did, rather than leave.
  bool awaitBytes() const {
    runUntil([this] { return g_socket_condition_check(socket_.get(), G_IO_IN) != 0; });
    return g_socket_get_available_bytes(socket_.get()) > 0;
  }
  /// The next bytes of the client.
  std::string hear() const {
    std::string bytes(16'384, 0);
    const auto size = g_input_stream_read(g_io_stream_get_input_stream(connection_.get()), bytes.data(),
                                          bytes.size(), nullptr, nullptr);
    if (size <= 0) throw std::runtime_error("the client left");
    bytes.resize(static_cast<std::size_t>(size));
    return bytes;
  }
  /// The next request, which has no body.
  std::string receive() const {
    std::string request;
    while (!request.ends_with("\r\n\r\n")) request += hear();
    return request;
  }
  /// Whether the client still listened.
  bool send(const std::string& text) const {
    return g_output_stream_write_all(g_io_stream_get_output_stream(connection_.get()), text.data(),
                                     text.size(), nullptr, nullptr, nullptr);
  }
  /// Sends bytes until one was seen: those that follow each other closely are gathered.
  void drip(const std::function<bool()>& seen) const {
    while (!seen()) {
      send("x");
      const auto pause = std::chrono::steady_clock::now() + std::chrono::milliseconds(250);
      runUntil([&] { return seen() || std::chrono::steady_clock::now() > pause; });
    }
    runReady();  // The client waits for more.
  }
  /// Ends the connection as it should be ended.
  void sayGoodbye() const { g_io_stream_close(connection_.get(), nullptr, nullptr); }
  void hangUp() const { g_socket_close(socket_.get(), nullptr); }

  const char* protocol() const {
    return g_tls_connection_get_negotiated_protocol(G_TLS_CONNECTION(connection_.get()));
  }

  std::string url;

 private:
  static Ref<GSocket> listen() {
    auto socket = Ref<GSocket>::adopt(
        g_socket_new(G_SOCKET_FAMILY_IPV4, G_SOCKET_TYPE_STREAM, G_SOCKET_PROTOCOL_TCP, nullptr));
    const auto address = Ref<GSocketAddress>::adopt(g_inet_socket_address_new_from_string("127.0.0.1", 0));
    if (!socket || !g_socket_bind(socket.get(), address.get(), FALSE, nullptr) ||
        !g_socket_listen(socket.get(), nullptr)) {
      throw std::runtime_error("no server");
    }
    return socket;
  }

  void greet() {
    connection_ =
        Ref<GIOStream>::adopt(g_tls_server_connection_new(connection_.get(), certificate_.get(), nullptr));
    std::array<const char*, 3> protocols = {"h2", "http/1.1", nullptr};
    g_tls_connection_set_advertised_protocols(G_TLS_CONNECTION(connection_.get()), protocols.data());
    if (!g_tls_connection_handshake(G_TLS_CONNECTION(connection_.get()), nullptr, nullptr)) {
      throw std::runtime_error("no TLS connection");
    }
  }

  Ref<GSocket> listener_;
  std::string port_;
  Ref<GTlsCertificate> certificate_;
  Ref<GSocket> socket_;
  Ref<GIOStream> connection_;
};

}  // namespace velmor::test
