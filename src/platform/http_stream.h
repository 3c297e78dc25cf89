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
  /// Where the answer came from: the request's own text unless a redirect was followed.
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
  using Piece = std::shared_ptr<const Bytes>;

  HttpStream(HttpResponse response, std::optional<std::uint64_t> announced, Ref<GInputStream> body,
             Clock& clock, Clock::Duration longestSilence)
      : response_(std::move(response)),
        announced_(announced),
        body_(std::move(body)),
        clock_(clock),
        longestSilence_(longestSilence) {}

  /// The answer without its body.
  const HttpResponse& response() const { return response_; }
  /// The announced length of the body, if any. A compressed one is longer when it arrives.
  std::optional<std::uint64_t> announced() const { return announced_; }
  /// The next bytes: up to `size`, fewer when they arrive slowly, none at the end. Throws `HttpFailure`.
  Task<Piece> read(std::size_t size);

 private:
  HttpResponse response_;
  std::optional<std::uint64_t> announced_;
  Ref<GInputStream> body_;
  Clock& clock_;
  Clock::Duration longestSilence_;
};

}  // namespace velmor
