/*
 * Makes the failures that answer the page, each with a kind and a sentence to show. Where a cause
 * is passed along too, it is what logs receive in place of that sentence.
 */
#include "core/desktop_failure.h"

namespace velmor {

DesktopFailure DesktopFailure::manual(const char* message) { return {Kind::manual, message}; }
DesktopFailure DesktopFailure::manual(std::string message) {
  return {Kind::manual, std::move(message), "another's text"};
}

DesktopFailure DesktopFailure::coded(std::string code, std::string message) {
  // Braces evaluate from left to right, so `code` is copied as the cause before it is moved into
  // its own field.
  return {Kind::coded, std::move(message), code, std::move(code)};
}

DesktopFailure DesktopFailure::invalidInput() { return {Kind::invalidInput, "The request is invalid."}; }

DesktopFailure DesktopFailure::unsupported() {
  return {Kind::unsupported, "This operation is unavailable in this app."};
}

DesktopFailure DesktopFailure::cancelled() { return {Kind::cancelled, "The operation was cancelled."}; }

DesktopFailure DesktopFailure::timeout() {
  return {Kind::timeout, "The page did not become ready. Retry or continue in the browser."};
}

}  // namespace velmor
