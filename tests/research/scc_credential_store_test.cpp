/*
 * Checks how an account's SCC login is kept in a keyring that the test plays. The tests call the
 * store with the active account, then read the login back through the store or look at the raw
 * keyring items. Refusals are turned into text, so a table of steps can compare them with "saved".
 * An observer counts the change notices. Held and slow keyrings let a test put an account change
 * or a cancellation between the start of an operation and its write.
 */
#include "research/scc_credential_store.h"

#include <gtest/gtest.h>

#include "core/notifications.h"
#include "core/offline_error.h"
#include "support/loop.h"
#include "support/played_key_store.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kPasswordNeeded = "Enter the SCC password when connecting or changing the username.";

// With no free space on any path, a refused write is put down to the disk and not to the keyring.
class FullDisk : public Files {
 public:
  std::optional<std::uint64_t> freeBytes(const std::filesystem::path&) override { return 0; }
};

/// A keyring whose changes take as long as the test wants, once they have begun.
class SlowKeyStore : public PlayedKeyStore {
 public:
  Completion<> changed;
  bool changing = false;

  // An operation that is already void fails in the check, before `changing` is set. After the wait
  // nothing is checked again, so a cancellation that comes then no longer stops the write.
  Task<> store(Bytes secret, std::string account, Check check) override {
    check();
    changing = true;
    co_await changed.wait();
    items[account] = std::move(secret);
  }
};

class SccCredentialStoreTest : public testing::Test {
 protected:
  SccCredentialStoreTest() { await(accounts.activateAccount("ada")); }

  // Gives whichever account is active now: once "bob" is activated, this is bob's account, and
  // `save` and `saved` follow it.
  OfflineAccount ada() const { return accounts.requireAccount(); }

  /// The text of the refusal, or "saved".
  std::string save(const std::string& username, const std::string& password, bool closePrevious = false) {
    return refusalOf(logins.save(username, password, closePrevious, ada()));
  }
  static std::string refusalOf(Task<> task) {
    try {
      await(std::move(task));
      return "saved";
    } catch (const Failure& failure) {
      // Only a Failure becomes text. Other exceptions, such as the Json::exception of a damaged
      // login, pass through to the test.
      return failure.text();
    }
  }
  /// User name, password and policy of the saved login.
  std::string saved() {
    const auto login = await(logins.load(ada()));
    if (!login) return "none";
    return login->username + "/" + login->password + (login->closePreviousSession ? "/closes" : "");
  }

  // The order counts: the coordinator and the store are built from the members above them.
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts{keys};
  SCCCredentialStore logins{keys, accounts};
  int changes = 0;
  Observer observer = observe<SCCCredentialsChanged>([this](const auto&) { ++changes; });
};

}  // namespace

TEST_F(SccCredentialStoreTest, SavesWhatAPersonTypes) {
  // The steps share one store, so each expects what the earlier ones left, also after a refusal.
  // Usernames are trimmed but passwords keep their spaces. An empty password keeps the saved one
  // only for the same username, and "Ada" is not "ada". The last two steps write é as one code
  // point and as e with an accent: they count as one name, yet the newer spelling is stored.
  // Passing false never clears a policy that was saved as true.
  const struct {
    std::string username, password;
    bool closePrevious;
    std::string answer, saved;
  } steps[] = {
      {"ada", "", false, kPasswordNeeded, "none"},
      {" \n", "secret", false, "Enter a valid SCC username.", "none"},
      {std::string(321, 'a'), "secret", false, "Enter a valid SCC username.", "none"},
      {"ada", std::string(1025, 'x'), false, "The SCC password is too long.", "none"},
      {"  ada ", " secret ", true, "saved", "ada/ secret /closes"},
      {"ada ", "", false, "saved", "ada/ secret /closes"},
      {"Ada", "", false, kPasswordNeeded, "ada/ secret /closes"},
      {"Ada", "new", false, "saved", "Ada/new/closes"},
      {"\u00e9", "new", false, "saved", "\u00e9/new/closes"},
      {"e\u0301", "", false, "saved", "e\u0301/new/closes"},
  };
  for (const auto& step : steps) {
    EXPECT_EQ(save(step.username, step.password, step.closePrevious), step.answer) << step.username;
    EXPECT_EQ(saved(), step.saved) << step.username;
  }
  // Five of the ten steps were saved; the refused ones gave no notice.
  EXPECT_EQ(changes, 5);
  // Both lengths are exactly at the bound, one less than those refused above.
  EXPECT_EQ(save(std::string(320, 'a'), std::string(1024, 'x')), "saved");
}

