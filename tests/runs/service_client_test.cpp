/*
 * Checks how the client of the research service sorts replies into results, refusals and a lost
 * network, when it asks again with another token, and when it gives up a request. These tests
 * share a fixture that signs in first, and they plant failures in a sandbox server before they
 * ask. The tests at the end need no server: they compare the JSON that a run record sends for
 * planning, and the capabilities offered for a given catalog, with what is expected.
 */
#include "core/identifiers.h"
#include "runs/computer_use_api.h"
#include "runs/computer_use_capabilities.h"
#include "runs/scc_run_record.h"
#include "support/session_journey.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// Somebody who is signed in asks the sandbox's research service.
class ServiceClient : public SessionJourney {
 protected:
  ServiceClient() { (void)await(service->signIn("ada@example.test", "Sandbox-Pass-1", "form")); }

  /// What becomes of a request that is answered like this: the reply, the code of the refusal, or "" where
  /// the network counts as lost.
  std::string answered(int status, const Json& body, const std::string& type = "application/json",
                       const std::string& path = "runs/by-key/x") {
    // Planted for a single request, so each call sets up its own failure and leaves none behind
    // for the next.
    sandbox.ask("POST", "/failures",
                {{"at", "*/knowledge-bases/*"},
                 {"times", 1},
                 {"status", status},
                 {"body", body},
                 {"headers", {{"Content-Type", type}}}});
    try {
      return await(client.controlRequest("POST", path, Json::object(), accounts->requireAccount())).dump();
    } catch (const SCCControlFailure& failure) {
      // A refusal hands on the body only if it was a JSON object and the outcome is known; for a
      // text, an array or a pending plan the response is null.
      const bool isRead =
          body.is_object() && type == "application/json" && failure.code() != "planning_pending";
      EXPECT_EQ(failure.response(), isRead ? body : Json());
      return failure.code();
    } catch (const HttpFailure& failure) {
      EXPECT_TRUE(failure.isLostNetwork());
      return "";
    }
  }

  NetworkState online;
  // Built with online, so it has to stand below it.
  ComputerUseAPI client{
      {.http = network,
       .accounts = *accounts,
       .network = online,
       .idToken = [this](bool renew) -> Task<std::string> { co_return co_await service->idToken(renew); }}};
};

}  // namespace

TEST_F(ServiceClient, TellsRefusalsApart) {
  // The status decides first: a 201 is a success even with an error code in its body.
  EXPECT_EQ(answered(201, {{"error_code", "odd"}}), R"({"error_code":"odd"})");
  // A 402 has a fixed meaning and overrides the code in the body, whereas a 409 takes the body's
  // code, in lower case.
  EXPECT_EQ(answered(402, {{"error_code", "other"}}), "insufficient_credits");
  EXPECT_EQ(answered(409, {{"error_code", "SCC_Price_Changed"}}), "scc_price_changed");
  EXPECT_EQ(answered(404, {{"code", "not_found"}}), "not_found");
  // An empty error_code still counts as given, so "code" is not consulted and the general failure
  // remains. A number is passed over, and "Other" is read from "code" instead.
  EXPECT_EQ(answered(500, {{"error_code", ""}, {"code", "other"}}), "planning_failed");
  EXPECT_EQ(answered(500, {{"error_code", 7}, {"code", "Other"}, {"run_id", "r"}}), "other");
  // The timeout is a fallback for a 504 without a code; a code in the body wins.
  EXPECT_EQ(answered(504, Json::object()), "planning_timeout");
  EXPECT_EQ(answered(504, {{"code", "busy"}}), "busy");
}

