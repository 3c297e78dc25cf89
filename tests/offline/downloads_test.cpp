/*
 * Downloads documents for use without a network and makes the service, the storage or the
 * connection fail on the way. A job first asks for a manifest and then fetches the assets it
 * names; the sandbox can break either step, and the tests check the state, the error and what is
 * left on disk. save waits until the job has come to rest, while offline.save returns earlier,
 * which is what the tests use that have to act in between. A held answer keeps a job running until
 * the failures are deleted.
 */
#include <fstream>
#include <set>

#include "core/record_json.h"
#include "offline/offline_journey.h"

using namespace velmor;
using namespace velmor::test;

using State = OfflineJob::State;

namespace {

constexpr auto kManifests = "POST https://api.velmor.test/mobile/v1/content-manifests";
constexpr auto kAssets = "GET */assets/lease/*";

class Downloads : public OfflineJourney {
 protected:
  /// What the service could say of the lease, with one asset.
  static Json manifest(const std::string& owner, Json asset, const std::string& status = "ready") {
    // Gives the asset its id, role and type, replacing what it had under these names. It is then
    // the one original that the required counts below ask for, so a case fails for the reason it
    // names and not for a missing file.
    asset.update({{"id", "a"}, {"role", "original"}, {"mimeType", "text/plain"}});
    return {{"version", 1},
            {"ownerId", owner},
            {"assets", {asset}},
            {"resource",
             {{"kind", "caseDocument"},
              {"id", "lease"},
              {"caseId", "C-2026-1"},
              {"revision", "3"},
              {"processingStatus", status},
              {"requiredArtifactCounts", {{"original", 1}}}}}};
  }
};

}  // namespace

