/*
 * Plays the services behind the sign-in screens: a request is noted as one line of text and then
 * waits until the test sends a value or a failure. A single completion, renewed by each waiting
 * request, carries the answer, so it goes to the latest one and has to be given after the request
 * was made. The value must have the type that the waiting request returns.
 */
#pragma once

#include <any>
#include <string>
#include <utility>
#include <vector>

#include "auth/sign_in_services.h"
#include "core/completion.h"
#include "support/loop.h"

namespace velmor::test {

inline const NativeSessionSnapshot kSession{
    .state = "signedIn", .principal = NativePrincipal{"owner-1", "ada"}, .generation = 4};

/// Notes what the screens ask for, and answers when the test says so.
class PlayedSignInServices : public SignInServices {
 public:
  /// The latest call, such as "signIn ada@firm.test secret".
  std::string asked() const { return calls.empty() ? "" : calls.back(); }
  // The first run lets a request that was just triggered reach `reply`; otherwise the value would
  // resolve the completion of an earlier request and be lost. The second lets the screen act on
  // the answer.
  void answer(std::any value = {}) {
    runReady();
    send(std::move(value));
    runReady();
  }
  /// Leaves the answer on its way.
  void send(std::any value) { answer_.resolve(std::move(value)); }
  template <class Failure>
  void fail(Failure failure) {
    runReady();
    answer_.fail(std::move(failure));
    runReady();
  }

  Task<EmailProgress> signIn(std::string email, std::string password, std::string flow) override {
    co_return co_await reply<EmailProgress>("signIn " + email + " " + password, flow);
  }
  Task<EmailProgress> confirmSignIn(std::string response, std::map<std::string, std::string> attributes,
                                    std::string flow) override {
    // Attributes follow in the order of their names: the response "123456" with name=Ada is noted
    // as "confirmSignIn 123456 name=Ada".
    for (const auto& [name, value] : attributes) response += " " + name + "=" + value;
    co_return co_await reply<EmailProgress>("confirmSignIn " + response, flow);
  }
  // Only noted. The request goes on waiting, so a test can still send an answer that comes too
  // late.
  void cancelPendingSignIn(const std::string& flow) override { droppedFlow = flow; }
  Task<NativeSessionSnapshot> signIn(NativeSignInProvider provider, Ref<GtkWindow> window) override {
    over = std::move(window);
    const bool google = provider == NativeSignInProvider::google;
    co_return co_await reply<NativeSessionSnapshot>(google ? "Google" : "Apple");
  }
  Task<NativeSessionSnapshot> changePassword(std::string before, std::string after) override {
    co_return co_await reply<NativeSessionSnapshot>("changePassword " + before + " " + after);
  }
  Task<bool> hasPassword() override { co_return true; }
  Task<bool> signUp(std::string email, std::string password, std::string name) override {
    co_return co_await reply<bool>("signUp " + email + " " + password + " " + name);
  }
  Task<> confirmSignUp(std::string email, std::string code) override {
    // The value is ignored here, so a plain `answer()` will do.
    co_await reply("confirmSignUp " + email + " " + code);
  }
  Task<> resendSignUpCode(std::string email) override { co_await reply("resendSignUpCode " + email); }
  Task<> resetPassword(std::string email) override { co_await reply("resetPassword " + email); }
  Task<> confirmResetPassword(std::string email, std::string code, std::string password) override {
    co_await reply("confirmResetPassword " + email + " " + code + " " + password);
  }
  bool isCurrent(const NativeSessionSnapshot&) const override { return current; }
  void openOutside(const std::string& url) override { calls.push_back("open " + url); }

  std::vector<std::string> calls;
  std::string flowID;  // Of the latest sign-in by email.
  std::string droppedFlow;
  Ref<GtkWindow> over;  // Where a provider's page would appear.
  bool current = true;

 private:
  template <class T = void>
  Task<T> reply(std::string call, std::string flow = {}) {
    calls.push_back(std::move(call));
    // A request without a flow empties this again.
    flowID = std::move(flow);
    // The copy keeps this request on its own completion when a later one renews the member.
    const auto answer = answer_ = {};
    const std::any value = co_await answer.wait();
    // A value of another type throws `std::bad_any_cast` in the waiting request: `signUp`, for
    // example, needs `answer(true)`.
    if constexpr (!std::is_void_v<T>) co_return std::any_cast<T>(value);
  }

  Completion<std::any> answer_;
};

}  // namespace velmor::test
