/*
 * Runs the sign-in client against a sandbox that plays the identity provider, with a keyring and a
 * clock that the tests control. Failures are scripted in the sandbox through next, and fault turns
 * the outcome of a step into the short text that the tests compare. A further Program over the
 * same fixture plays a restart: it shares the keyring, the clock and the sandbox, but nothing the
 * first one holds in memory. Where work outlives its caller, a test waits for lastingWork before
 * it looks at what such a restart finds.
 */
#include "identity/cognito_client.h"

#include <gtest/gtest.h>

#include "core/auth_failure.h"
#include "desktop/browser_sign_in.h"
#include "desktop/web_sign_in_window.h"
#include "identity/cognito_auth_client.h"
#include "identity/identity_error.h"
#include "identity/ui_error.h"
#include "places.h"
#include "platform/files.h"
#include "support/played_clock.h"
#include "support/played_key_store.h"
#include "support/sandbox.h"
#include "support/temporary_folder.h"
#include "support/web_sheet.h"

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
    explicit Program(CognitoClientTest& test)
        : http({.proxy = test.sandbox_.proxy, .authorities = test.sandbox_.authority},
               HttpClient::Cookies::refused, test.clock_),
          client(http, test.keys_, {.google = test.pages_, .apple = test.pages_}, test.clock_),
          auth(client) {
      auth.configure(test.configuration_);
    }
    // Each is handed the one before it, so this order also sees to it that they are destroyed from
    // the outside in.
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
      // The order decides the answer: a UI error has already given its code, then come a lost
      // network and an ended session, and what is left gives its own text, or "other" if it has
      // none.
      if (AuthBridgeValues::isNetworkError(std::current_exception())) return "network";
      if (AuthBridgeValues::isSessionExpired(std::current_exception())) return "expired";
      return userText(std::current_exception(), "other");
    }
  }

  /// The sandbox's answer to the next requests that `at` names.
  void next(const char* at, Json answer, int times = 1) {
    answer["at"] = at;
    // With the default of one, the request after the failure is answered as usual, so a test can
    // go straight on to a second attempt.
    answer["times"] = times;
    sandbox_.ask("POST", "/failures", answer);
  }

  static Json refusal(const char* type) { return {{"status", 400}, {"body", {{"__type", type}}}}; }

  // Empty when the person is signed in, otherwise the challenge that is still to be answered.
  std::optional<NativeAuthChallenge> signIn(const std::string& email,
                                            const std::string& password = kPassword) {
    return await(program_.auth.signIn(email, password, configuration_)).challenge;
  }

  const NativeCognitoConfiguration configuration_ = NativeCognitoConfiguration::parse(
      textOf(readFile(VELMOR_SOURCE "/resources/MobileConfiguration.json", 65'536)));
  Sandbox sandbox_;
  PlayedKeyStore keys_;
  PlayedClock clock_;
  WebSignInWindow pages_{{.proxy = sandbox_.proxy, .certificates = sandbox_.certificates}};
  // Last, because it is built from the members above and has to be gone before they are.
  Program program_{*this};
};

}  // namespace

TEST_F(CognitoClientTest, SignsUpConfirmsSignsInAndStaysSignedIn) {
  auto& auth = program_.auth;
  const std::string email = "new+client@firm.test";
  // False, as the account still has to be confirmed; the next line shows that even the right
  // password does not open it yet.
  EXPECT_FALSE(await(auth.signUp(email, kPassword, "Nora New", configuration_)));
  EXPECT_EQ(fault(auth.signIn(email, kPassword, configuration_)), "UserNotConfirmedException");
  EXPECT_EQ(fault(auth.confirmSignUp(email, "000000", configuration_)), "CodeMismatchException");
  await(auth.resendSignUpCode(email, configuration_));
  await(auth.confirmSignUp(email, sandbox_.codeFor(email), configuration_));
  EXPECT_EQ(signIn(email), std::nullopt);

  const auto tokens = await(auth.fetchTokens(false));
  EXPECT_EQ(tokens->attributes.at("email"), email);
  EXPECT_EQ(tokens->attributes.at("email_verified"), "true");
  // The claim belongs to the token and not to the person, so it is kept out of the attributes.
  EXPECT_FALSE(tokens->attributes.contains("exp"));

  // This one has nothing in memory, so the same principal can come only by way of the keyring.
  Program restarted(*this);
  EXPECT_EQ(await(restarted.auth.fetchTokens(false))->principal, tokens->principal);
}

// Tries all four pairings of remembered devices and rotated refresh tokens, each over three hours
// and then a restart.
TEST_F(CognitoClientTest, StaysSignedInWhateverThePoolAsksOfARefresh) {
  const auto isSignedIn = [](Program& program) {
    // outcome catches what is thrown, so a failed refresh counts as not signed in and the message
    // below can say which round it was.
    const auto tokens = await(outcome(program.auth.fetchTokens(false)));
    return tokens.succeeded() && tokens.value();
  };
  for (const bool devices : {false, true}) {
    for (const bool rotation : {false, true}) {
      sandbox_.ask("POST", "/pool", {{"remembers_devices", devices}, {"rotates_tokens", rotation}});
      signIn("ada@example.test");
      for (int hour = 0; hour < 3; ++hour) {
        // An hour outlasts the tokens, so each turn forces a refresh. With rotation, the second
        // one already depends on the refresh token that the first one brought.
        clock_.turn(1h);
        EXPECT_TRUE(isSignedIn(program_)) << devices << rotation << hour;
      }
      Program restarted(*this);
      EXPECT_TRUE(isSignedIn(restarted)) << devices << rotation;
    }
  }
}

TEST_F(CognitoClientTest, NoRefreshTokenIsLostOrSentTwice) {
  sandbox_.ask("POST", "/pool", {{"rotates_tokens", true}});
  signIn("ada@example.test");
  const auto refresh = [&]() -> Task<bool> {
    co_return (co_await program_.auth.fetchTokens(true)).has_value();
  };
  // Both callers want new tokens at the same moment, but under rotation a refresh token serves
  // only once. They have to share one request, and cancelling the first caller must not take it
  // away from the second.
  auto first = spawn(refresh);
  const auto second = spawn(refresh);
  runReady();
  first.cancel();
  EXPECT_TRUE(await(second));

  // Now the only caller is cancelled while its request is under way. The old refresh token may be
  // spent by then, so the new one must still reach the keyring, where a new Program looks for it.
  first = spawn(refresh);
  runReady();
  cancelSessionWork();
  await(lastingWork());
  EXPECT_TRUE(await(Program(*this).auth.fetchTokens(false)));
}

TEST_F(CognitoClientTest, ARefreshWaitsForNoKeyringAndASignOutLeavesNothingThere) {
  sandbox_.ask("POST", "/pool", {{"rotates_tokens", true}});
  for (const bool leaves : {false, true}) {
    signIn("ada@example.test");
    // The keyring finishes nothing until it is released. The second refresh therefore has to use
    // the token that the first one brought, straight from memory.
    keys_.hold();
    EXPECT_TRUE(await(program_.auth.fetchTokens(true)));
    EXPECT_TRUE(await(program_.auth.fetchTokens(true)));
    // The sign-out starts while the writes of both refreshes are still waiting. Once the keyring
    // goes on, none of them may bring the session back.
    const auto end = spawn([&]() -> Task<> {
      if (leaves) co_await program_.auth.signOut();
    });
    runReady();
    keys_.release();
    await(end);
    await(lastingWork());
    // Without a sign-out the restart finds the session, which shows that the latest token was
    // written in the end.
    EXPECT_EQ(await(Program(*this).auth.fetchTokens(false)).has_value(), !leaves);
  }
}

TEST_F(CognitoClientTest, ALockedKeyringGetsTheNewRefreshTokenLater) {
  sandbox_.ask("POST", "/pool", {{"rotates_tokens", true}});
  signIn("ada@example.test");
  for (const bool locked : {true, false}) {
    keys_.refusesWriting = locked;
    // The first round forces a refresh whose new token cannot be written. The second forces none,
    // as the tokens are still fresh, and yet has to get that token into the keyring.
    EXPECT_TRUE(await(program_.auth.fetchTokens(locked)));
    await(lastingWork());
  }
  // Rotation has spent the token that was stored at sign-in, so a restart that still found that
  // one would report "expired".
  EXPECT_EQ(fault(Program(*this).auth.fetchTokens(false)), "");
}

TEST_F(CognitoClientTest, ADeviceThatThePoolRemembersNeedsNoFurtherCode) {
  sandbox_.ask("POST", "/pool", {{"remembers_devices", true}});
  // ASSERT_TRUE needs a function that returns nothing, and when it fails it leaves only this
  // lambda, not the whole test.
  const auto signInWithCode = [&] {
    const auto challenge = signIn("grace@example.test");
    ASSERT_TRUE(challenge);
    const auto code = sandbox_.codeFor("+15555550100");
    await(program_.auth.confirmSignIn(*challenge, code, {}, configuration_));
    await(program_.auth.signOut());
  };
  signInWithCode();
  // No challenge this time: what was kept about the device outlived the sign-out and stands in for
  // the code.
  EXPECT_FALSE(signIn("grace@example.test"));
  clock_.turn(1h);
  EXPECT_TRUE(await(program_.auth.fetchTokens(false)));

  // What the pool does not know, or does not believe, is a new device.
  for (const auto* field : {"key", "password"}) {
    await(program_.auth.signOut());
    // After a sign-out the one entry left is the device's.
    ASSERT_EQ(keys_.items.size(), 1U);
    auto& item = keys_.items.begin()->second;
    auto device = parseJson(textOf(item));
    // Spoils one half of what identifies the device. The sign-in that follows must ask for a code
    // again, and it stores a good device for the next round to spoil.
    device[field] = "other";
    item = bytesOf(device.dump());
    signInWithCode();
  }
}

TEST_F(CognitoClientTest, AsksForACodeUntilItIsRight) {
  const auto challenge = signIn("grace@example.test");
  ASSERT_TRUE(challenge);
  EXPECT_EQ(challenge->name, "SMS_MFA");
  EXPECT_EQ(challenge->destination, "+*******0100");
  const auto answer = [&](const std::string& code) {
    return fault(program_.auth.confirmSignIn(*challenge, code, {}, configuration_));
  };
  EXPECT_EQ(answer("12345"), "A valid verification code is required.");
  EXPECT_EQ(answer("000000"), "CodeMismatchException");
  // A wrong code signs nobody in, but the challenge stays open for the right one.
  EXPECT_FALSE(await(program_.auth.fetchTokens(false)));
  EXPECT_EQ(answer(sandbox_.codeFor("+15555550100")), "");
  EXPECT_TRUE(await(program_.auth.fetchTokens(false)));
  // A challenge that has been answered rightly is used up, so a late second answer is told apart
  // from a wrong code.
  EXPECT_EQ(answer("000000"), "ChallengeExpired");
}

TEST_F(CognitoClientTest, TakesANewPasswordWithTheAttributesThatAreAskedFor) {
  // The status demands a new password at the first sign-in, and as the account has no name, the
  // challenge asks for that too.
  sandbox_.ask(
      "POST", "/users",
      {{"email", "nameless@firm.test"}, {"password", kPassword}, {"status", "FORCE_CHANGE_PASSWORD"}});
  const auto challenge = signIn("nameless@firm.test");
  ASSERT_TRUE(challenge);
  EXPECT_EQ(challenge->name, "NEW_PASSWORD_REQUIRED");
  EXPECT_EQ(challenge->requiredAttributes, std::vector<std::string>{"name"});
  const auto answer = [&](const std::string& password, const std::map<std::string, std::string>& attributes) {
    return fault(program_.auth.confirmSignIn(*challenge, password, attributes, configuration_));
  };
  const std::string refused = "AttributesMissing";
  // Refused in turn are a missing name, an empty one, one of 2049 characters, and an attribute
  // that nobody asked for beside a good name.
  EXPECT_EQ(answer("Fresh-Pass-22", {}), refused);
  EXPECT_EQ(answer("Fresh-Pass-22", {{"name", ""}}), refused);
  EXPECT_EQ(answer("Fresh-Pass-22", {{"name", std::string(2049, 'n')}}), refused);
  EXPECT_EQ(answer("Fresh-Pass-22", {{"name", "Nora"}, {"email", "x"}}), refused);
  EXPECT_EQ(answer("weak", {{"name", "Nora"}}), "InvalidPasswordException");
  // The connection drops, so nobody can tell whether the new password was taken. This has its own
  // code instead of "network", and the same challenge can be answered again.
  next("*/RespondToAuthChallenge", {{"drop", true}});
  EXPECT_EQ(answer("Fresh-Pass-22", {{"name", "Nora"}}), "PasswordUnconfirmed");
  EXPECT_EQ(answer("Fresh-Pass-22", {{"name", "Nora"}}), "");
  EXPECT_EQ(await(program_.auth.fetchTokens(false))->attributes.at("name"), "Nora");
}

TEST_F(CognitoClientTest, EveryFailureHasItsTextAndTheNextAttemptWorks) {
  const auto attempt = [&](const char* email = "ada@example.test", const char* password = kPassword) {
    return fault(program_.auth.signIn(email, password, configuration_));
  };
  EXPECT_EQ(attempt("ada@example.test", "Wrong-Pass-1"), "NotAuthorizedException");
  EXPECT_EQ(attempt("nobody@example.test"), "UserNotFoundException");

  // Pairs a scripted answer with the text it must lead to. Too many attempts can show as a type
  // with a prefix, as a message under NotAuthorizedException or as a bare 429, and all of them end
  // in one code.
  const std::pair<Json, const char*> cases[] = {
      {refusal("TooManyRequestsException"), "TooManyRequestsException"},
      {refusal("com.provider#TooManyFailedAttemptsException"), "TooManyRequestsException"},
      {{{"status", 400},
        {"body", {{"__type", "NotAuthorizedException"}, {"message", "Password attempts exceeded"}}}},
       "TooManyRequestsException"},
      {refusal("PasswordResetRequiredException"), "PasswordResetRequiredException"},
      {{{"status", 429}}, "TooManyRequestsException"},
      {{{"status", 503}}, "other"},
      {{{"status", 200}, {"body", {{"ChallengeName", "MFA_SETUP"}}}}, "UnsupportedChallenge"},
      {{{"status", 200}, {"body", "not the provider"}}, "other"},
      {{{"drop", true}}, "network"},
  };
  for (const auto& [answer, expected] : cases) {
    next("*/InitiateAuth", answer);
    EXPECT_EQ(attempt(), expected) << answer;
    // The scripted answer is used up, so this attempt shows that the failure left nothing behind.
    EXPECT_EQ(attempt(), "");
  }
}

TEST_F(CognitoClientTest, TellsALogWhyItWasRefusedAndNothingThatMayBeAPersons) {
  const auto cause = [this](const char* type) {
    // The message names somebody, as a provider's message may, so it must not turn up in the
    // cause.
    next("*/InitiateAuth",
         {{"status", 400}, {"body", {{"__type", type}, {"message", "Nobody is called ada"}}}});
    return causeOf(
        await(outcome(program_.auth.signIn("ada@example.test", kPassword, configuration_))).failure());
  };
  EXPECT_EQ(cause("UserNotFoundException"), "velmor::NativeAuthUIError: UserNotFoundException");
  // A type that the client does not know could hold anything, here a name, so the log gets only
  // the status.
  EXPECT_EQ(cause("Unknown user: ada"), "velmor::IdentityClientError: an unknown refusal, status 400");
}

TEST_F(CognitoClientTest, ARefreshMayFailWithoutEndingTheSession) {
  signIn("ada@example.test");
  const auto first = await(program_.auth.fetchTokens(false))->idToken;
  // Tokens that are still good are given out again, not renewed.
  EXPECT_EQ(await(program_.auth.fetchTokens(false))->idToken, first);
  // None of these says that the refresh token itself is bad, so each must count as trouble on the
  // way and leave the session alone. That goes for a web page with status 403 as much as for a
  // server error.
  const Json troubles[] = {
      {{"drop", true}},
      {{"status", 503}},
      {{"status", 200}, {"body", "not the provider"}},
      {{"status", 302}},
      {{"status", 403}, {"body", "Sign in"}, {"headers", {{"Content-Type", "text/html"}}}},
      refusal("ForbiddenException"),
      refusal("UnexpectedLambdaException")};
  for (const auto& trouble : troubles) {
    next("*/GetTokensFromRefreshToken", trouble);
    EXPECT_EQ(fault(program_.auth.fetchTokens(true)), "network") << trouble;
  }
  // The sign-in page of a public network has a certificate of its own.
  next("CONNECT *", {{"certificate", "localhost"}});
  // A new Program has neither tokens in memory nor an open connection, so it has to connect and
  // meets the wrong certificate.
  EXPECT_EQ(fault(Program(*this).auth.fetchTokens(false)), "network");
  EXPECT_NE(await(program_.auth.fetchTokens(true))->idToken, first);
  // The person was removed, or forgot this device elsewhere.
  for (const auto* type : {"UserNotFoundException", "ResourceNotFoundException"}) {
    next("*/GetTokensFromRefreshToken", refusal(type));
    // Expired is not the same as signed out: with nobody signed in, fetchTokens gives nothing and
    // fault would be empty.
    EXPECT_EQ(fault(program_.auth.fetchTokens(true)), "expired") << type;
  }
  sandbox_.ask("POST", "/sessions/end");
  EXPECT_EQ(fault(program_.auth.fetchTokens(true)), "expired");
}

TEST_F(CognitoClientTest, SigningOutLeavesNothingHereAndEndsTheSessionThere) {
  Program elsewhere(*this);
  for (const bool global : {false, true}) {
    signIn("ada@example.test");
    // Loads the session while the keyring still has it, so that this Program holds a refresh token
    // of its own after the sign-out.
    await(elsewhere.auth.fetchTokens(false));
    await(program_.auth.signOut(global));
    EXPECT_TRUE(keys_.items.empty());
    EXPECT_FALSE(await(program_.auth.fetchTokens(false)));
    // Either kind of sign-out ends the session at the provider, so the token that is still in
    // memory here is worth nothing.
    EXPECT_EQ(fault(elsewhere.auth.fetchTokens(true)), "expired");
  }
}

TEST_F(CognitoClientTest, AProviderThatNeverAnswersIsGivenUp) {
  const auto isAsked = [&] { return !sandbox_.ask("GET", "/requests").empty(); };
  sandbox_.ask("POST", "/reset");
  next("*", {{"silence", true}});
  const auto attempt = spawn([&]() -> Task<std::string> {
    const auto result = co_await outcome(program_.auth.signIn("ada@example.test", kPassword, configuration_));
    co_return AuthBridgeValues::isNetworkError(result.failure()) ? "network" : "other";
  });
  // The clock may be turned only when the request is out. Turned earlier, it could run ahead of
  // the time limit, which would then never be reached.
  runUntil(isAsked);
  clock_.turn(20s);
  // await takes a task, so a small coroutine waits for the one that is already running.
  EXPECT_EQ(await([](auto running) -> Task<std::string> { co_return co_await running; }(attempt)), "network");

  for (const bool global : {false, true}) {
    // The silence has to go before signing in can work. The new one covers nine requests, so that
    // a sign-out that sends several does not get past it.
    sandbox_.ask("DELETE", "/failures");
    signIn("ada@example.test");
    next("*", {{"silence", true}}, 9);
    const auto end = spawn([&, global]() -> Task<> { co_await program_.auth.signOut(global); });
    // The keyring is emptied before the provider has answered, so a silent provider cannot keep
    // the session on this computer.
    runUntil([&] { return keys_.items.empty(); });
    clock_.turn(5s);
    // Five seconds are enough here, against twenty for signing in. A plain sign-out has done its
    // part once nothing is left here, but a global one must say that the sessions elsewhere may go
    // on.
    EXPECT_EQ(fault([](auto running) -> Task<> { co_await running; }(end)), global ? "network" : "");
  }
}

TEST_F(CognitoClientTest, TokensAreRenewedBeforeTheyEndAndAfterALongSleep) {
  signIn("ada@example.test");
  const auto token = [&] { return await(program_.auth.fetchTokens(false))->accessToken; };
  const auto first = token();
  // At 58 minutes the token still serves and at 59 it is renewed. The wrong time of day, five
  // hours back, changes neither, so the age of a token cannot be taken from that.
  clock_.turn(58min);
  clock_.setWrong(-5h);
  EXPECT_EQ(token(), first);
  clock_.turn(1min);
  EXPECT_NE(token(), first);
}

TEST_F(CognitoClientTest, GivesCredentialsToPeopleAndToGuests) {
  // Nobody is signed in yet, and still there are credentials, marked as a guest's.
  EXPECT_FALSE(await(program_.auth.fetchCredentials(false)).isAuthenticated);
  signIn("ada@example.test");
  const auto credentials = await(program_.auth.fetchCredentials(false));
  EXPECT_TRUE(credentials.isAuthenticated);
  EXPECT_TRUE(credentials.identityId.starts_with("xx-test-1:"));
  EXPECT_GT(credentials.credentials.expiration, std::chrono::system_clock::now() + 50min);
}

TEST_F(CognitoClientTest, PasswordsCanBeForgottenAndChanged) {
  auto& auth = program_.auth;
  // Nobody has this address, but no fault is shown, so the form does not tell who has an account.
  EXPECT_EQ(fault(auth.resetPassword("nobody@example.test", configuration_)), "");
  await(auth.resetPassword("ada@example.test", configuration_));
  const auto code = sandbox_.codeFor("ada@example.test");
  EXPECT_EQ(fault(auth.confirmResetPassword("ada@example.test", code, "weak", configuration_)),
            "InvalidPasswordException");
  // The refused password did not use up the code, so the same one serves again.
  await(auth.confirmResetPassword("ada@example.test", code, "Second-Pass-2", configuration_));
  EXPECT_EQ(signIn("ada@example.test", "Second-Pass-2"), std::nullopt);

  // The general refusal of a wrong password gets a code of its own here, as the person has two
  // passwords to mistype.
  EXPECT_EQ(fault(auth.updatePassword("Wrong-Pass-1", "Third-Pass-3", configuration_)),
            "CurrentPasswordIncorrect");
  // After a lost answer or a gateway's time-out the change may or may not have been made, so
  // neither "network" nor a plain failure would be true.
  for (const Json& answer : {Json{{"drop", true}}, Json{{"status", 504}, {"body", "Gateway time-out"}}}) {
    next("*/ChangePassword", answer);
    EXPECT_EQ(fault(auth.updatePassword("Second-Pass-2", "Third-Pass-3", configuration_)),
              "PasswordUnconfirmed");
  }
  await(auth.updatePassword("Second-Pass-2", "Third-Pass-3", configuration_));
  EXPECT_EQ(signIn("ada@example.test", "Third-Pass-3"), std::nullopt);
}

TEST_F(CognitoClientTest, SignsInOnTheProvidersOwnPages) {
  const ParentWindow parent;
  // Starts the sign-in without waiting for it, so that the test can act in the sheet before end
  // collects the result.
  const auto open = [&](NativeSignInProvider provider) {
    return spawn([&, provider]() -> Task<> {
      co_await program_.auth.signInWithWebUI(provider, configuration_, parent.window(), "ada+law@firm.test");
    });
  };
  const auto end = [&](const Running<>& page) {
    return fault([](auto running) -> Task<> { co_await running; }(page));
  };
  const auto google = NativeSignInProvider::google;

  // Closing the sheet, cancelling in the page and a callback with access_denied are all the
  // person's own choice and must read the same.
  const auto closed = open(google);
  parent.closeSheet();
  EXPECT_EQ(end(closed), "UserCancelledException");

  const auto declined = open(google);
  parent.runInPage("Sign in with Google", "document.getElementById('cancel').click()");
  EXPECT_EQ(end(declined), "UserCancelledException");

  const auto refused = open(google);
  parent.runInPage("Sign in with Google", "location = 'velmorlaw://callback?error=access_denied'");
  EXPECT_EQ(end(refused), "UserCancelledException");

  const auto done = open(google);
  parent.runInPage("Sign in with Google", "document.getElementById('continue').click()");
  EXPECT_EQ(end(done), "");
  // The plus sign has to survive the way through the page's address, where an unescaped one would
  // be read as a space.
  EXPECT_EQ(await(program_.auth.fetchTokens(false))->attributes.at("email"), "ada+law@firm.test");
  EXPECT_EQ(parent.sheet(), nullptr);

  // Such a session is renewed where it began, also by a pool that remembers devices and rotates tokens.
  sandbox_.ask("POST", "/pool", {{"remembers_devices", true}, {"rotates_tokens", true}});
  // Each round is a new Program, so under rotation the second works only if the first stored the
  // token it was given.
  for (int hour = 0; hour < 2; ++hour) EXPECT_TRUE(await(Program(*this).auth.fetchTokens(true)));
  sandbox_.ask("POST", "/sessions/end");
  EXPECT_EQ(fault(Program(*this).auth.fetchTokens(true)), "expired");

  EXPECT_EQ(fault(program_.auth.signInWithWebUI(google, configuration_, nullptr, {})),
            "A valid presentation window is required.");
}

/// The sandbox, like any provider, goes on with whoever signed in last at the same browser.
TEST_F(CognitoClientTest, TheNextPersonAtTheBrowserIsAskedWhoTheyAre) {
  // Unlike the program's own client, this one keeps cookies, and they are what lets the sandbox
  // remember the last person.
  HttpClient browser({.proxy = sandbox_.proxy, .authorities = sandbox_.authority}, HttpClient::Cookies::kept);
  NetworkState connection;
  std::string person;
  int signOuts = 0;
  std::function<void(const std::string&)> deliver;
  // Plays the browser: it follows redirects until one leads to the program's own scheme and hands
  // that address to deliver. A page without a redirect is taken for the sign-in form and answered
  // with person, so that value counts only if the form is shown.
  const auto visit = [&](std::string url) -> Task<> {
    HttpRequest request{.url = url};
    for (;;) {
      const auto page = co_await browser.send(request, 1 << 20);
      const auto next = page.header("Location");
      if (next && next->starts_with("velmorlaw:")) co_return deliver(*next);
      request = next ? HttpRequest{.url = *next}
                     : HttpRequest{.method = "POST",
                                   .url = page.url,
                                   .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                                   .body = bytesOf("name=Somebody&email=" + person)};
    }
  };
  const TemporaryFolder folder;
  Preferences preferences(folder.path() / "preferences.json");
  BrowserSignIn pages(
      connection, preferences,
      [&](const std::string& url) {
        if (url.find("/logout") != std::string::npos) ++signOuts;
        // The visit runs on by itself, since opening a browser returns at once and the answer
        // comes later through deliver.
        spawn([&visit, url]() -> Task<> { co_await visit(url); });
        return true;
      },
      clock_);
  // Has a name of its own so that deliver can be replaced further down and then put back.
  const auto bringBack = [&](const std::string& address) { pages.deliver(address); };
  deliver = bringBack;
  CognitoClient client(program_.http, keys_, {.google = pages, .apple = pages_}, clock_);
  client.configure(configuration_);
  const ParentWindow parent;
  // Sets who would fill in the form and returns whom the token names. If the browser's old session
  // were used without asking, the two would differ.
  const auto signIn = [&](const std::string& email) {
    person = email;
    await(client.signInWithWebUI(NativeSignInProvider::google, {}, parent.window()));
    return tokenClaims(await(client.fetchTokens(false))->idToken).at("email").get<std::string>();
  };

  EXPECT_EQ(signIn("ada@firm.test"), "ada@firm.test");
  await(client.signOut(false));
  EXPECT_EQ(signIn("grace@firm.test"), "grace@firm.test");
  // The provider cannot be told while the connection is off, yet the next person must be asked all
  // the same.
  connection.set(false);
  await(client.signOut(false));
  connection.set(true);
  EXPECT_EQ(signIn("ada@firm.test"), "ada@firm.test");
  // One visit to the logout page for each sign-out, the one made offline included.
  EXPECT_EQ(signOuts, 2);

  // The browser has forgotten them by itself, or never knew them.
  clock_.turn(2h);
  await(client.signOut(false));
  await(client.signIn("ada@example.test", kPassword));
  await(client.signOut(false));
  // Still two: the first of these sign-outs came two hours after the visit to the browser, and the
  // second ended a session begun with a password.
  EXPECT_EQ(signOuts, 2);

  // Ada signs in there, but would rather not have her browser open the program.
  bool isSignedInThere = false;
  // Swallows the address instead of passing it on, so the provider has a session for Ada while the
  // program has none.
  deliver = [&](const std::string&) { isSignedInThere = true; };
  const auto givenUp = spawn([&]() -> Task<> {
    co_await client.signInWithWebUI(NativeSignInProvider::google, {}, parent.window());
  });
  runUntil([&] { return isSignedInThere; });
  parent.closeSheet();
  EXPECT_NE(fault([](auto running) -> Task<> { co_await running; }(givenUp)), "");
  deliver = bringBack;
  // The program never signed Ada in, so no sign-out could have cleared her session. Without asking
  // again, this token would carry her address.
  EXPECT_EQ(signIn("grace@firm.test"), "grace@firm.test");
}

TEST_F(CognitoClientTest, ALockedKeyringSignsNobodyOutAndNobodyIn) {
  const std::string locked = "Your keyring is locked or unavailable. Unlock it and try again.";
  signIn("ada@example.test");
  // It has read nothing yet, so it depends on the keyring, unlike program_, which already holds
  // the session.
  Program restarted(*this);
  keys_.refusesReading = keys_.refusesWriting = true;
  EXPECT_EQ(fault(restarted.auth.fetchTokens(false)), locked);
  // Grace's password leads only to a challenge, so there is nothing to store yet. Ada's completes
  // the sign-in on the next line and therefore fails at the locked keyring.
  EXPECT_EQ(fault(restarted.auth.signIn("grace@example.test", kPassword, configuration_)), "");
  EXPECT_EQ(fault(restarted.auth.signIn("ada@example.test", kPassword, configuration_)), locked);
  keys_.refusesReading = keys_.refusesWriting = false;
  // Neither refusal has harmed the stored session, which is found again once the keyring opens.
  EXPECT_TRUE(await(restarted.auth.fetchTokens(false)));

  // What could not be read cannot have ended the sessions elsewhere.
  keys_.refusesReading = true;
  EXPECT_EQ(fault(Program(*this).auth.signOut(true)), locked);
}

TEST_F(CognitoClientTest, BelongsToTheFirstConfiguration) {
  auto other = configuration_;
  // The same scopes in another order are still the same configuration, so configuring again
  // passes; another client is refused.
  std::ranges::reverse(other.scopes);
  program_.auth.configure(other);
  other.clientId = "another";
  EXPECT_THROW(program_.auth.configure(other), NativeAuthFailure);
  // The other configuration is noticed before the empty address is.
  EXPECT_EQ(fault(program_.auth.resendSignUpCode("", other)),
            "The bundled authentication configuration is missing.");
}