TEST_F(ServiceClient, TakesNoWordOfAProxyForTheServices) {
  // An HTML page in place of JSON, even with status 200, comes from something between the app and
  // the service, such as a sign-in page, so the network counts as lost.
  for (const int status : {200, 302, 403, 404}) EXPECT_EQ(answered(status, "Sign in", "text/html"), "");
  EXPECT_EQ(answered(302, Json::object()), "");
  EXPECT_EQ(answered(403, {{"message", "Forbidden"}}), "");
  // JSON, but no object: this is a failed answer and no lost network.
  EXPECT_EQ(answered(200, Json::array()), "planning_failed");
  for (const int status : {429, 500}) EXPECT_EQ(answered(status, "Busy", "text/html"), "planning_failed");
  // The plan may be there, and paid for.
  EXPECT_EQ(answered(502, "Bad gateway", "text/html", "runs"), "planning_pending");
  EXPECT_EQ(answered(502, {{"message", "Internal server error"}}, "application/json", "runs"),
            "planning_pending");
  // The path makes the difference. A 403 with a bare message counts as a lost network when a run
  // is looked up, but after a post to "runs" it leaves open whether the run was created.
  for (const int status : {403, 404, 408, 409, 413, 425}) {
    EXPECT_EQ(answered(status, {{"message", "Refused"}}, "application/json", "runs"), "planning_pending");
  }
  // No gateway knows what became of the money.
  EXPECT_EQ(answered(500, {{"billing", {{"refunded", true}}}}, "application/json", "runs"),
            "planning_failed");
}

/// Or else a question that the service can't plan would be asked again and again, without a growing pause.
TEST_F(ServiceClient, TakesWhatTheServiceKnowsOfARunForNoService) {
  std::vector<bool> served;
  const auto answers =
      observe<SCCServiceAnswered>([&](const auto& answer) { served.push_back(answer.hasServed); });
  // No run has this new key, so the service refuses. That refusal is reported with hasServed
  // false, while the price change below is reported with true.
  EXPECT_THROW(
      await(client.controlRequest("GET", "runs/by-key/" + newUuid(), nullptr, accounts->requireAccount())),
      SCCControlFailure);
  answered(409, {{"error_code", "scc_price_changed"}});
  runReady();
  EXPECT_EQ(served, (std::vector{false, true}));
}

/// The clock of a virtual machine stands still while its host sleeps, so an expired token looks valid.
TEST_F(ServiceClient, AsksOnceMoreWithAnotherTokenAfterARefusal) {
  // One refusal is made good by the second request; with nine the second is refused too, and the
  // client returns the 401 instead of trying further. The long case has to come last, because
  // seven of its refusals are left over and would spoil a case after it.
  for (const auto& [refusals, status] : {std::pair(1, 200), std::pair(9, 401)}) {
    sandbox.ask("POST", "/failures", {{"at", "*/capabilities"}, {"times", refusals}, {"status", 401}});
    const auto before = sandbox.ask("GET", "/requests").size();
    EXPECT_EQ(
        await(client.request({.method = "GET", .path = "capabilities"}, accounts->requireAccount())).status,
        status);
    std::vector<Json> tokens;
    const Json requests = sandbox.ask("GET", "/requests");
    // Looks only at what was asked since the count above, and skips requests that carried no
    // bearer token.
    for (std::size_t i = before; i < requests.size(); ++i) {
      if (requests[i].at("bearer").is_string()) tokens.push_back(requests[i]["bearer"]);
    }
    ASSERT_EQ(tokens.size(), 2U);
    EXPECT_NE(tokens[0], tokens[1]);
  }
}

TEST_F(ServiceClient, AsksNothingWithoutANetworkOrForAnotherAccount) {
  const auto account = accounts->requireAccount();
  // Starts the request without waiting for it, so that the account can be deactivated while it is
  // under way.
  const auto ask = [&] { return start(client.controlRequest("GET", "runs/by-key/x", nullptr, account)); };
  online.set(false);
  EXPECT_THROW(await(ask()), HttpFailure);
  online.set(true);
  // The server stays silent, so it is the departure of the account that ends the request, with an
  // error of its own kind.
  sandbox.ask("POST", "/failures", {{"at", "*/knowledge-bases/*"}, {"silence", true}});
  const auto asked = ask();
  accounts->deactivate();
  EXPECT_THROW(await(asked), OfflineError);
}

// The owner and the default date are needed to make a record, but neither appears in the body that
// is sent.
Json planningBody(const Json& input) {
  return SCCRunRecord::queued(input, "ada", Clock::Date()).planningBody();
}

