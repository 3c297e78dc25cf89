/*
 * Turns the signed-in user and the temporary credentials into JSON, with the expiration written as
 * ISO text and the credentials nested inside the snapshot under a fixed version of 1.
 */
#include "identity/credentials.h"

#include "core/dates.h"

namespace velmor {

Json NativePrincipal::payload() const { return {{"userId", userId}, {"username", username}}; }

Json NativeCredentials::payload() const {
  return {{"accessKeyId", accessKeyId},
          {"secretAccessKey", secretAccessKey},
          {"sessionToken", sessionToken},
          {"expiration", isoText(expiration)}};
}

Json NativeCredentialSnapshot::payload() const {
  return {{"version", 1},
          {"identityId", identityId},
          {"isAuthenticated", isAuthenticated},
          {"credentials", credentials.payload()}};
}

}  // namespace velmor
