#pragma once

#include <string>

#include "core/json.h"
#include "core/task.h"
#include "platform/http.h"

namespace velmor {

/// A field that every provider of this kind sends; without it the program is set up for another kind, which
/// is `NativeAuthFailure::configurationMissing`.
std::string requiredText(const Json& answer, const char* name);
/// An object inside the answer; an empty one when there is none.
Json part(const Json& answer, const char* name);

/// Asks the identity provider, each question once. A refusal is an `IdentityClientError` with the
/// provider's reason; so is a provider that is out of reach or gives no answer in time.
class IdentityProvider {
 public:
  explicit IdentityProvider(HttpClient& http) : http_(http) {}

  /// One operation of a pool, such as "AWSCognitoIdentityProviderService.SignUp".
  Task<Json> call(std::string url, std::string operation, Json question);
  /// A form of the sign-in pages.
  Task<Json> submit(std::string url, std::string form);

 private:
  Task<Json> send(HttpRequest request);

  HttpClient& http_;
};

}  // namespace velmor
