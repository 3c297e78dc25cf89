#include "auth/session.h"

#include <gtest/gtest.h>

#include <vector>

#include "core/notifications.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

const NativePrincipal kAnna{.userId = "u1", .username = "anna"};
const NativeCredentials kCredentials{.accessKeyId = "key",
                                     .secretAccessKey = "secret",
                                     .sessionToken = "token",
                                     .expiration = Clock::Date(1772352930s + 900ms)};

}  // namespace

TEST(SessionForm, LeavesOutWhatIsAbsent) {
  const struct {
    NativeSessionSnapshot session;
    const char* form;
  } cases[] = {
      {{.generation = 3}, R"({"version":1,"state":"signedOut","isSignedIn":false,"generation":3})"},
      {{.state = "offline", .principal = kAnna, .generation = 4},
       R"({"version":1,"state":"offline","isSignedIn":false,"generation":4,
           "principal":{"userId":"u1","username":"anna"}})"},
      {{.state = "signedIn", .principal = kAnna, .accessToken = "a"},
       R"({"version":1,"state":"signedIn","isSignedIn":true,"generation":0,
           "principal":{"userId":"u1","username":"anna"}})"},
      {{.state = "signedIn",
        .principal = kAnna,
        .accessToken = "a",
        .idToken = "i",
        .identityId = "pool:1",
        .credentials = kCredentials},
       R"({"version":1,"state":"signedIn","isSignedIn":true,"generation":0,
           "principal":{"userId":"u1","username":"anna"},"tokens":{"accessToken":"a","idToken":"i"},
           "identityId":"pool:1","credentials":{"accessKeyId":"key","secretAccessKey":"secret",
           "sessionToken":"token","expiration":"2026-03-01T08:15:30Z"}})"},
  };
  for (const auto& [session, form] : cases) EXPECT_EQ(session.payload(), parseJson(form));
}

TEST(SessionChanges, AnnounceEachDifferentSnapshotOnce) {
  std::vector<std::int64_t> seen;
  const auto observer = observe<SessionChanged>(
      [&](const SessionChanged& event) { seen.push_back(event.session.at("generation")); });
  NativeSessionChanges changes;
  NativeSessionSnapshot session;
  changes.publish(session);
  changes.publish(session);
  session.generation = 1;
  changes.publish(session);
  session.credentials = kCredentials;
  changes.publish(session);
  session.credentials->expiration += 1s;
  changes.publish(session);
  runReady();
  EXPECT_EQ(seen, (std::vector<std::int64_t>{0, 1, 1, 1}));
}
