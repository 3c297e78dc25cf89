#pragma once

#include <gio/gio.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpResponse {
  int status = 0;
  /// Where the answer came from: the request's own text unless redirects were to be followed.
  std::string url;
  HttpHeaders headers;
  Bytes body;

  /// The value of a header, whatever the case of its name; several are joined by ", ".
  std::optional<std::string> header(std::string_view name) const;
  /// The lower-case media type without parameters; empty when the answer names none.
  std::string mimeType() const;
};

/// An answer whose body arrives in pieces. Dropping it ends the transfer.
class HttpStream {
 public:
  using Body = std::shared_ptr<Ref<GInputStream>>;  // Of the network thread.

  HttpStream(HttpResponse response, std::optional<std::uint64_t> announced, Body body, Clock& clock,
             Clock::Duration longestSilence)
      : response_(std::move(response)),
        announced_(announced),
        body_(std::move(body)),
        clock_(clock),
        longestSilence_(longestSilence) {}

  /// The answer without its body.
  const HttpResponse& response() const { return response_; }
  /// The length of the body as it arrives, if the server announced it.
  std::optional<std::uint64_t> announced() const { return announced_; }
  /// Fills the buffer from its start and gives the number of bytes, 0 at the end of the body. Gathers for
  /// 0.2 s, then gives what comes next. Throws `HttpFailure`; the buffer may still change after a failure.
  Task<std::size_t> read(std::shared_ptr<Bytes> buffer);

 private:
  HttpResponse response_;
  std::optional<std::uint64_t> announced_;
  std::uint64_t arrived_ = 0;
  Body body_;
  Clock& clock_;
  Clock::Duration longestSilence_;
};

}  // namespace velmor
