#pragma once

#include <exception>
#include <source_location>
#include <string>
#include <string_view>

namespace velmor {

/// A failure that tells a log its cause: in fixed words, codes and numbers, never in a text that came from
/// outside or from a person.
class Traceable {
 public:
  virtual ~Traceable() = default;
  virtual std::string cause() const = 0;
};

/// The failure's type, and its cause if it is `Traceable` or has a number. Of others not even the text: it
/// may hold a name, an address or what somebody typed.
std::string causeOf(const std::exception_ptr& failure);

/// Tells whoever looks for a cause what has happened; printed only under G_MESSAGES_DEBUG=Velmor. `what` is a
/// name of ours. Any thread.
void trace(std::string_view what, const std::string& cause);
void traceFailure(std::string_view what, const std::exception_ptr& failure);
/// The same where a place in the code says enough.
void traceFailure(const std::source_location& place, const std::exception_ptr& failure);

}  // namespace velmor
