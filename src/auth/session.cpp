/*
 * Turns a session snapshot into the JSON that the page gets, and announces it when it differs from
 * the one before.
 */
#include "auth/session.h"

#include "core/notifications.h"

namespace velmor {

Json NativeSessionSnapshot::payload() const {
  Json form = {
      {"version", 1}, {"state", state}, {"isSignedIn", state == "signedIn"}, {"generation", generation}};
  if (principal) form["principal"] = principal->payload();
  if (accessToken && idToken) form["tokens"] = {{"accessToken", *accessToken}, {"idToken", *idToken}};
  if (identityId) form["identityId"] = *identityId;
  if (credentials) form["credentials"] = credentials->payload();
  return form;
}

void NativeSessionChanges::publish(const NativeSessionSnapshot& snapshot) {
  if (previous_ == snapshot) return;
  // Stored before `notify`, so a listener that publishes the same snapshot again causes no second
  // announcement.
  previous_ = snapshot;
  notify(SessionChanged{snapshot.payload()});
}

}  // namespace velmor
