/*
 * Exercises the vault's download jobs: how requests join into one job, how its state changes, and
 * what of that reaches the index on disk or the observers. A returned job is a snapshot, which
 * tests keep mainly for its id and compare with later answers or with storedIndex(). Progress
 * lives in memory until a change of state is written, so the two views can differ for a while.
 * References decide whether a resource is kept or merely cached, and which old jobs outlive the
 * trimming.
 */
#include "core/notifications.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

using State = OfflineJob::State;

namespace {

class VaultJobs : public VaultTest {
 protected:
  OfflineJob enqueue(const ContentResource& resource, const std::string& reference = "manual:1",
                     bool cached = false) {
    return vault->enqueueJob(resource, reference, cached, account());
  }
  void update(const OfflineJob& job, const OfflineVault::JobUpdate& change) {
    vault->updateJob(job.id, change, account());
  }
  static ContentResource matter(std::optional<std::string> coverage) {
    return {.kind = "courtMatter", .id = "rera:1", .orderCoverage = std::move(coverage)};
  }
};

}  // namespace

TEST_F(VaultJobs, ASecondRequestJoinsARunningDownload) {
  // An empty reference is accepted because the request is only for the cache.
  const auto first = enqueue(judgment("J1"), "", true);
  EXPECT_EQ(first.state, State::queued);
  const auto joined = enqueue(judgment("J1"), "manual:1");
  EXPECT_EQ(joined.id, first.id);
  EXPECT_FALSE(joined.cached);
  EXPECT_EQ(joined.references, std::set<std::string>{"manual:1"});
  // Joining goes one way: a manual request turns a cached job into a kept one, and a later cached
  // request does not turn it back.
  EXPECT_FALSE(enqueue(judgment("J1"), "", true).cached);

  for (const State stopped : {State::paused, State::interrupted}) {
    // The bytes and the error are set so that the next request can be seen to clear them.
    update(first, {.state = stopped, .completedBytes = 7, .error = "no room"});
    const auto again = enqueue(judgment("J1"));
    EXPECT_EQ(again.id, first.id);
    EXPECT_EQ(again.state, State::queued);
    EXPECT_EQ(again.completedBytes, 0);
    EXPECT_EQ(again.error, std::nullopt);
  }
  update(first, {.state = State::complete});
  // A complete job is not joined; the request gets a job of its own.
  EXPECT_NE(enqueue(judgment("J1")).id, first.id);
}

TEST_F(VaultJobs, ACatalogIsQueuedInItsOrderOrNotAtAll) {
  std::vector<OfflineVault::DownloadRequest> catalog;
  for (const char* id : {"J3", "J1", "J2", "J1"}) catalog.push_back({judgment(id), "case:1"});
  const auto queued = vault->enqueueJobs(catalog, account());
  // The answer has one job per request, in order, so the repeated J1 at positions 1 and 3 yields
  // the same job twice.
  EXPECT_EQ(queued[1].id, queued[3].id);
  std::string order;
  // The status lists the newest job first. Putting each id in front restores the order of
  // queueing: "J2", then "J1J2", then "J3J1J2".
  for (const auto& job : vault->status().jobs) order = job.resource.id + order;
  EXPECT_EQ(order, "J3J1J2");

  // J4 is valid and comes first, yet the empty id behind it keeps the whole batch out and the
  // count stays at 3.
  catalog = {{judgment("J4"), "case:1"}, {judgment(""), "case:1"}};
  EXPECT_EQ(codeOf([&] { vault->enqueueJobs(catalog, account()); }), "INVALID_MANIFEST");
  EXPECT_EQ(vault->jobs(account()).size(), 3U);
}

TEST_F(VaultJobs, AManualSaveNeedsAReference) {
  // The longest reference allowed; one more character is refused.
  const std::string longest(2048, 'x');
  EXPECT_EQ(codeOf([&] { enqueue(judgment("J1"), ""); }), "INVALID_MANIFEST");
  EXPECT_EQ(codeOf([&] { enqueue(judgment("J1"), longest + "x"); }), "INVALID_MANIFEST");
  EXPECT_EQ(codeOf([&] { enqueue(judgment("J1"), longest); }), "success");
}

TEST_F(VaultJobs, ACourtMattersCoverageIsOnlyEverWidened) {
  const auto job = enqueue(matter("latest5"));
  EXPECT_EQ(enqueue(matter("latest5")).resource.orderCoverage, "latest5");
  // No coverage counts as "all". Once the job is that wide, a narrower request joins it without
  // narrowing it.
  EXPECT_EQ(enqueue(matter({})).resource.orderCoverage, "all");
  EXPECT_EQ(enqueue(matter("latest5")).resource.orderCoverage, "all");
  // Ends the job, so that the next request starts a new one instead of joining this one.
  update(job, {.state = State::cancelled});

  save(matter("latest5"), "orders", "subscription:1");
  const auto subscribed = enqueue(matter("latest5"), "subscription:1");
  EXPECT_EQ(subscribed.resource.orderCoverage, "latest5");
  update(subscribed, {.state = State::cancelled});
  // The manual reference wants all orders of the saved matter, so even a new job for the
  // subscription has to fetch them all.
  vault->addReference("manual:1", matter({}), account());
  EXPECT_EQ(enqueue(matter("latest5"), "subscription:1").resource.orderCoverage, "all");
}