TEST_F(Downloads, EndAsTheServiceFailsThem) {
  ASSERT_EQ(save(document("lease")).state, State::complete);
  const auto earlier = read(document("lease"), "lease-pdf");
  // The saved copy is now out of date, so the saves below have to fetch again, and the old copy
  // has to survive their failures.
  sandbox.ask("POST", "/documents/change", {{"document", "lease"}});

  const auto owner = account().ownerId;
  const auto answers = [](Json body) { return Json{{"status", 200}, {"body", std::move(body)}}; };
  // YQ== is the single byte "a" in Base64, so the size of 1 fits and the content needs no second
  // request.
  const Json link = {{"sizeBytes", 1}, {"inlineBase64", "YQ=="}};
  Json damaged = link;
  damaged["sha256"] = std::string(64, '0');
  const Json drop = {{"drop", true}};
  const auto page = [](int status, std::size_t size) {
    return Json{
        {"status", status}, {"body", std::string(size, 'x')}, {"headers", {{"Content-Type", "text/html"}}}};
  };
  // Interrupted marks what may go better next time, such as a 503 or an expired link; failed marks
  // an answer that would be the same again, such as a damaged file; paused waits for room. The
  // same 403 therefore fails a job at the manifest but interrupts it at an asset, where a new link
  // can help.
  const struct {
    const char* at;
    Json failure;
    State state;
    std::string text;
  } cases[] = {
      {kManifests, page(500, 10), State::interrupted,
       "The content manifest is incomplete: service returned 500"},
      {kManifests, answers(manifest(owner, link, "processing")), State::failed,
       "The content manifest is incomplete: owner, revision, readiness or expected artifacts"},
      {kManifests, answers(manifest(owner, damaged)), State::failed,
       "Saved content failed its integrity check. Download it again."},
      {kManifests, answers(manifest(owner, {{"sizeBytes", 2'000'000'000}, {"url", "https://x.test"}})),
       State::paused, "Your storage limit is reached. Remove a saved item or increase the limit."},
      {kManifests,
       {{"status", 503}},
       State::interrupted,
       "The content manifest is incomplete: service returned 503"},
      {kManifests,
       {{"status", 429}},
       State::interrupted,
       "The content manifest is incomplete: service returned 429"},
      {kManifests,
       {{"status", 401}},
       State::interrupted,
       "This content is no longer authorized for the current account."},
      {kManifests,
       {{"status", 403}},
       State::failed,
       "This content is no longer authorized for the current account."},
      // Somebody on the way wants the person to sign in.
      {kManifests, page(200, 10), State::interrupted, "The connection to the server was lost."},
      {kAssets, page(200, 100'000), State::interrupted, "The connection to the server was lost."},
      {kAssets, page(302, 10), State::interrupted, "The connection to the server was lost."},
      {kManifests, drop, State::interrupted, "The connection to the server was lost."},
      {kAssets, drop, State::interrupted, "The connection to the server was lost."},
      {kAssets,
       {{"status", 403}},
       State::interrupted,
       "The content asset is invalid: Download link expired. Retry to renew it."},
      // What storage hosts say of it can be longer than the file.
      {kAssets,
       {{"status", 503}, {"body", std::string(100'000, 'x')}},
       State::interrupted,
       "The content asset is invalid: storage returned 503"},
      {kAssets, {{"bytes", 7}}, State::failed, "The content asset is invalid: lease-1"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.failure.dump());
    fail(each.at, each.failure);
    const auto job = save(document("lease"));
    EXPECT_EQ(job.state, each.state);
    EXPECT_EQ(job.error, each.text);
    EXPECT_EQ(read(document("lease"), "lease-pdf"), earlier);
    EXPECT_EQ(filesIn("staging"), 0U);
    EXPECT_TRUE(std::filesystem::is_empty(transit));
    sandbox.ask("DELETE", "/failures");
  }
  EXPECT_EQ(save(document("lease")).state, State::complete);
  // Shows that the document had really changed, without which the comparisons in the loop would
  // mean nothing.
  EXPECT_NE(read(document("lease"), "lease-pdf"), earlier);
}

TEST_F(Downloads, WaitForTheNetwork) {
  fail("*/content-manifests", {{"drop", true}});
  ASSERT_EQ(save(document("lease")).state, State::interrupted);
  connection.set(false);
  // Does not wait for the end of the job, which would not come without a network.
  const auto waiting = await(offline.save(document("appeal"), "manual", false, account()));
  await(offline.initialize());
  EXPECT_EQ(status().jobs.at(0).id, waiting.id);
  EXPECT_EQ(status().jobs.at(0).state, State::queued);
  EXPECT_EQ(status().jobs.at(1).state, State::interrupted);

  sandbox.ask("DELETE", "/failures");
  connection.set(true);
  await(offline.initialize());
  settle();
  EXPECT_EQ(status().pinnedResources, 2);
}

TEST_F(Downloads, GoOnOnceAPublicNetworkLetsThemThrough) {
  fail("CONNECT *", {{"certificate", "localhost"}});
  // CONNECT is sent when a connection opens, so those still open have to be given up for the wrong
  // certificate to be met.
  notify(ConnectionsInDoubt{});
  ASSERT_EQ(save(document("lease")).state, State::interrupted);
  sandbox.ask("DELETE", "/failures");
  await(offline.initialize());
  settle();
  EXPECT_EQ(status().pinnedResources, 1);
}

TEST_F(Downloads, RunTwoAtATimeInTheirOrder) {
  fail("*/assets/*", {{"held", true}});
  // Without a network nothing begins, so the seven stand in the queue together before the first
  // two are chosen.
  connection.set(false);
  const auto ask = [&](const std::string& number, const std::string& reference) {
    const ContentResource exhibit{
        .kind = "caseDocument", .id = "exhibit-50-" + number, .caseId = "C-2026-50"};
    return await(offline.save(exhibit, reference, false, account())).id;
  };
  // What nobody waits for comes last.
  ask("7", "subscription:court_case:C-2026-50");
  std::vector<std::string> asked;
  // The numbers go down, so an order by id would begin with 1 and 2. In the order of asking it is
  // 6 and 5, which are asked[0] and asked[1].
  for (const char* number : {"6", "5", "4", "3", "2", "1"}) asked.push_back(ask(number, "manual"));
  connection.set(true);
  await(offline.initialize());
  const auto running = [&] {
    std::set<std::string> ids;
    for (const auto& job : status().jobs) {
      if (job.state == State::downloading) ids.insert(job.id);
    }
    return ids;
  };
  const std::set<std::string> first = {asked[0], asked[1]};
  runUntil([&] { return running() == first; });
  // A third would begin meanwhile.
  await(Clock::system().sleep(std::chrono::milliseconds(500)));
  EXPECT_EQ(running(), first);
}

TEST_F(Downloads, GoOnWhenTheirConnectionDiedMeanwhile) {
  for (const bool bySleep : {false, true}) {
    fail("*/content-manifests", {{"held", true}});
    const auto resource = document(bySleep ? "appeal" : "lease");
    const auto job = await(offline.save(resource, "manual", false, account()));
    awaitRequest("content-manifests");
    if (bySleep) {
      notify(SystemDidWake{});
    } else {
      connection.set(false);
      connection.set(true);
    }
    // The job has to notice the loss before the held answer is let go; otherwise the old request
    // could end well and prove nothing.
    runReady();
    sandbox.ask("POST", "/links/expire");
    sandbox.ask("DELETE", "/failures");
    EXPECT_EQ(await(offline.waitForJob(job.id, account())).state, State::complete);
  }
}

TEST_F(Downloads, AreCancelledAndStartedAgain) {
  fail("*/assets/*", {{"held", true}});
  const auto job = await(offline.save(document("lease"), "manual", false, account()));
  awaitRequest("/assets/");
  await(offline.cancel(job.id, account()));
  EXPECT_EQ(await(offline.waitForJob(job.id, account())).state, State::cancelled);
  // Two presses at once both have to find the job queued; the second must not fail because the
  // first has already revived it.
  const auto retries = {test::start(offline.retry(job.id, account())),
                        test::start(offline.retry(job.id, account()))};
  for (const auto& retry : retries) EXPECT_EQ(await(retry).state, State::queued);
  sandbox.ask("DELETE", "/failures");
  EXPECT_EQ(await(offline.waitForJob(job.id, account())).state, State::complete);
  EXPECT_EQ(await(offline.retry(job.id, account())).state, State::complete);
  EXPECT_EQ(filesIn("staging"), 0U);
}

TEST_F(Downloads, AreStartedAgainThoughTheyWereCancelledBeforeTheyBegan) {
  // One task does both, so the cancel follows as soon as the save returns; two separate waits
  // would give the download more time to begin.
  const auto id = await([this]() -> Task<std::string> {
    const auto job = co_await offline.save(document("lease"), "manual", false, account());
    co_await offline.cancel(job.id, account());
    co_return job.id;
  }());
  EXPECT_EQ(status().jobs.front().state, State::cancelled);
  await(offline.retry(id, account()));
  EXPECT_EQ(await(offline.waitForJob(id, account())).state, State::complete);
}

TEST_F(Downloads, ObeyTheLatestPress) {
  fail("*/assets/*", {{"held", true}});
  const auto job = await(offline.save(document("lease"), "manual", false, account()));
  awaitRequest("/assets/");
  const auto cancelled = test::start(offline.cancel(job.id, account()));
  const auto retried = test::start(offline.retry(job.id, account()));
  // None of the three is awaited before the next starts. This cancel comes last and has to win,
  // though a retry stands before it.
  const auto cancelledAgain = test::start(offline.cancel(job.id, account()));
  await(cancelled);
  await(retried);
  await(cancelledAgain);
  EXPECT_EQ(status().jobs.front().state, State::cancelled);
}

TEST_F(Downloads, HealWhatIsDamaged) {
  save(document("lease"));
  const auto text = read(document("lease"), "lease-pdf");
  const auto url = await(offline.resolveSavedAsset(document("lease"), "lease-pdf", account()));
  std::fstream file(urls.asset(url).file, std::ios::in | std::ios::out | std::ios::binary);
  file.seekg(100);
  const int byte = file.get();
  // Reading has moved the position to 101, and a file stream needs a seek between reading and
  // writing.
  file.seekp(100);
  // Flips the lowest bit, 65 to 64 for example. The length stays the same, so the content itself
  // has to be checked to find the damage.
  file.put(static_cast<char>(byte ^ 1));
  file.close();
  EXPECT_THROW(read(document("lease"), "lease-pdf"), OfflineError);
  save(document("lease"));
  EXPECT_EQ(read(document("lease"), "lease-pdf"), text);
}
