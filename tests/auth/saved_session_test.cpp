/*
 * Checks what is kept between launches: the lock and the user in the keyring, the install marker
 * in a folder, and the rules for showing content. A restart is played by building a new object
 * over the same folder or keyring items, so nothing held in memory can help it.
 */
#include "auth/saved_session.h"

#include <gtest/gtest.h>

#include "auth/gate_policy.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

TEST(PrincipalStore, IsLockedOnlyByTheSingleByteOne) {
  // Value and length both count, so a missing item, an empty one and {1, 1} all leave the store
  // unlocked.
  const std::pair<std::optional<Bytes>, bool> cases[] = {
      {std::nullopt, false}, {Bytes{}, false}, {Bytes{0}, false}, {Bytes{1}, true}, {Bytes{1, 1}, false}};
  for (const auto& [item, locked] : cases) {
    PlayedKeyStore keys;
    if (item) keys.items["logout-lock"] = *item;
    EXPECT_EQ(await(AuthPrincipalStore(keys).logoutLocked()), locked);
  }
}

TEST(PrincipalStore, KeepsTheUserAsAnObjectOfTwoTexts) {
  PlayedKeyStore keys;
  AuthPrincipalStore store(keys);
  await(store.save({.userId = "u1", .username = "anna"}));
  // Compared as parsed JSON, so that spacing and the order of members don't matter. The next item
  // has an additional member, which loading must ignore.
  EXPECT_EQ(parseJson(textOf(keys.items.at("verified-owner"))),
            parseJson(R"({"userId":"u1","username":"anna"})"));
  keys.items["verified-owner"] = bytesOf(R"({"userId":"u2","username":"bert","more":1})");
  EXPECT_EQ(await(store.load()), (NativePrincipal{.userId = "u2", .username = "bert"}));
  await(store.remove());
  EXPECT_EQ(await(store.load()), std::nullopt);
}

TEST(InstallMarker, RunsTheActionUntilItHasSucceededOnce) {
  const TemporaryFolder folder;
  int runs = 0;
  const auto launch = [&] {
    NativeAuthInstallMarker marker(folder.path());
    await(marker.ensureInstalled([&]() -> Task<> {
      // The first launch throws and leaves no marker, the second succeeds, and the third skips the
      // action, which makes two runs.
      if (++runs == 1) throw std::runtime_error("failed");
      co_return;
    }));
  };
  EXPECT_THROW(launch(), std::runtime_error);
  launch();
  launch();
  EXPECT_EQ(runs, 2);
  EXPECT_TRUE(exists(folder.path() / "VelmorDesktopAuth" / "auth-install-v1"));
}

TEST(SavedSession, IsOverAlsoIfTheProgramEndsWhileTheKeyringStillAsks) {
  const TemporaryFolder folder;
  PlayedKeyStore keys;
  SavedSession saved(keys, folder.path());
  await(saved.remember({.userId = "u1", .username = "anna"}));
  // Forgets the calls made by remember(), so that the wait below ends only when forget() has
  // reached the keyring.
  keys.calls.clear();
  keys.hold();
  const auto leaving = spawn([&]() -> Task<> { co_await saved.forget(); });
  runUntil([&] { return !keys.calls.empty(); });

  PlayedKeyStore later;
  // Copied while the keyring is held, so the items are those left behind if the program ended now.
  // The new session has only these and the folder to learn that the old one is over.
  later.items = keys.items;
  SavedSession nextLaunch(later, folder.path());
  const auto state = await(nextLaunch.load());
  EXPECT_EQ(state.principal, std::nullopt);
  EXPECT_TRUE(state.locked);

  // The waiting coroutine refers to local variables, so it is released and awaited before they go
  // out of scope.
  keys.release();
  await(leaving);
}

TEST(GatePolicy, AdmitsSessionsAndStartsAtAStepThatExists) {
  EXPECT_TRUE(NativeAuthGatePolicy::allowsContent("offline", true));
  EXPECT_FALSE(NativeAuthGatePolicy::allowsContent("signedOut", true));
  EXPECT_FALSE(NativeAuthGatePolicy::allowsContent("signedIn", false));
  EXPECT_EQ(NativeAuthGatePolicy::presentationMode(std::nullopt), "signIn");
  EXPECT_EQ(NativeAuthGatePolicy::presentationMode("recover"), "recover");
  // Modes are matched with their exact capitals. An unknown one gives nothing, whereas no mode at
  // all means the ordinary sign-in.
  EXPECT_EQ(NativeAuthGatePolicy::presentationMode("SignIn"), std::nullopt);
}
