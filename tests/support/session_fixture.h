#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "auth/auth_service.h"
#include "core/auth_failure.h"
#include "core/notifications.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/played_identity_client.h"
#include "support/played_key_store.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// Starts the task now and lets it run as far as it gets.
template <class T>
Running<T> start(Task<T> task) {
  auto running = spawn([task = std::make_shared<Task<T>>(std::move(task))]() -> Task<T> {
    co_return co_await std::move(*task);
  });
  runReady();
  return running;
}

/// The kind of authentication failure that the task ends in.
template <class T>
NativeAuthFailure::Kind failureOf(Running<T> running) {
  try {
    (void)await(std::move(running));
  } catch (const NativeAuthFailure& failure) {
    return failure.kind();
  }
  throw std::runtime_error("the task did not fail");
}
template <class T>
NativeAuthFailure::Kind failureOf(Task<T> task) {
  return failureOf(start(std::move(task)));
}

/// A keyring that fails one write: the next one if 1, the one after it if 2. The item changes all the same,
/// because an answer can be lost. All later writes are refused if it `staysBroken`.
class FlakyKeyStore : public PlayedKeyStore {
 public:
  int failingWrite = 0;
  bool staysBroken = false;

  void repair() {
    failingWrite = 0;
    refusesWriting = false;
  }
  Task<> store(Bytes secret, std::string account, Check check) override {
    co_await PlayedKeyStore::store(std::move(secret), std::move(account), std::move(check));
    count();
  }
  Task<> remove(std::string account, Check check) override {
    co_await PlayedKeyStore::remove(std::move(account), std::move(check));
    count();
  }

 private:
  void count() {
    if (failingWrite == 0 || --failingWrite > 0) return;
    refusesWriting = staysBroken;
    throw KeyringUnavailable();
  }
};

/// The authentication service with everything it needs. What lies on disk, in the keyring and with the
/// identity client outlives a launch.
class SessionTest : public testing::Test, protected SessionListener {
 protected:
  PlayedClock clock;
  TemporaryFolder folder;
  FlakyKeyStore keys;
  PlayedIdentityClient identity{clock};
  HttpClient http{HttpRoute{}};

  NativeAuthSessionFence fence;
  std::unique_ptr<Preferences> preferences;
  std::unique_ptr<MobileAccountCoordinator> accounts;
  std::unique_ptr<NativeRuntime> runtime;
  std::unique_ptr<NativeCognitoAuthClient> client;
  std::unique_ptr<NativeAuthService> service;

  /// What the listener heard, in order.
  std::vector<std::string> heard;
  std::set<std::string> removedAccounts;
  bool removalFails = false;

  SessionTest() { launch(); }
  ~SessionTest() override { runReady(); }

  void launch() { launch(identity, http); }
  void launch(IdentityClient& provider, HttpClient& network) {
    runReady();
    fence.update(0, std::nullopt);
    preferences = std::make_unique<Preferences>(folder.path() / "preferences.json");
    accounts = std::make_unique<MobileAccountCoordinator>(keys);
    runtime = std::make_unique<NativeRuntime>(clock);
    client = std::make_unique<NativeCognitoAuthClient>(provider);
    service = std::make_unique<NativeAuthService>(NativeAuthService::Collaborators{
        fence, *accounts, *runtime, *client, *this, keys, *preferences, network, clock, folder.path()});
  }

  /// Starts a sign-in with a password.
  Running<NativeAuthService::EmailProgress> signIn(const std::string& person = "anna") {
    identity.next = person;
    return start(service->signIn(person + "@velmor.test", "password", "form"));
  }
  std::string state() { return await(service->getSession()).state; }
  Running<NativeSessionSnapshot> signOut(bool global = false) {
    const auto session = fence.authorization();
    return start(service->signOut(global, session->ownerId, session->generation));
  }
  std::string activeAccount() const {
    try {
      return accounts->requireAccount().ownerId;
    } catch (const OfflineError&) {
      return {};
    }
  }
  std::string fenceOwner() const {
    const auto authorization = fence.authorization();
    return authorization ? authorization->ownerId : "";
  }

 private:
  void signInBegan() override { heard.emplace_back("sign-in began"); }
  void sessionEnded(std::optional<std::string> ownerId, std::int64_t generation) override {
    heard.push_back("session " + std::to_string(generation) + " of " + ownerId.value_or("nobody") + " ended");
  }
  Task<> removeAccount(std::string digest) override {
    if (removalFails) throw OfflineError::corrupted();
    removedAccounts.insert(digest);
    co_return;
  }
};

}  // namespace velmor::test
