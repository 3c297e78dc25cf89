#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "auth/authentication_form.h"
#include "auth/sign_in_services.h"
#include "core/spawn.h"

namespace velmor {

/// One person's way through the sign-in screens: runs one account operation at a time and moves between the
/// steps by its results. While one runs, everything but `openPage` and `cancel` does nothing. Its tasks keep
/// it alive, so make it with `std::make_shared`.
class NativeAuthenticationFlow : public std::enable_shared_from_this<NativeAuthenticationFlow> {
 public:
  using Step = NativeAuthenticationForm::Step;
  using Completed = std::function<void(const NativeSessionSnapshot&)>;

  /// `mode` names the first step, as `NativeAuthenticationForm::stepNamed` reads it. `completed` receives
  /// the session that a sign-in or a changed password leads to.
  NativeAuthenticationFlow(SignInServices& services, std::string_view mode, Completed completed);

  /// What the person types goes straight into it.
  NativeAuthenticationForm& form() { return form_; }
  /// Told after each change that the flow made.
  void onChange(std::function<void()> listener) { changed_ = std::move(listener); }

  void go(Step to);
  void submit();
  void resendCode();
  /// The provider's page appears over the window.
  void signIn(NativeSignInProvider provider, const Ref<GtkWindow>& over);
  /// Opens a page of the service in the person's browser, also while an operation runs.
  void openPage(const std::string& path) const;
  /// Ends the flow for good: whatever still arrives is dropped.
  void cancel();

 private:
  void perform(AsyncFunction<void()> operation);
  Task<> run(AsyncFunction<void()> operation);
  Task<> submission();
  Task<> newCode();
  void applyProgress(const SignInServices::EmailProgress& progress);
  void acceptSession(const NativeSessionSnapshot& session);
  void requireMatchingPasswords() const;
  void show(const std::exception_ptr& failure);
  void moveOn(std::optional<Step> to, std::string message);
  void clearSecrets();
  void dropChallenge();
  void tellListener() const;

  SignInServices& services_;
  Completed completed_;
  std::function<void()> changed_;
  NativeAuthenticationForm form_;
  std::string flowID_;
  Running<> operation_;  // The latest; none follows a cancelled one.
};

}  // namespace velmor