TEST_F(SccCredentialStoreTest, ChangesThePolicyAloneAndRemoves) {
  EXPECT_EQ(refusalOf(logins.setClosePreviousSession(true, ada())), "Save your SCC login first.");
  EXPECT_EQ(save("ada", "secret"), "saved");
  EXPECT_EQ(refusalOf(logins.setClosePreviousSession(true, ada())), "saved");
  EXPECT_EQ(saved(), "ada/secret/closes");
  EXPECT_EQ(refusalOf(logins.remove(ada())), "saved");
  EXPECT_EQ(refusalOf(logins.remove(ada())), "saved");
  EXPECT_EQ(saved(), "none");
  runReady();
  // The save, the policy and both removals gave a notice each, though the second removal found
  // nothing. The refused first call gave none.
  EXPECT_EQ(changes, 4);
}

TEST_F(SccCredentialStoreTest, KeepsADamagedLoginUntilItIsRemoved) {
  const auto damaged = bytesOf(R"({"username":"ada","password":"secret"})");
  keys.items[ada().directoryName()] = damaged;
  EXPECT_THROW(saved(), Json::exception);
  // Saving fails on the old login as well, so the damaged bytes stay as they were until a removal.
  EXPECT_THROW(save("ada", "secret"), Json::exception);
  EXPECT_EQ(keys.items[ada().directoryName()], damaged);
  EXPECT_EQ(refusalOf(logins.remove(ada())), "saved");
  EXPECT_EQ(saved(), "none");
}

TEST_F(SccCredentialStoreTest, SaysThatTheKeyringIsLocked) {
  keys.refusesReading = true;
  const std::string locked = "Your keyring is locked or unavailable. Unlock it and try again.";
  EXPECT_EQ(save("ada", "secret"), locked);
  keys.refusesReading = false;
  keys.refusesWriting = true;
  EXPECT_EQ(save("ada", "secret"), locked);
  runReady();
  EXPECT_EQ(changes, 0);
}

TEST_F(SccCredentialStoreTest, SaysThatTheDiskIsFull) {
  FullDisk disk;
  SCCCredentialStore full(keys, accounts, disk);
  keys.refusesWriting = true;
  EXPECT_EQ(refusalOf(full.save("ada", "secret", false, ada())),
            "The disk is full. Make some room on it and try again.");
}

TEST_F(SccCredentialStoreTest, WritesNothingForAnAccountThatEndsWhileThePersonUnlocks) {
  EXPECT_EQ(save("ada", "secret"), "saved");
  const auto account = ada();
  const auto before = keys.items;
  // All three changes start while the account is active and stop at the held keyring. The account
  // ends before they may go on, so each must fail and leave the items untouched.
  keys.hold();
  const Running<> changing[] = {
      spawn([&]() -> Task<> { co_await logins.save({"new", "new"}, account); }),
      spawn([&]() -> Task<> { co_await logins.save("new", "new", false, account); }),
      spawn([&]() -> Task<> { co_await logins.remove(account); }),
  };
  runReady();
  accounts.deactivate();
  keys.release();
  for (const auto& change : changing) {
    // The task is a parameter and not a capture, so it lives in the coroutine's own frame.
    EXPECT_EQ(refusalOf([](Running<> task) -> Task<> { co_await task; }(change)),
              OfflineError::accountChanged().text());
  }
  EXPECT_EQ(keys.items, before);
}

TEST_F(SccCredentialStoreTest, DropsACancelledSaveUnlessItIsWriting) {
  const auto cancelled = [this] {
    auto saving = spawn([this]() -> Task<> { co_await logins.save("ada", "secret", false, ada()); });
    runReady();
    return saving;
  };
  keys.hold();
  auto saving = cancelled();
  // The save still waits at the held keyring and has written nothing, so cancelling drops it
  // without a notice.
  saving.cancel();
  keys.release();
  runReady();
  EXPECT_EQ(saved(), "none");
  EXPECT_EQ(changes, 0);

  SlowKeyStore slow;
  SCCCredentialStore slowLogins{slow, accounts};
  saving = spawn([&]() -> Task<> { co_await slowLogins.save("ada", "secret", false, ada()); });
  // Cancelling must come after the write has begun, or this would repeat the case above.
  runUntil([&] { return slow.changing; });
  saving.cancel();
  slow.changed.resolve();
  // The task uses `slow`, which is destroyed before `saving`, so it has to end first.
  runUntil([&] { return saving.ended(); });
  EXPECT_EQ(slow.items.size(), 1U);
  runReady();
  EXPECT_EQ(changes, 1);
}

TEST_F(SccCredentialStoreTest, LosesTheLoginOfAnErasedAccountOnly) {
  EXPECT_EQ(save("ada", "secret"), "saved");
  // Taken now, since `ada()` gives bob's account after the switch.
  const auto erased = ada().directoryName();
  await(accounts.activateAccount("bob"));
  EXPECT_EQ(save("bob", "secret"), "saved");
  await(logins.removeErased(erased));
  EXPECT_FALSE(keys.items.contains(erased));
  EXPECT_EQ(saved(), "bob/secret");
}
