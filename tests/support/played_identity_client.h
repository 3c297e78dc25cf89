/*
 * Plays the identity provider from memory. The calls about a session note their name in `calls`,
 * wait at one shared gate, throw a chosen failure at most once and then answer from the public
 * fields. They share `user`, so what a sign-in or sign-out leaves there decides whose tokens and
 * credentials come next. Calls for registering or resetting a password finish at once and leave no
 * trace.
 */
#pragma once

#include <algorithm>
#include <exception>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/clock.h"
#include "core/completion.h"
#include "identity/identity_client.h"
#include "platform/crypto.h"

namespace velmor::test {

/// An identity client whose answers the test chooses and may hold back.
class PlayedIdentityClient : public IdentityClient {
 public:
  explicit PlayedIdentityClient(Clock& clock) : clock_(clock) {}

  /// The person whose session it keeps.
  std::optional<std::string> user;
  /// Whom the next sign-in brings.
  std::string next = "anna";
  /// What it asks before that.
  std::optional<IdentityChallenge> question;
  /// The failure of the next call.
  std::exception_ptr refusal;
  // A name is added before the gate, so a call that is still held back already counts.
  std::vector<std::string> calls;

  /// Holds all answers back until `release`.
  void hold() { gate_ = {}; }
  void release() { gate_.resolve(); }
  auto count(const std::string& call) const { return std::ranges::count(calls, call); }

  void configure(const NativeCognitoConfiguration&) override { calls.emplace_back("configure"); }

  // With the gate closed, `user` is already the new person while the caller still waits. A
  // question stays set after it was returned, so the next sign-in asks it again until the test
  // clears it.
  Task<std::optional<IdentityChallenge>> signIn(std::string, std::string) override {
    // The provider may be done long before its answer arrives.
    if (!question && !refusal) user = next;
    co_await answer("signIn");
    co_return question;
  }
  Task<std::optional<IdentityChallenge>> confirmSignIn(std::string,
                                                       std::map<std::string, std::string>) override {
    co_await answer("confirmSignIn");
    // Set only after the answer, so a refusal leaves the former user in place.
    user = next;
    co_return std::nullopt;
  }
  Task<> signInWithWebUI(NativeSignInProvider, std::optional<std::string>, Ref<GtkWindow>) override {
    co_await answer("signInWithWebUI");
    user = next;
  }

  Task<std::optional<UserPoolTokens>> fetchTokens(bool forceRefresh) override {
    // Copied before the gate: if "anna" signs out while the answer is held, this call still brings
    // "access-anna".
    const auto owner = user;
    co_await answer(forceRefresh ? "refreshTokens" : "fetchTokens");
    if (!owner) co_return std::nullopt;
    const Json claims = {{"sub", *owner}, {"cognito:username", *owner}, {"email", *owner + "@velmor.test"}};
    co_return UserPoolTokens{.accessToken = "access-" + *owner,
                             .idToken = "e30." + base64(viewOf(claims.dump())) + ".c2ln"};
  }
  Task<NativeCredentialSnapshot> fetchCredentials(bool) override {
    co_await answer("fetchCredentials");
    // Unlike the tokens, this reads `user` after the gate, so a sign-out during the wait yields
    // "guest".
    co_return NativeCredentialSnapshot{
        .identityId = user.value_or("guest"),
        .isAuthenticated = user.has_value(),
        .credentials = {.accessKeyId = "key", .expiration = clock_.date() + std::chrono::hours(1)}};
  }

  Task<> updatePassword(std::string, std::string) override { co_await answer("updatePassword"); }
  Task<bool> hasPassword() override { co_return true; }
  Task<> signOut(bool global) override {
    // Comes before the answer, so even a refused sign-out ends the session here.
    user.reset();
    co_await answer(global ? "signOutEverywhere" : "signOut");
  }
  Task<> forget() override {
    user.reset();
    co_await answer("forget");
  }

  Task<bool> signUp(std::string, std::string, std::map<std::string, std::string>) override { co_return true; }
  Task<> confirmSignUp(std::string, std::string) override { co_return; }
  Task<> resendSignUpCode(std::string) override { co_return; }
  Task<> resetPassword(std::string) override { co_return; }
  Task<> confirmResetPassword(std::string, std::string, std::string) override { co_return; }

 private:
  Task<> answer(std::string call) {
    calls.push_back(std::move(call));
    co_await gate_.wait();
    // The exchange empties `refusal` before throwing, so one call fails and the next succeeds.
    if (refusal) std::rethrow_exception(std::exchange(refusal, nullptr));
  }

  Clock& clock_;
  // Starts out resolved, so that nobody waits unless the test calls `hold`.
  Completion<> gate_ = [] {
    Completion<> open;
    open.resolve();
    return open;
  }();
};

}  // namespace velmor::test
