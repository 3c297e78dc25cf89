#include "auth/session.h"

#include "core/dates.h"
#include "core/notifications.h"

namespace velmor {

Json NativePrincipal::payload() const { return {{"userId", userId}, {"username", username}}; }

Json NativeCredentials::payload() const {
  return {{"accessKeyId", accessKeyId},
          {"secretAccessKey", secretAccessKey},
          {"sessionToken", sessionToken},
          {"expiration", isoText(expiration)}};
}

Json NativeSessionSnapshot::payload() const {
  Json form = {
      {"version", 1}, {"state", state}, {"isSignedIn", state == "signedIn"}, {"generation", generation}};
  if (principal) form["principal"] = principal->payload();
  if (accessToken && idToken) form["tokens"] = {{"accessToken", *accessToken}, {"idToken", *idToken}};
  if (identityId) form["identityId"] = *identityId;
  if (credentials) form["credentials"] = credentials->payload();
  return form;
}

Json NativeCredentialSnapshot::payload() const {
  return {{"version", 1},
          {"identityId", identityId},
          {"isAuthenticated", isAuthenticated},
          {"credentials", credentials.payload()}};
}

void NativeSessionChanges::publish(const NativeSessionSnapshot& snapshot) {
  if (previous_ == snapshot) return;
  previous_ = snapshot;
  notify(SessionChanged{snapshot.payload()});
}

}  // namespace velmor
