/*
 * Builds each authentication failure from a kind, which code can compare, and a sentence for the
 * person. The constructor is private, so these functions are the way to make one, and the wording
 * stays in one place.
 */
#include "core/auth_failure.h"

namespace velmor {

NativeAuthFailure NativeAuthFailure::keychain() {
  return {Kind::keychain, "Your keyring is locked or unavailable. Unlock it and try again."};
}
NativeAuthFailure NativeAuthFailure::diskFull() {
  // Shares the kind of a locked keyring, so code that goes by the kind handles both alike; only
  // the advice differs.
  return {Kind::keychain, "The disk is full. Make some room on it and try again."};
}
NativeAuthFailure NativeAuthFailure::invalidInput(std::string field) {
  // The sentence is built before `field` is moved into the failure.
  auto text = "A valid " + field + " is required.";
  return {Kind::invalidInput, std::move(text), std::move(field)};
}
NativeAuthFailure NativeAuthFailure::configurationMissing() {
  return {Kind::configurationMissing, "The bundled authentication configuration is missing."};
}
NativeAuthFailure NativeAuthFailure::signedOut() {
  return {Kind::signedOut, "Sign in to access this content."};
}
NativeAuthFailure NativeAuthFailure::offline() {
  return {Kind::offline, "An internet connection is required for this action."};
}
NativeAuthFailure NativeAuthFailure::sessionChanged() {
  return {Kind::sessionChanged, "The active account changed. Please try again."};
}
NativeAuthFailure NativeAuthFailure::busy() { return busy("Another sign-in operation is in progress."); }
NativeAuthFailure NativeAuthFailure::busy(std::string text) { return {Kind::busy, std::move(text)}; }

}  // namespace velmor
