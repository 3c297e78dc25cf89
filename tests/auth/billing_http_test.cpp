/*
 * Sends account requests for a signed-in person to the sandbox and checks what arrives there, what
 * comes back and what the person reads. The fixture creates a user, signs in and keeps the
 * authorization as the owner that goes with the requests. A test usually plants the next answer,
 * sends a request, and then compares the outcome as one text or counts the requests that arrived.
 * Because planted answers and the list of requests live in the sandbox, the order of calls within
 * a test decides the counts.
 */
#include <gtest/gtest.h>

#include "auth/billing_failure.h"
#include "platform/crypto.h"
#include "support/account_journey.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

const std::string kGeneral = "We couldn't update your account. Please try again.";
const std::string kUnavailable = "This option is unavailable for this account or app version.";
const std::string kOtherPlan = "Another plan or payment is already active or pending. Refresh your account.";
const std::string kNewTransfer =
    "Your firm details changed. Review the transfer options and request a new code.";
const std::string kSignInAgain = "Sign in again to continue.";

constexpr auto kEmail = "nora@firm.test";
constexpr auto kRequest = "/profile?action=request-account-deletion";
constexpr auto kConfirm = "/profile?action=confirm-account-deletion";
const std::string kProof(64, 'a');

/// Somebody who is signed in asks the sandbox's account API.
class AccountApiTest : public AccountJourney {
 protected:
  AccountApiTest() {
    // The user has to exist before the sign-in, and the fence has an authorization to copy only
    // after it.
    sandbox.ask("POST", "/users", {{"email", kEmail}, {"password", "Pass-Word-1"}, {"name", "Nora New"}});
    (void)await(service->signIn(kEmail, "Pass-Word-1", "form"));
    owner = *fence.authorization();
  }

  /// The sandbox's answer to the next requests in place of its own.
  void next(Json answer, int times = 1) const {
    // Only addresses of the account API match, so signing in and renewing a token are left alone.
    // After the given number of answers the sandbox replies for itself again.
    answer["at"] = "* https://api.velmor.test/*";
    answer["times"] = times;
    sandbox.ask("POST", "/failures", answer);
  }
  /// The requests since the sign-in.
  std::vector<Json> requests() const {
    std::vector<Json> found;
    for (const auto& entry : sandbox.ask("GET", "/requests")) {
      const auto& request = entry.at("request").get_ref<const std::string&>();
      // Traffic with the identity service is left out, so that the counts in the tests cover
      // account requests alone.
      if (request.find("identity.test") == std::string::npos) found.push_back(entry);
    }
    return found;
  }

  /// The answer, or what a person reads in its place; before that the status, if the failure keeps it.
  template <class Work>
  std::string outcomeOf(Work work) const {
    try {
      return std::string(textOf(await(std::move(work))));
    } catch (const NativeBillingFailure& failure) {
      // Only failures of the http kind carry a status, so a refusal may read "404 " and its text,
      // while one with a text of its own has no number before it. The table of refusals relies on
      // this difference.
      const bool hasStatus = failure.kind() == NativeBillingFailure::Kind::http;
      return (hasStatus ? std::to_string(failure.status()) + " " : "") + failure.text();
    } catch (const Failure& failure) {
      return failure.text();
    }
  }
  std::string ask(const std::string& method, const std::string& path) {
    return outcomeOf(api.send(method, path, std::nullopt, owner));
  }

  NativeBillingHTTP::Authorization owner;
};

}  // namespace

TEST_F(AccountApiTest, RepeatsARequestOnceWithANewToken) {
  next({{"status", 401}});
  EXPECT_EQ(await(api.get("/profile", owner)).at("given_name"), "Nora");
  // The refused request and its repeat are both listed, in the order they were sent.
  const auto sent = requests();
  ASSERT_EQ(sent.size(), 2U);
  EXPECT_EQ(sent[0].at("status"), 401);
  EXPECT_EQ(sent[1].at("status"), 200);
  EXPECT_NE(sent[0].at("bearer"), sent[1].at("bearer"));

  // Nine refusals are planted but only two are used: the request and its single repeat bring the
  // count from 2 to 4.
  next({{"status", 401}}, 9);
  EXPECT_EQ(ask("GET", "/profile"), "401 " + kGeneral);
  EXPECT_EQ(requests().size(), 4U);
}

TEST_F(AccountApiTest, NeverRepeatsARequestWithTheRefusedToken) {
  // The first forced read joins another one that finds the token still good.
  std::vector<std::string> tokens;
  onRead = [&](auto& session) {
    // The first read notes token A, and the second is made to return A again. From the third on
    // the real token comes through, so the client has to read once more instead of repeating the
    // request with A.
    if (tokens.size() == 1) session.idToken = tokens.front();
    tokens.push_back(*session.idToken);
  };
  next({{"status", 401}});
  EXPECT_EQ(await(api.get("/profile", owner)).at("given_name"), "Nora");
  EXPECT_NE(requests()[0].at("bearer"), requests()[1].at("bearer"));
}

