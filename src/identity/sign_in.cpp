/*
 * Matches the word exactly, case included, so "google" gives none.
 */
#include "identity/sign_in.h"

namespace velmor {

std::optional<NativeSignInProvider> signInProvider(std::string_view name) {
  if (name == "Google") return NativeSignInProvider::google;
  if (name == "Apple") return NativeSignInProvider::apple;
  return std::nullopt;
}

}  // namespace velmor
