/*
 * Checks what the HTTP client hands back and how it names its failures, mostly through a sandbox
 * proxy that follows posted rules. A test sets its rule first and then sends, because a rule
 * shapes the answers that come after it. Failures are compared by kind, which separates TLS,
 * connection, offline and size problems. The last tests keep several requests open at once, to
 * show that a silent one can be cancelled or timed out without harm to others.
 */
#include "platform/http.h"

#include <gtest/gtest.h>

#include "support/loop.h"
#include "support/played_clock.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;
using Kind = HttpFailure::Kind;

namespace {

constexpr auto kPage = "https://app.velmor.test/";

std::optional<Kind> failureOf(Task<HttpResponse> task) {
  try {
    await(std::move(task));
  } catch (const HttpFailure& failure) {
    // Whatever its kind, a failure must also have a text to show.
    EXPECT_FALSE(failure.text().empty());
    return failure.kind();
  }
  return std::nullopt;
}

class Http : public testing::Test {
 protected:
  void answer(Json failure) {
    failure["at"] = "*";
    // Deletes earlier rules, so that a test can call this repeatedly and get the newest answer.
    sandbox.ask("DELETE", "/failures");
    sandbox.ask("POST", "/failures", failure);
  }
  HttpResponse get(const std::string& url, std::uint64_t maximum = 1'000'000) {
    return await(client.send({.url = url}, maximum));
  }
  std::optional<Kind> failure(const std::string& url, std::uint64_t maximum = 1'000'000) {
    return failureOf(client.send({.url = url}, maximum));
  }

  // The route reads the sandbox's addresses and the client takes the route, so this order has to
  // stay.
  Sandbox sandbox;
  HttpRoute route{sandbox.proxy, sandbox.authority};
  HttpClient client{route};
};

}  // namespace

TEST_F(Http, GivesStatusHeadersAndBody) {
  answer({{"status", 418}, {"body", "tea"}, {"headers", {{"Content-Type", "Text/Plain; charset=utf-8"}}}});
  const auto response = get("https://app.velmor.test");
  EXPECT_EQ(response.status, 418);
  // The address is reported as it was asked for, without a slash added.
  EXPECT_EQ(response.url, "https://app.velmor.test");
  // The type is given in lower case and without its parameters, and a header is found whatever the
  // case of its name.
  EXPECT_EQ(response.mimeType(), "text/plain");
  EXPECT_EQ(response.header("CACHE-control"), "private");
  EXPECT_EQ(response.header("Missing"), std::nullopt);
  EXPECT_EQ(textOf(response.body), "\"tea\"");
}

TEST_F(Http, SendsTheBody) {
  // This client has no proxy, so it reaches the sandbox's own address for rules.
  HttpClient direct(HttpRoute{});
  const HttpRequest rule = {.method = "POST",
                            .url = sandbox.proxy + "/failures",
                            .headers = {{"Content-Type", "application/json"}},
                            .body = bytesOf(R"({"at": "*", "status": 503})")};
  // A 204 has no body, so a maximum of 0 bytes is enough.
  EXPECT_EQ(await(direct.send(rule, 0)).status, 204);
  // The 503 proves that the body arrived whole, because the sandbox took its rule from it.
  EXPECT_EQ(get(kPage).status, 503);
}

TEST_F(Http, FollowsRedirectsOnlyWhenAsked) {
  // The rule covers only the first address, so the target of the redirect gets an ordinary answer.
  sandbox.ask("POST", "/failures", {{"at", "*/first"}, {"status", 302}, {"headers", {{"Location", "/"}}}});
  HttpRequest request = {.url = "https://app.velmor.test/first"};
  EXPECT_EQ(await(client.send(request, 10'000)).status, 302);
  request.followsRedirects = true;
  const auto followed = await(client.send(request, 10'000));
  EXPECT_EQ(followed.status, 200);
  // The relative Location has been resolved against the address that was asked.
  EXPECT_EQ(followed.url, "https://app.velmor.test/");
}

TEST_F(Http, LimitsHoldForAnnouncedAndForArrivingBytes) {
  for (const bool announced : {true, false}) {
    answer({{"bytes", 200'000}, {"announced", announced}});
    // The limit is inclusive: 200,000 bytes pass a maximum of 200,000 and fail at 199,999, whether
    // or not the size is announced.
    EXPECT_EQ(get(kPage, 200'000).body.size(), 200'000U);
    EXPECT_EQ(failure(kPage, 199'999), Kind::tooLarge);
  }
}

TEST_F(Http, TellsFailuresApart) {
  // First, because the library resumes a TLS session that another client in the process has verified.
  HttpClient strict(HttpRoute{.proxy = sandbox.proxy});
  // Without the sandbox's authority the client can't verify the certificate it is shown.
  EXPECT_EQ(failureOf(strict.send({.url = kPage}, 100)), Kind::tls);
  answer({{"drop", true}});
  EXPECT_EQ(failure(kPage), Kind::connection);
  HttpClient direct(HttpRoute{});
  // Names under .invalid are reserved and do not resolve, which counts as offline. A refused port
  // and a malformed address count as connection failures.
  EXPECT_EQ(failureOf(direct.send({.url = "https://nowhere.invalid/"}, 100)), Kind::offline);
  EXPECT_EQ(failureOf(direct.send({.url = "http://127.0.0.1:1/"}, 100)), Kind::connection);
  EXPECT_EQ(failureOf(direct.send({.url = "nonsense"}, 100)), Kind::connection);
}

TEST_F(Http, ASilentServerEndsAtTheLimitAndACancelAtOnce) {
  PlayedClock clock;
  HttpClient patient(route, HttpClient::Cookies::refused, clock);
  answer({{"silence", true}});
  const auto send = [&]() -> Task<HttpResponse> { co_return co_await patient.send({.url = kPage}, 100); };
  const auto silent = spawn(send);
  auto cancelled = spawn(send);
  // Both requests have to be at the sandbox before the test goes on; otherwise the cancel might
  // hit one that was not yet sent.
  const auto asked = [&] { return sandbox.ask("GET", "/requests").size() == 2; };
  while (!asked()) runReady();

  cancelled.cancel();
  runReady();
  // The clock has not moved, so the cancel alone ended it.
  EXPECT_TRUE(cancelled.ended());
  EXPECT_THROW(await(cancelled), Cancelled);

  // The limit is 60 seconds when the request names none: after 59 it still waits, and one more
  // ends it.
  clock.turn(59s);
  runReady();
  EXPECT_FALSE(silent.ended());
  clock.turn(1s);
  EXPECT_THROW(await(silent), HttpFailure);

  sandbox.ask("DELETE", "/failures");
  // A cancelled and a timed out request leave the client fit for use.
  EXPECT_EQ(await(patient.send({.url = kPage}, 10'000)).status, 200);
}

TEST_F(Http, ManySlowTransfersLeaveRoomForOthers) {
  sandbox.ask("POST", "/failures", {{"at", "*/slow"}, {"silence", true}});
  const auto transfer = [this]() -> Task<HttpStream> {
    co_return co_await client.open({.url = "https://app.velmor.test/slow"});
  };
  std::vector<Running<HttpStream>> slow;
  // None of these eight gets an answer, so each stays open while the page is fetched.
  for (int i = 0; i < 8; ++i) slow.push_back(spawn(transfer));
  runReady();
  EXPECT_EQ(get(kPage).status, 200);
  // The transfers use the fixture's client, so they are cancelled before it goes away.
  for (auto& running : slow) running.cancel();
}