TEST_F(AccountApiTest, TakesNoTokenAlongARedirect) {
  next({{"status", 307}, {"headers", {{"Location", "https://app.velmor.test/"}}}});
  // The redirect is reported as a failure and not followed, so the count stays at one and the
  // bearer token never reaches the other host.
  EXPECT_EQ(ask("GET", "/profile"), "307 " + kGeneral);
  EXPECT_EQ(requests().size(), 1U);
}

TEST_F(AccountApiTest, BoundsTheAnswerInSizeAndTime) {
  // The limit includes its last byte: 1,048,576 bytes pass and one more fails, whether or not the
  // size is announced.
  for (const bool announced : {true, false}) {
    next({{"bytes", 1'048'576}, {"announced", announced}});
    EXPECT_EQ(ask("GET", "/profile").size(), 1'048'576U);
    next({{"bytes", 1'048'577}, {"announced", announced}});
    EXPECT_EQ(ask("GET", "/profile"), "The server's answer is too large.");
  }
  next({{"silence", true}});
  // Counted before the request starts, so that the loop below can tell when this one has arrived.
  // Only then is the clock turned, which ends the wait without 25 real seconds passing.
  const auto before = requests().size();
  const auto silent = start(api.send("GET", "/profile", {}, owner));
  runUntil([&] { return requests().size() > before; });
  clock.turn(25s);
  EXPECT_EQ(outcomeOf(silent), "The server took too long to answer.");
}

TEST_F(AccountApiTest, GivesEachRefusalItsText) {
  // One row holds the request, the planted answer and the expected outcome, with the status in
  // front where the failure keeps it.
  struct Case {
    std::string method, path;
    int status;
    Json body;
    std::string expected;
  };
  const auto code = [](const char* text) { return Json{{"code", text}}; };
  const auto disabled = [](bool retryable) {
    return Json{{"code", "account_disable_failed"}, {"retryable", retryable}};
  };
  // The text depends on the path as well as on status and code. "transfer_invalid" is an ordinary
  // conflict on the profile but asks for a new code when a deletion is confirmed. A retryable 503
  // gets its own text only on confirmation, since only there is a code to use again. A 403 with an
  // object that lacks a code is not taken for the service's own refusal and loses its status.
  const Case cases[] = {
      {"GET", "/profile", 204, nullptr, ""},
      {"GET", "/profile", 403, nullptr, "403 " + kUnavailable},
      {"GET", "/profile", 403, code("forbidden"), "403 " + kUnavailable},
      {"GET", "/profile", 403, {{"message", "Forbidden"}}, kGeneral},  // Of a firewall.
      {"GET", "/profile", 404, nullptr, "404 " + kUnavailable},
      {"GET", "/profile", 409, "no object", "409 " + kOtherPlan},
      {"GET", "/profile", 409, code("account_binding_conflict"),
       "This email is already registered with a different sign-in method. Use the method you chose when you "
       "created your Velmor.Law account."},
      {"POST", "/profile", 409, code("transfer_invalid"), "409 " + kOtherPlan},
      {"POST", kRequest, 409, code("transfer_required"), kNewTransfer},
      {"POST", kConfirm, 409, code("transfer_invalid"), kNewTransfer},
      {"POST", kConfirm, 409, code("transfer_unavailable"), kNewTransfer},
      {"POST", kRequest, 429, nullptr, "429 " + kGeneral},
      {"POST", kRequest, 503, disabled(true), "503 " + kGeneral},
      {"POST", kConfirm, 503, disabled(true),
       "We couldn’t close your account. Try again with the same code before it expires."},
      {"POST", kConfirm, 503, disabled(false), "503 " + kGeneral},
      {"POST",
       kConfirm,
       202,
       {{"status", "accepted"}, {"requestId", "7"}},
       R"({"requestId": "7", "status": "accepted"})"},
  };
  for (const auto& [method, path, status, body, expected] : cases) {
    next({{"status", status}, {"body", body}});
    EXPECT_EQ(ask(method, path), expected) << method << " " << path << " " << status << " " << body;
  }
  // No answer in the table may remove the account, not even the accepted confirmation, which went
  // through send() here.
  EXPECT_TRUE(removedAccounts.empty());
}

