#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "core/run_queue.h"

namespace velmor {

/// Ends an observation when it goes away. A notification still on its way then is not delivered.
class Observer {
 public:
  Observer() = default;
  explicit Observer(std::shared_ptr<void> registration) : registration_(std::move(registration)) {}

 private:
  std::shared_ptr<void> registration_;
};

namespace detail {

template <class Event>
struct Observers {
  using Callback = std::function<void(const Event&)>;
  std::vector<std::weak_ptr<Callback>> callbacks;  // Main loop only.

  static Observers& shared() {
    static auto* observers = new Observers;
    return *observers;
  }
  void add(std::weak_ptr<Callback> callback) {
    // Some observe for one step only, and some events come once a week.
    std::erase_if(callbacks, [](const auto& earlier) { return earlier.expired(); });
    callbacks.push_back(std::move(callback));
  }
  void deliver(const Event& event) {
    const auto present = callbacks;  // An observer may add or drop observers.
    for (const auto& observer : present) {
      if (const auto callback = observer.lock()) (*callback)(event);
    }
  }
};

}  // namespace detail

/// Calls `callback` on the main loop for every event of this type until the observer goes away.
template <class Event>
[[nodiscard]] Observer observe(std::function<void(const Event&)> callback) {
  auto registration = std::make_shared<std::function<void(const Event&)>>(std::move(callback));
  detail::Observers<Event>::shared().add(registration);
  return Observer(std::move(registration));
}

/// Tells every observer of this type of event, later, in order of posting. Call it after the change and
/// without a lock; callable from any thread.
template <class Event>
void notify(Event event) {
  post([event = std::move(event)] { detail::Observers<Event>::shared().deliver(event); });
}

}  // namespace velmor