TEST(PlanningBody, SendsWhatTheServiceNeedsAndNoMore) {
  // The submission_id goes out as idempotency_key. The price sent is the input's own 4, not the
  // parent's 9.
  Json input = {
      {"submission_id", "key"}, {"query", "May he appeal?"},
      {"mode", "find"},         {"quoted_credits", 4},
      {"case_id", "C-1"},       {"parent", {{"surface", "ask_v2"}, {"turnId", "t"}, {"quoted_credits", 9}}}};
  EXPECT_EQ(planningBody(input), parseJson(R"({"contract_version": 2, "knowledge_base": "scc",
      "execution_client": "macos_desktop", "query": "May he appeal?", "mode": "find", "idempotency_key": "key",
      "case_id": "C-1", "ask_turn_id": "t", "quoted_credits": 4})"));
  // Without the surface "ask_v2" the parent is no longer taken for an ask turn: both ask_turn_id
  // and quoted_credits disappear, though the input still has its 4.
  input["parent"] = {{"turnId", "t"}};
  EXPECT_EQ(planningBody(input), parseJson(R"({"contract_version": 2, "knowledge_base": "scc",
      "execution_client": "macos_desktop", "query": "May he appeal?", "mode": "find", "idempotency_key": "key",
      "case_id": "C-1"})"));
}

TEST(ComputerUseCapabilities, FollowTheServicesCatalog) {
  const Json offer = parseJson(R"({"action_id": "scc.search", "provider": "scc",
      "execution_client": "macos_desktop", "contract_version": 2, "modes": ["research", "translate", "search"],
      "billing": {"action": "RESEARCH", "credits": 5}})");
  const auto offered = [](const Json::array_t& entries) {
    return computerUseCapabilities({{"automation_catalog_version", 1}, {"automations", entries}}, true);
  };
  // Changes one field of an offer that is otherwise accepted, so an empty result is due to that
  // field.
  const auto with = [&](const char* key, const Json& value) {
    Json changed = offer;
    changed[key] = value;
    return offered({changed}).at("automations");
  };
  // The unknown mode "translate" is dropped, and the rest come in the client's order, not the
  // catalog's. The display name and the two further versions are added by the client.
  EXPECT_EQ(offered({offer}), parseJson(R"({"automation_catalog_version": 1, "catalog_available": true,
      "automations": [{"action_id": "scc.search", "provider": "scc", "display_name": "Search SCC Online",
        "contract_version": 2, "execution_client": "macos_desktop", "modes": ["search", "research"],
        "experience_version": 1, "search_controls_version": 1, "connected": true,
        "billing": {"action": "RESEARCH", "credits": 5}}]})"));
  // An action offered twice is ambiguous, and neither entry is kept.
  EXPECT_EQ(offered({offer, offer}).at("automations"), Json::array());
  // An entry that is no object is skipped without making the whole catalog unavailable.
  EXPECT_EQ(offered({Json("text")}).at("catalog_available"), true);
  for (const Json& version : {Json(2.5), Json("2"), Json(true)}) {
    EXPECT_EQ(with("contract_version", version), Json::array()) << version;
  }
  EXPECT_EQ(with("modes", Json::array({"translate"})), Json::array());
  // A price beyond the limit removes the billing but keeps the capability.
  EXPECT_FALSE(with("billing", {{"action", "RESEARCH"}, {"credits", 1'000'001}})[0].contains("billing"));

  // With no catalog, or one of another version, the client falls back on its own list, which has
  // four modes and names no price.
  for (const Json& unusable :
       {Json(), Json{{"automation_catalog_version", 2}, {"automations", Json::array({offer})}}}) {
    const Json own = computerUseCapabilities(unusable, false);
    EXPECT_EQ(own.at("catalog_available"), false);
    EXPECT_EQ(own.at("automations")[0].at("modes"),
              parseJson(R"(["search", "find", "research", "deep_research"])"));
    EXPECT_FALSE(own.at("automations")[0].contains("billing"));
  }
}