TEST_F(AccountApiTest, RemovesAnAccountThatThePersonCloses) {
  // The proof is registered while the person is still signed in. erasureStatus() takes the proof
  // alone, so it can still be asked after the account is closed and the owner no longer counts.
  EXPECT_EQ(await(api.post("/profile?action=register-erasure-check", {{"proof", kProof}}, owner)),
            Json({{"registered", true}}));
  EXPECT_FALSE(await(api.erasureStatus(kProof)));
  // The deletion has to be requested first, as the confirmation needs both the challenge from this
  // answer and the code sent for it.
  const auto challenge = await(api.post(kRequest, {{"transfer", Json::array()}}, owner)).at("challengeId");
  const NativeBillingHTTP::Fields confirmation = {{"challengeId", challenge},
                                                  {"code", sandbox.codeFor(kEmail)},
                                                  {"confirm", true},
                                                  {"transfer", Json::array()}};
  EXPECT_EQ(await(api.post(kConfirm, confirmation, owner)).at("status"), "accepted");
  // Accounts are noted by the SHA-256 of the owner's id, not by the id itself.
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(owner.ownerId)});
  EXPECT_EQ(state(), "signedOut");
  EXPECT_TRUE(await(api.erasureStatus(kProof)));
}

TEST_F(AccountApiTest, RemovesAnAccountThatTheServiceHasErased) {
  sandbox.ask("POST", "/users/erase", {{"email", kEmail}});
  // The client still holds a session when the user vanishes from the service, and learns of it
  // only through this request.
  EXPECT_EQ(ask("GET", "/profile"), kSignInAgain);
  EXPECT_EQ(removedAccounts, std::set{sha256Hex(owner.ownerId)});
  EXPECT_EQ(state(), "signedOut");
}

TEST_F(AccountApiTest, ServesOnlyTheSessionThatAsked) {
  // Each change makes the session differ from the owner in one point: state, user, generation, or
  // a token that is empty or absent. One is enough to stop the request before it is sent.
  const std::function<void(NativeSessionSnapshot&)> others[] = {
      [](auto& session) { session.state = "offline"; },
      [](auto& session) { session.principal->userId = "ada"; },
      [](auto& session) { ++session.generation; },
      [](auto& session) { session.idToken = ""; },
      [](auto& session) { session.idToken.reset(); },
  };
  for (const auto& other : others) {
    onRead = other;
    EXPECT_EQ(ask("GET", "/profile"), kSignInAgain);
  }
  EXPECT_TRUE(requests().empty());

  // The update is posted, so it runs after the session has been read. The first request still goes
  // out, but its answer is withheld because the generation has moved on. The second finds the
  // owner outdated at once, so the count stays at one.
  onRead = [&](auto&) { post([&] { fence.update(owner.generation + 1, owner.ownerId); }); };
  EXPECT_EQ(ask("GET", "/profile"), kSignInAgain);
  EXPECT_EQ(requests().size(), 1U);
  EXPECT_EQ(ask("GET", "/profile"), kSignInAgain);
  EXPECT_EQ(requests().size(), 1U);
}

TEST_F(AccountApiTest, SendsNothingToAnOddPath) {
  // Covers a missing leading slash, forms that could name another host, backslash, fragment, line
  // break, and parent folders written plainly or with percent signs. All are refused before
  // anything is sent.
  for (const auto* path : {"", "profile", "@evil.test/", "//evil.test/", "/a\\b", "/a#b", "/a/../b",
                           "/a/%2e%2E/b", "/a%2F..", "/%ff", "/a\nb"}) {
    EXPECT_EQ(ask("GET", path), kGeneral) << path;
  }
  // A proof is exactly 64 characters in lower case: one fewer, one more or capitals are refused.
  for (const auto& proof : {std::string(63, 'a'), std::string(65, 'a'), std::string(64, 'A')}) {
    EXPECT_THROW(await(api.erasureStatus(proof)), NativeBillingFailure);
  }
  EXPECT_TRUE(requests().empty());
}

TEST_F(AccountApiTest, ReadsAnswersAsObjects) {
  // An answer without a body counts as an empty object, but an array is refused.
  next({{"status", 200}});
  EXPECT_EQ(await(api.put("/profile", {{"given_name", "Nora"}}, owner)), Json::object());
  next({{"status", 200}, {"body", {1, 2}}});
  EXPECT_THROW(await(api.get("/profile", owner)), NativeBillingFailure);
  next({{"status", 404}});
  // A 404 is a failure here and must not be read as "not erased". Likewise "yes" is not accepted
  // in place of a boolean.
  EXPECT_THROW(await(api.erasureStatus(kProof)), NativeBillingFailure);
  next({{"status", 200}, {"body", {{"erased", "yes"}}}});
  EXPECT_THROW(await(api.erasureStatus(kProof)), Json::exception);
  EXPECT_EQ(await(api.patch("/notifications/preferences", {{"digestEmail", false}}, owner)).at("digestEmail"),
            false);
}
