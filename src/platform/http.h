#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/notifications.h"
#include "core/task.h"
#include "platform/http_failure.h"
#include "platform/http_stream.h"

namespace velmor {

/// How requests leave the program. As it stands: by the system's settings.
struct HttpRoute {
  /// Address of the proxy that every request takes.
  std::string proxy;
  /// PEM file with the only certificate authorities that are trusted.
  std::filesystem::path authorities;
};

struct HttpRequest {
  std::string method = "GET";
  std::string url;
  HttpHeaders headers;
  Bytes body;
  /// For the whole answer; for one that is streamed, the longest silence.
  Clock::Duration timeLimit = std::chrono::seconds(60);
  /// Otherwise a redirect is an answer like any other.
  bool followsRedirects = false;
};

/// Sends requests over connections it keeps for later ones. Nothing is cached. Throws `HttpFailure`, also for
/// an answer that was cut off. One cut stays unnoticed: between two chunks, by a server that then closes the
/// connection properly.
class HttpClient {
 public:
  enum class Cookies { refused, kept };  // kept as long as the client

  explicit HttpClient(const HttpRoute& route, Cookies cookies = Cookies::refused,
                      Clock& clock = Clock::system());

  /// Fails with `tooLarge` once more than `maximumBytes` are announced or arrive.
  Task<HttpResponse> send(HttpRequest request, std::uint64_t maximumBytes);
  Task<HttpStream> open(HttpRequest request);

 private:
  class Session;
  std::shared_ptr<Session> session_;
  Observer onDoubt_;
  Clock& clock_;
};

}  // namespace velmor
