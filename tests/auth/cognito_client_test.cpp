/*
 * Takes a new user through sign-up, confirmation and sign-in against the sandbox, then starts the
 * program again to see whether the session lasts. The client works over a fake keyring that
 * belongs to the fixture and not to the program, and this keyring is all the two programs share
 * besides the sandbox and the sign-in pages. Each step needs the one before it: a sign-in is
 * refused until the code is confirmed, and tokens exist only after the sign-in.
 */
#include "auth/cognito_client.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include "auth/cognito_auth_client.h"
#include "auth/identity_error.h"
#include "auth/ui_error.h"
#include "core/auth_failure.h"
#include "desktop/web_sign_in_window.h"
#include "platform/files.h"
#include "support/fake_clock.h"
#include "support/fake_key_store.h"
#include "support/loop.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kPassword = "Sandbox-Pass-1";

/// The program's half of signing in, against the sandbox.
class CognitoClientTest : public testing::Test {
 protected:
  /// The program, started anew over the same keyring.
  struct Program {
    Program(const Sandbox& sandbox, OfflineKeyStore& keys, WebSignIn& pages)
        : http({.proxy = sandbox.proxy, .authorities = sandbox.authority}),
          client(http, keys, {.google = pages, .apple = pages}),
          auth(client) {}
    // The client is built from the HTTP client and the last member from the client, so this order
    // must stay. Destruction runs the other way round.
    HttpClient http;
    CognitoClient client;
    NativeCognitoAuthClient auth;
  };

  /// What the person reads when the step fails; empty when it succeeds.
  template <class T>
  std::string fault(Task<T> step) {
    try {
      if constexpr (std::is_void_v<T>) {
        await(std::move(step));
      } else {
        (void)await(std::move(step));
      }
      return "";
    } catch (const NativeAuthUIError& error) {
      return error.code();
    } catch (...) {
      // A failure with a code of its own was caught above. The rest is tried as a network fault,
      // then as an expired session, and only then put into words.
      if (AuthBridgeValues::isNetworkError(std::current_exception())) return "network";
      if (AuthBridgeValues::isSessionExpired(std::current_exception())) return "expired";
      return userText(std::current_exception(), "other");
    }
  }

  // Empty when the sign-in is complete, otherwise the challenge that still has to be answered.
  std::optional<NativeAuthChallenge> signIn(const std::string& email,
                                            const std::string& password = kPassword) {
    return await(program_.auth.signIn(email, password, configuration_)).challenge;
  }

  const NativeCognitoConfiguration configuration_ = NativeCognitoConfiguration::parse(
      textOf(readFile(VELMOR_SOURCE "/resources/MobileConfiguration.json", 65'536)));
  // Comes before the pages and the program because both read its proxy when they are built. The
  // keyring also precedes the program, which refers to it.
  Sandbox sandbox_;
  FakeKeyStore keys_;
  WebSignInWindow pages_{{.proxy = sandbox_.proxy,
                          .certificate = [this](const auto& host) { return sandbox_.certificate(host); }}};
  Program program_{sandbox_, keys_, pages_};
};

}  // namespace

TEST_F(CognitoClientTest, SignsUpConfirmsSignsInAndStaysSignedIn) {
  auto& auth = program_.auth;
  const std::string email = "new+client@firm.test";
  // False means that the sign-up is not finished, as the refused sign-in on the next line
  // confirms.
  EXPECT_FALSE(await(auth.signUp(email, kPassword, "Nora New", configuration_)));
  EXPECT_EQ(fault(auth.signIn(email, kPassword, configuration_)), "UserNotConfirmedException");
  // A wrong code must not spoil the sign-up, since the right one is accepted two steps later.
  EXPECT_EQ(fault(auth.confirmSignUp(email, "000000", configuration_)), "CodeMismatchException");
  await(auth.resendSignUpCode(email, configuration_));
  await(auth.confirmSignUp(email, sandbox_.codeFor(email), configuration_));
  EXPECT_EQ(signIn(email), std::nullopt);

  const auto tokens = await(auth.fetchTokens(false));
  EXPECT_EQ(tokens->attributes.at("email"), email);
  EXPECT_EQ(tokens->attributes.at("email_verified"), "true");
  // The attributes keep what describes the user, with the boolean as text, but not the token's
  // expiry.
  EXPECT_FALSE(tokens->attributes.contains("exp"));

  // Nobody signs in here, so the tokens must come from the keyring. The configuration is set by
  // hand, because the earlier steps passed it with each call and this program has had none.
  Program restarted(sandbox_, keys_, pages_);
  restarted.auth.configure(configuration_);
  EXPECT_EQ(await(restarted.auth.fetchTokens(false))->principal, tokens->principal);
}
