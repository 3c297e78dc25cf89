#include "bridge/message_transport.h"

#include <malloc.h>

#include <optional>
#include <utility>

#include "bridge/gate.h"
#include "core/auth_failure.h"
#include "core/bound.h"
#include "core/clock.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/url.h"
#include "core/worker.h"

namespace velmor {
namespace {

constexpr std::size_t kMaximumOptions = 24 << 20;
// Reading more than this takes long enough to be seen.
constexpr std::size_t kReadAtOnce = 256 << 10;

class Refused : public Failure {
 public:
  Refused() : Failure("Unauthorized native request") {}
};

/// What the page is told about a failed call: a coded failure arrives as a value, all others as a text.
std::string answerTo(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const DesktopFailure& ours) {
    if (ours.kind() != DesktopFailure::Kind::coded) throw;
    const Json coded = {{"version", 1}, {"code", ours.code()}, {"message", ours.text()}};
    return Json{{"__velmorNativeFailure", coded}}.dump();
  } catch (const OfflineError&) {
    throw;
  } catch (const NativeAuthFailure&) {
    throw;
  } catch (...) {
    throw Failure("The native operation could not complete.");
  }
}

}  // namespace

std::optional<DesktopMessageTransport::Request> DesktopMessageTransport::Request::read(
    std::string_view text) {
  try {
    Json body = parseJson(text);
    if (!body.is_object()) return std::nullopt;
    auto plugin = optionalText(body, "plugin");
    auto method = optionalText(body, "method");
    const auto options = body.find("options");
    if (!plugin || !method || options == body.end() || !options->is_object()) return std::nullopt;
    if (text.size() > kMaximumOptions && options->dump().size() > kMaximumOptions) return std::nullopt;
    return Request{std::move(*plugin), std::move(*method), std::move(*options)};
  } catch (const Json::exception&) {
    return std::nullopt;
  }
}

DesktopMessageTransport::DesktopMessageTransport(const NativeAuthSessionFence& fence,
                                                 NativeAuthSessionFence::Authorization authorization,
                                                 Invoke invoke)
    : fence_(fence), authorization_(std::move(authorization)), invoke_(std::move(invoke)) {}

void DesktopMessageTransport::receive(std::string message, Reply reply) {
  spawn(shared_from_this(), &DesktopMessageTransport::answer, std::move(message), std::move(reply));
}

Task<> DesktopMessageTransport::answer(std::string message, Reply reply) {
  const bool large = message.size() > kReadAtOnce;
  reply(co_await outcome(result(std::move(message)), {}));
  if (large) giveBackMemory();
}

/// The allocator would keep what large messages took. Taking it from the system again and again would make a
/// row of them twice as slow, so this waits for their end.
void DesktopMessageTransport::giveBackMemory() {
  givingBack_.cancel();
  givingBack_ = spawn([]() -> Task<> {
    co_await Clock::system().sleep(std::chrono::seconds(1));
    co_await onWorker([] { ::malloc_trim(0); });
  });
}

Task<std::string> DesktopMessageTransport::result(std::string message) {
  auto admission = co_await outcome(admitted(std::move(message)));  // The log hears of a refusal.
  Request request = std::move(admission).value();
  const auto name = request.plugin + "." + request.method;
  const auto answer =
      co_await outcome(bound(SessionGuard{fence_, authorization_}, called(std::move(request))), {});
  if (answer.succeeded()) co_return answer.value();
  traceFailure(name, answer.failure());
  co_return answerTo(answer.failure());
}

Task<std::string> DesktopMessageTransport::called(Request request) {
  const Json value =
      co_await invoke_(std::move(request.plugin), std::move(request.method), std::move(request.options));
  co_return value.dump();
}

Task<DesktopMessageTransport::Request> DesktopMessageTransport::admitted(std::string message) {
  const auto turn = co_await admissions_.next();
  const auto line = message.find('\n');
  if (!attached_ || line == std::string::npos) throw Refused();
  const auto page = Url::parse(std::string_view(message).substr(0, line));

  const bool large = message.size() > kReadAtOnce;
  auto read = [message = std::move(message), line] {
    return Request::read(std::string_view(message).substr(line + 1));
  };
  auto request = large ? co_await onWorker(std::move(read)) : read();
  if (!request || !allowsBridgeCall(request->plugin, request->method, true, page) ||
      !fence_.isCurrent(authorization_)) {
    throw Refused();
  }
  co_return std::move(*request);
}

}  // namespace velmor