TEST_F(VaultJobs, KeepsTheHundredLastFinishedJobs) {
  OfflineIndex index;
  for (int i = 0; i < 101; ++i) {
    const auto id = std::to_string(i);
    // Each job is an hour younger than the one before, which makes "0" the oldest of the 101 and
    // the one beyond the hundred.
    index.jobs[id] = {.id = id, .state = State::failed, .updatedAt = clock.date() + std::chrono::hours(i)};
  }
  index.jobs["paused"] = {.id = "paused", .state = State::paused};
  // These are older than every numbered job, so by age alone they would all go.
  const auto addOld = [&](const std::string& id, const std::string& reference, State state, int minute) {
    index.jobs[id] = {.id = id,
                      .resource = judgment("J" + reference),
                      .reference = reference,
                      .state = state,
                      .updatedAt = clock.date() - std::chrono::minutes(minute)};
  };
  addOld("awaited", "manual", State::failed, 1);
  addOld("earlier", "manual", State::failed, 2);
  addOld("followed", "subscription:1", State::failed, 1);
  addOld("done", "case:1", State::complete, 1);
  addOld("failed before", "case:1", State::failed, 2);
  startWith(index);
  enqueue(judgment("J1"));
  const auto jobs = storedIndex().jobs;
  // Of 108 jobs five go: "0", "earlier", "followed", "done" and "failed before". The hundred, the
  // paused, the awaited and the new one make 103.
  EXPECT_EQ(jobs.size(), 103U);
  EXPECT_FALSE(jobs.contains("0"));
  EXPECT_TRUE(jobs.contains("paused"));
  EXPECT_TRUE(jobs.contains("awaited")) << "somebody can still try again";
}

TEST_F(VaultJobs, WhoTriesAgainWhatNobodyWantsAnyMoreKeepsIt) {
  const auto ofCase = enqueue(judgment("J1"), "g"), passing = enqueue(judgment("J2"), "", true);
  for (const auto& job : {ofCase, passing}) update(job, {.state = State::failed});
  // Takes the only reference of the first job. Trying again then counts as a manual wish, while
  // the job for the cache stays without references.
  vault->removeGroup("g", account());
  EXPECT_EQ(vault->retryJob(ofCase.id, account()).references, std::set<std::string>{"manual"});
  EXPECT_EQ(vault->retryJob(passing.id, account()).references, std::nullopt);
}

TEST_F(VaultJobs, ProgressIsAnnouncedAndWrittenWithTheNextChangeOfState) {
  std::vector<Json> announced;
  const auto observer =
      observe<OfflineJobChanged>([&](const auto& event) { announced.push_back(event.job); });
  const auto manifest = manifestOf(judgment("J1"), "0123456789");
  const auto job = enqueue(judgment("J1"));
  const Bytes before = readFile(indexFile(), 1 << 20);
  vault->beginDownload(job, manifest, account());

  vault->recordProgress(job.id, 0, 7, account());
  // More than the ten bytes of the asset, so it counts as 10.
  vault->recordProgress(job.id, 0, 70, account());
  // The manifest has one asset, so index 1 is ignored, as is the unknown job below.
  vault->recordProgress(job.id, 1, 3, account());
  vault->recordProgress("none", 0, 3, account());
  // Not even the start of the download has been written so far.
  EXPECT_EQ(readFile(indexFile(), 1 << 20), before);
  update(job, {.state = State::failed});
  // The job has failed, so late progress changes nothing and 10 stays.
  vault->recordProgress(job.id, 0, 3, account());
  EXPECT_EQ(storedIndex().jobs[job.id].completedBytes, 10);

  runReady();
  std::vector<std::pair<std::string, int>> seen;
  for (const Json& change : announced) seen.emplace_back(change["state"], change["completedBytes"]);
  EXPECT_EQ(seen, (std::vector<std::pair<std::string, int>>{
                      {"downloading", 0}, {"downloading", 7}, {"downloading", 10}, {"failed", 10}}));
}

TEST_F(VaultJobs, AnUpdateWithoutErrorClearsTheEarlierOne) {
  const auto job = enqueue(judgment("J1"));
  update(job, {.state = State::failed, .error = "no network"});
  EXPECT_EQ(vault->job(job.id, account()).error, "no network");
  // A missing error means none, not "as before".
  update(job, {});
  EXPECT_EQ(storedIndex().jobs[job.id].error, std::nullopt);
  EXPECT_EQ(codeOf([&] { vault->job("none", account()); }), "NOT_SAVED");
}

TEST_F(VaultJobs, ANewRevisionReplacesTheOldOneAndKeepsItsReferences) {
  const auto old = save(judgment("J1"), "old", "manual:1");
  // Moves the clock, so that savedAt can be told apart from that of the first save.
  clock.turn(1h);
  const auto saved = save(judgment("J1"), "new", "subscription:1");
  EXPECT_EQ(read(judgment("J1")), "new");
  EXPECT_EQ(saved.references, (std::set<std::string>{"manual:1", "subscription:1"}));
  EXPECT_EQ(saved.subscribed, true);
  EXPECT_EQ(saved.savedAt, clock.date());
  // A save for the cache does not demote a resource that already has references; J2 below has none
  // and becomes cached.
  EXPECT_FALSE(save(judgment("J1"), "newer", "", true).cached);
  EXPECT_FALSE(std::filesystem::exists(ownerFolder() / old.directory));
  EXPECT_TRUE(save(judgment("J2"), "text", "", true).cached);
}
