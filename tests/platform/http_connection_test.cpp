/*
 * Checks how the HTTP client treats single connections: when one is reused, retried or dropped,
 * and which kind of failure a broken one gives. The tests play the server, or a proxy, by hand: a
 * request is started, the connection accepted, the request read, and then bytes are sent or the
 * connection is closed. That order has to be kept, because the client and its peer take turns.
 * Time limits run on a played clock, so that they pass without waiting.
 */
#include <gtest/gtest.h>

#include "core/notifications.h"
#include "platform/http.h"
#include "platform/network_state.h"
#include "support/hand_fed_server.h"
#include "support/loop.h"
#include "support/played_clock.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;
using Kind = HttpFailure::Kind;

namespace {

constexpr auto kOk = "HTTP/1.1 200 OK\r\n";

class HttpConnections : public testing::Test {
 protected:
  Running<HttpResponse> ask(HttpRequest request) {
    // The request is captured by copy, because the returned Running outlives the parameter.
    const auto asked = spawn(
        [this, request]() -> Task<HttpResponse> { co_return co_await client.send(request, 1'000'000); });
    // Lets the client begin before the test turns to the server's side.
    runReady();
    return asked;
  }
  Running<HttpResponse> get() { return ask({.url = server.url}); }

  void answer() const {
    (void)server.receive();
    // The length of 0 completes the answer without closing, so the connection can carry another
    // request.
    server.send("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
  }
  /// Leaves a connection for later requests.
  void keepOne() {
    const auto request = get();
    server.accept();
    answer();
    EXPECT_EQ(await(request).status, 200);
  }

  // An empty result means that the request succeeded.
  static std::optional<Kind> failureOf(const Running<HttpResponse>& request) {
    try {
      await(request);
    } catch (const HttpFailure& failure) {
      return failure.kind();
    }
    return std::nullopt;
  }

  // The server and the client are built from the sandbox, and the client also from the clock, so
  // both have to come after what they use.
  Sandbox sandbox;
  HandFedServer server{sandbox};
  PlayedClock clock;
  HttpClient client{{.authorities = sandbox.authority}, HttpClient::Cookies::refused, clock};
};

}  // namespace

TEST_F(HttpConnections, SpeakHttp11) {
  const auto request = get();
  server.accept();
  EXPECT_STREQ(server.protocol(), "http/1.1");
  // Without an answer the request would stay open; hanging up ends it.
  server.hangUp();
  EXPECT_EQ(failureOf(request), Kind::connection);
}

TEST_F(HttpConnections, NeverTakeACutAnswerForAWholeOne) {
  enum class End { goodbye, hangUp };
  struct Case {
    std::string answer;
    End end;
    std::optional<Kind> failure;
  };
  // With neither a length nor chunks, the end of the connection is the one mark that the body is
  // whole, so it counts only after a proper goodbye. Where the body states its own size, a goodbye
  // does not make up for missing bytes: 4 of 8, or 2 of a chunk of 4.
  for (const auto& [answer, end, failure] : {
           Case{"Transfer-Encoding: chunked\r\n\r\n4\r\nhalf\r\n", End::hangUp, Kind::connection},
           Case{"Transfer-Encoding: chunked\r\n\r\n4\r\nha", End::goodbye, Kind::connection},
           Case{"Connection: close\r\n\r\nhalf", End::hangUp, Kind::connection},
           Case{"Connection: close\r\n\r\nwhole", End::goodbye, std::nullopt},
           Case{"Connection: close\r\nContent-Length: 8\r\n\r\nhalf", End::hangUp, Kind::connection},
           Case{"Connection: close\r\nContent-Length: 8\r\n\r\nhalf", End::goodbye, Kind::connection},
       }) {
    const auto request = get();
    server.accept();
    (void)server.receive();
    server.send(kOk + answer);
    end == End::goodbye ? server.sayGoodbye() : server.hangUp();
    EXPECT_EQ(failureOf(request), failure) << answer;
  }
}

TEST_F(HttpConnections, LostInTheHandshakeSayNothingAboutCertificates) {
  HandFedServer early;
  for (const bool hears : {true, false}) {
    // Dropping the four letters of "http" and putting "https" in front makes the client start a
    // TLS handshake with a plain server.
    const auto request = ask({.url = "https" + early.url.substr(4)});
    early.accept();
    // Hanging up on unread bytes can reach the client as a reset instead of an ordinary end. Both
    // have to count as a lost connection and not as a TLS failure.
    if (hears) (void)early.hear();
    early.hangUp();
    EXPECT_EQ(failureOf(request), Kind::connection) << hears;
  }
}

TEST_F(HttpConnections, NeverTakeTheRefusalOfAProxyForAnAnswer) {
  HandFedServer proxy;
  HttpClient behind({.proxy = proxy.url, .authorities = sandbox.authority});
  for (const std::string status :
       {"302 Found", "403 Forbidden", "407 Proxy Authentication Required", "502 Bad Gateway"}) {
    // The address is https, so the client first asks the proxy for a tunnel. These statuses answer
    // that question, and passing them on would make them look like the server's own.
    const auto request =
        spawn([&]() -> Task<HttpResponse> { co_return co_await behind.send({.url = server.url}, 100); });
    proxy.accept();
    (void)proxy.receive();
    proxy.send("HTTP/1.1 " + status + "\r\nContent-Length: 0\r\n\r\n");
    EXPECT_EQ(failureOf(request), Kind::offline) << status;
  }
}

TEST_F(HttpConnections, TellAProxyItsPasswordOnce) {
  // Holds a status line and a header, because it is put between the protocol version and the
  // Content-Length line below.
  constexpr auto kWho = "407 Who?\r\nProxy-Authenticate: Basic realm=\"office\"";
  for (const std::string answer : {"200 Welcome", kWho}) {
    HandFedServer proxy;
    HttpClient behind(
        {.proxy = "http://ada:secret@" + proxy.url.substr(7), .authorities = sandbox.authority});
    const auto request =
        spawn([&]() -> Task<HttpResponse> { co_return co_await behind.send({.url = server.url}, 100); });
    proxy.accept();
    // The first connection carries two requests, answered with 407 and 403. The CONNECT that bears
    // the password comes on a second connection.
    for (const std::string refusal : {kWho, "403 That is me"}) {
      (void)proxy.receive();
      proxy.send("HTTP/1.1 " + refusal + "\r\nContent-Length: 0\r\n\r\n");
    }
    proxy.accept();
    const auto asked = proxy.receive();
    EXPECT_TRUE(asked.starts_with("CONNECT localhost")) << asked;
    // Basic authentication sends name and password as one Base64 value, so this text has to change
    // together with the address given to the client.
    EXPECT_NE(asked.find("Proxy-Authorization: Basic YWRhOnNlY3JldA=="), std::string::npos) << asked;
    proxy.send("HTTP/1.1 " + answer + "\r\nContent-Length: 0\r\n\r\n");
    proxy.hangUp();
    // Both answers end in a failure: after 200 the proxy hangs up before the tunnel is of use, and
    // after another 407 there is no other password to try.
    EXPECT_NE(failureOf(request), std::nullopt);
  }
}

TEST_F(HttpConnections, ThatTheServerClosedMeanwhileCostAGetNothing) {
  keepOne();
  // Goes out on the kept connection, which is why the server receives it without accepting first.
  auto request = get();
  (void)server.receive();
  server.hangUp();
  // The client repeats the GET on a new connection by itself, and the caller sees just the 200.
  server.accept();
  answer();
  EXPECT_EQ(await(request).status, 200);

  request = get();
  (void)server.receive();
  server.hangUp();
  server.accept();
  (void)server.receive();
  // This time the repeated request is lost too. The failure is then reported, and no third attempt
  // calls the server.
  server.hangUp();
  EXPECT_EQ(failureOf(request), Kind::connection);
  EXPECT_FALSE(server.isCalled());
}

TEST_F(HttpConnections, InDoubtAreLeft) {
  keepOne();
  // After this notice the kept connection is not used again, so the next request has to be
  // accepted as a new one.
  notify(ConnectionsInDoubt{});
  runReady();
  auto request = get();
  server.accept();
  answer();
  EXPECT_EQ(await(request).status, 200);

  int doubts = 0;
  const auto observer = observe<ConnectionsInDoubt>([&](const auto&) { ++doubts; });
  request = get();
  // The request times out on a connection that had worked before, and the client itself then
  // raises the notice.
  clock.turn(60s);
  EXPECT_EQ(failureOf(request), Kind::timedOut);
  EXPECT_GT(doubts, 0);
}

TEST_F(HttpConnections, DecodeWhatWasNotAskedFor) {
  const auto request = get();
  server.accept();
  // The client asks for an uncompressed body, yet has to decode a compressed one if the server
  // sends it anyway.
  EXPECT_NE(server.receive().find("Accept-Encoding: identity\r\n"), std::string::npos);
  server.send(kOk + kCompressedTea);
  EXPECT_EQ(textOf(await(request).body), "tea");
}

TEST_F(HttpConnections, EndWhenTheServerOnlyEverSaysContinue) {
  const auto request = get();
  server.accept();
  (void)server.receive();
  // Uses real time, as a guard against a client that would read interim answers forever. The loop
  // normally ends when send() fails because the client has closed the connection.
  const auto enough = std::chrono::steady_clock::now() + 10s;
  while (server.send("HTTP/1.1 100 Continue\r\n\r\n") && std::chrono::steady_clock::now() < enough) {
  }
  EXPECT_LT(std::chrono::steady_clock::now(), enough);
  EXPECT_EQ(failureOf(request), Kind::connection);
}
