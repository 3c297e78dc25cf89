#pragma once

#include <utility>

#include "core/clock.h"
#include "core/failure.h"
#include "core/notifications.h"
#include "core/task.h"
#include "platform/gio.h"
#include "platform/network_state.h"

namespace velmor {

/// The request brought no answer, or not all of it.
class HttpFailure : public Failure {
 public:
  enum class Kind {
    offline,  // no way to the host, or its name is unknown
    timedOut,
    tls,
    connection,
    tooLarge,
  };

  explicit HttpFailure(Kind kind);
  explicit HttpFailure(const GlibError& error);
  Kind kind() const { return kind_; }
  /// Whether the same request may succeed in another network or at another time. A refused certificate
  /// counts: the sign-in page of a public network has one of its own, and to a computer whose date is wrong
  /// none is valid.
  bool isLostNetwork() const { return kind_ != Kind::tooLarge; }

 private:
  Kind kind_;
};

/// As `within`, for a part of a request: whatever goes wrong there becomes `HttpFailure`.
template <class T>
Task<T> httpWithin(Clock& clock, Clock::Duration limit, Task<T> task) {
  try {
    co_return co_await within(clock, limit, std::move(task));
  } catch (const GlibError& error) {
    throw HttpFailure(error);
  } catch (const TimedOut&) {
    notify(ConnectionsInDoubt{});
    throw HttpFailure(HttpFailure::Kind::timedOut);
  }
}

}  // namespace velmor
