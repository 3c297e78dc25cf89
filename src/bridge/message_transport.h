#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "auth/session_fence.h"
#include "core/json.h"
#include "core/outcome.h"
#include "core/spawn.h"
#include "core/task.h"
#include "core/turns.h"

namespace velmor {

/// The one entrance for the page's requests. It admits only well-formed, allowed calls of the page it serves,
/// for as long as the session it was made for is the current one, in the order in which they came, and
/// answers each exactly once.
class DesktopMessageTransport : public std::enable_shared_from_this<DesktopMessageTransport> {
 public:
  /// Serves one admitted call: plug-in, method, options.
  using Invoke = AsyncFunction<Json(std::string, std::string, Json)>;
  /// Takes the JSON text of the answer, or a failure whose text is the rejection.
  using Reply = std::function<void(const Outcome<std::string>&)>;

  DesktopMessageTransport(const NativeAuthSessionFence& fence,
                          NativeAuthSessionFence::Authorization authorization, Invoke invoke);

  /// Every call is refused while no web view is attached.
  void attach(bool attached) { attached_ = attached; }

  /// Handles a message of the relay: the address of the page, a line break, the request as JSON.
  void receive(std::string message, Reply reply);

 private:
  struct Request {
    std::string plugin;
    std::string method;
    Json options;
    /// None for anything but the three members with their types, and for options over the limit.
    static std::optional<Request> read(std::string_view text);
  };

  Task<> answer(std::string message, Reply reply);
  Task<std::string> result(std::string message);
  Task<Request> admitted(std::string message);
  Task<std::string> called(Request request);
  void giveBackMemory();

  const NativeAuthSessionFence& fence_;
  const NativeAuthSessionFence::Authorization authorization_;
  const Invoke invoke_;
  bool attached_ = false;
  Turns admissions_;
  Running<> givingBack_;
};

}  // namespace velmor
