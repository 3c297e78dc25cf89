#include <set>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "core/update_failure.h"
#include "support/hooked_files.h"
#include "updates/update_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using namespace std::chrono_literals;

constexpr auto kStore = "GET https://velmor-releases.s3.xx-test-1.storage.test/*";

class Delivery : public UpdateWorld {
 protected:
  std::vector<std::string> heardEvents() const {
    std::vector<std::string> types;
    const Json state = sandbox.ask("GET", "/updates");
    for (const Json& event : state.at("events")) types.push_back(event.at("type"));
    return types;
  }
  long rangesSent() const {
    const auto requests = sandbox.ask("GET", "/requests");
    return std::ranges::count_if(requests, [](const Json& entry) { return entry.at("status") == 206; });
  }
};

/// From the chosen step on the disk takes nothing more, as if the process had been killed there; or that one
/// step fails.
class FailingDisk : public HookedFiles {
 public:
  FailingDisk(int step, bool dies) : step_(step), dies_(dies) {
    beforeStep = [this](const auto&) { take(); };
  }
  void remove(const std::filesystem::path& path) override {
    if (dies_ && taken_ > step_) throw std::system_error(std::make_error_code(std::errc::io_error));
    HookedFiles::remove(path);
  }
  bool reached() const { return taken_ > step_; }

 private:
  void take() {
    const int now = taken_++;
    if (now == step_ || (dies_ && now > step_)) {
      throw std::system_error(std::make_error_code(std::errc::no_space_on_device));
    }
  }
  int step_, taken_ = 0;
  bool dies_;
};

}  // namespace

TEST_F(Delivery, BringsAReleaseThatProvesItself) {
  const auto first = prove("first");
  EXPECT_EQ(process->updates.status().at("state"), "current");
  runUntil([&] { return heardEvents() == std::vector<std::string>{"verified", "activate", "healthy"}; });

  const auto settled = process->check();
  EXPECT_EQ(settled.at("state"), "current");
  EXPECT_FALSE(settled.contains("reason"));
  begin();
  EXPECT_EQ(process->open(), first);
  EXPECT_FALSE(process->updates.status().contains("launchNonce"));
}

TEST_F(Delivery, GivesTheSameBuildToPagesThatComeTogether) {
  release("both");
  EXPECT_EQ(process->check().at("state"), "staged");
  begin();
  const auto open = [this]() -> Task<std::shared_ptr<const WebBuild>> {
    co_return co_await process->updates.webBuild(process->session);
  };
  const auto first = spawn(open), second = spawn(open);
  for (const auto& page : {first, second}) {
    EXPECT_TRUE(textOf(await(page)->file("index.html")).ends_with("both"));
  }
  EXPECT_THROW(process->updates.pageBuild()->file("planted.js"), UpdateFailure);
}

TEST_F(Delivery, GoesOnWhereADownloadStopped) {
  sandbox.ask("POST", "/updates", {{"chunk", 200}});
  const auto id = release(std::string("long") + newUuid() + newUuid() + newUuid() + newUuid());
  const auto size = [&] {
    std::error_code missing;
    const auto bytes = file_size(folder.path() / "updates/staging" / id / "web.zip", missing);
    return missing ? 0 : bytes;
  };
  // Killed, then cut off, then given an address that is too old.
  const auto check = spawn([this]() -> Task<Json> {
    co_return co_await process->updates.checkForUpdate(process->session, false);
  });
  runUntil([&] { return size() >= 400; });
  begin();
  const auto kept = size();
  EXPECT_GE(kept, 400U);

  sandbox.ask("POST", "/failures", {{"at", kStore}, {"drop", true}});
  EXPECT_EQ(process->check().at("reason"), "transient");
  EXPECT_EQ(size(), kept);
  sandbox.ask("DELETE", "/failures");
  sandbox.ask("POST", "/failures", {{"at", kStore}, {"status", 403}, {"times", 1}});
  EXPECT_EQ(process->check().at("state"), "staged");

  const auto whole = sandbox.ask("GET", "/updates").at("catalog").at("payloadBase64");
  const auto catalog = parseJson(textOf(*fromBase64(whole.get<std::string>())));
  const long pieces = (catalog["targets"][0]["archiveBytes"].get<long>() + 199) / 200;
  EXPECT_LE(rangesSent(), pieces + 1);  // The one that was on its way.
}

TEST_F(Delivery, TellsOfTheDownloadAndNotOfAnEarlierFailure) {
  release("late");
  sandbox.ask("POST", "/failures", {{"at", kStore}, {"drop", true}, {"times", 1}});
  EXPECT_EQ(process->check().at("reason"), "transient");
  std::vector<std::string> told;
  const auto observer = observe<UpdateStatusChanged>([&](const UpdateStatusChanged& change) {
    told.push_back(change.status.at("state").get<std::string>() + change.status.value("reason", ""));
  });
  process->check();
  EXPECT_EQ(told, (std::vector<std::string>{"downloading", "verifying", "staged"}));
}

TEST_F(Delivery, TakesBackAPageThatNeverConfirms) {
  const auto good = prove("good");
  const auto blank = release("blank");
  process->check();
  begin();
  int rebuilds = 0;
  const auto observer = observe<UpdateRollbackRequired>([&](const auto&) { ++rebuilds; });
  EXPECT_EQ(process->open(), blank);
  pass(40s);
  EXPECT_EQ(process->open(), blank);  // Its process ended and begins anew.
  pass(19s);
  EXPECT_EQ(rebuilds, 0);
  pass(2s);
  runUntil([&] { return rebuilds == 1; });
  EXPECT_EQ(process->open(), good);

  begin();
  EXPECT_EQ(process->open(), good);
  EXPECT_EQ(process->check().at("reason"), "startupFailed");
  prove("mended");
}

TEST_F(Delivery, TriesAPageAgainThatHadNoTimeToStart) {
  const auto good = prove("good");
  const auto next = release("next");
  process->check();
  const auto openFor = [this](std::chrono::seconds time, bool sessionEnds) {
    begin();
    const auto opened = process->open();
    pass(time);
    if (sessionEnds) process->updates.sessionEnded("ada", 1);
    await(process->updates.quit());
    return opened;
  };
  EXPECT_EQ(openFor(20s, true), next);
  EXPECT_EQ(openFor(6s, false), next);
  EXPECT_EQ(openFor(6s, false), next);
  EXPECT_EQ(openFor(0s, false), good) << "It never starts.";
}

TEST_F(Delivery, TriesAPageAgainHoweverOftenThePersonQuitsAtOnce) {
  const auto next = release("next");
  process->check();
  begin();
  const auto opening =
      spawn([this]() -> Task<> { (void)co_await process->updates.webBuild(process->session); });
  runReady();
  await(process->updates.quit());
  runUntil([&] { return opening.ended(); });
  pass(2s);
  for (int launch = 0; launch < 8; ++launch) {
    begin();
    process->updates.setForeground(true);
    EXPECT_EQ(process->open(), next) << launch;
    await(process->updates.quit());
  }
}

TEST_F(Delivery, ComesAlsoWhereTheClockIsSlow) {
  const auto next = release("next");
  clock.setWrong(-4min);
  EXPECT_EQ(process->check().value("stagedRelease", ""), next);
}

TEST_F(Delivery, StartsOnlyWhatTheServiceStillOffers) {
  const auto good = prove("good");
  release("taken back");
  EXPECT_EQ(process->check().at("state"), "staged");
  ASSERT_EQ(release("good"), good);
  EXPECT_EQ(process->check().at("state"), "current");
  begin();
  EXPECT_EQ(process->open(), good);

  for (const bool isStillOffered : {false, true}) {
    const auto earlier = release("earlier");
    EXPECT_EQ(process->check().at("state"), "staged");
    release("newer", {{"beside", isStillOffered}});
    sandbox.ask("POST", "/failures", {{"at", kStore}, {"drop", true}});
    EXPECT_EQ(process->check().at("reason"), "transient");
    sandbox.ask("DELETE", "/failures");
    begin();
    EXPECT_EQ(process->open(), isStillOffered ? earlier : good);
  }
}

TEST_F(Delivery, SaysThatTheProgramIsTooOld) {
  release("newer", {{"target", {{"minNativeBuild", 8}}}});
  EXPECT_EQ(process->check().at("reason"), "outdated");
  release("older", {{"target", {{"maxNativeBuild", 6}}}});
  EXPECT_EQ(process->check().at("reason"), "incompatible");
}

TEST_F(Delivery, ReturnsToTheBuildInsideWhenAnApplicationUpdateBreaksTheLastGoodOne) {
  const auto good = prove("good");
  begin("8");
  EXPECT_EQ(process->open(), "embedded");
  process->check();
  begin("8");
  EXPECT_EQ(process->open(), good);
  EXPECT_TRUE(process->updates.pageFailed());
  runUntil([&] { return process->updates.status().at("activeRelease") != good; });
  EXPECT_EQ(process->open(), "embedded");
  begin("8");
  EXPECT_EQ(process->open(), "embedded");
}

TEST_F(Delivery, ChecksAtOnceForAPersonWhoHasUnlockedTheKeyring) {
  for (const bool wasOpen : {false, true}) {
    keys.refusesReading = true;
    EXPECT_EQ(process->check().at("reason"), "configuration");
    keys.refusesReading = false;
    EXPECT_EQ(await(process->updates.checkForUpdate(process->session, false)).at("state"), "staged")
        << wasOpen;
  }
}

TEST_F(Delivery, AsksLaterAndLaterWhereSomebodyElseAnswers) {
  sandbox.ask("POST", "/failures",
              {{"at", "*/mobile/v1/updates/*"},
               {"status", 403},
               {"body", "Blocked"},
               {"headers", {{"Content-Type", "text/html"}}}});
  EXPECT_EQ(process->check().at("reason"), "transport");
  const auto untilNext = [this] {
    const auto before = sandbox.ask("GET", "/requests").size();
    auto waited = 0s;
    for (; sandbox.ask("GET", "/requests").size() == before; waited += 10s) pass(10s);
    await(process->updates.checkForUpdate({}, true));  // The one that runs.
    return waited;
  };
  untilNext();
  untilNext();
  EXPECT_GE(untilNext(), 2min);
}

/// Its time limit runs on while a laptop sleeps.
TEST_F(Delivery, TriesAgainByItselfWhenTheKeyringGaveNoAnswer) {
  const auto next = release("next");
  keys.refusesReading = true;
  EXPECT_EQ(process->check().at("reason"), "configuration");
  pass(31s);
  keys.refusesReading = false;
  pass(59s);
  EXPECT_FALSE(process->updates.status().contains("stagedRelease"));
  pass(2s);
  runUntil([&] { return process->updates.status().value("stagedRelease", "") == next; });
  EXPECT_EQ(process->unlocks, 1) << "only for the person who asked";
}

TEST_F(Delivery, AlwaysHasAPageWhateverTheKeyringDoes) {
  const auto good = prove("good");
  keys.refusesReading = true;
  begin();
  EXPECT_EQ(process->open(), "embedded");
  EXPECT_EQ(process->check().at("reason"), "configuration");
  keys.refusesReading = false;
  begin();
  EXPECT_EQ(process->open(), good);

  keys.items.clear();
  begin();
  EXPECT_EQ(process->open(), "embedded");
  EXPECT_EQ(process->check().at("state"), "staged");
  begin();
  EXPECT_EQ(process->open(), good);
}

TEST_F(Delivery, GoesOnAfterANewApprovalWhenTheSigningKeyOrItsCounterIsLost) {
  auto good = prove("good");
  sandbox.ask("POST", "/updates", {{"approves", false}});
  for (const std::string lost : {"desktop-signing-key", "desktop-counter"}) {
    keys.items.erase(lost);
    begin();
    EXPECT_EQ(process->open(), good);
    const auto next = release("without " + lost);
    EXPECT_EQ(process->check().at("reason"), "installationApprovalRequired") << lost;
    sandbox.ask("POST", "/updates/approve", await(process->installation.enrollmentRecord()));
    EXPECT_EQ(process->check().value("stagedRelease", ""), next) << lost;
    good = next;
  }
}

TEST_F(Delivery, SaysThatTheDiskIsFullWhereverThatShows) {
  FailingDisk disk(0, true);
  begin("7", disk);
  EXPECT_EQ(process->check().at("reason"), "capacity");
  end();
}

/// From the first byte that is fetched to the confirmation, at each step that changes the disk.
class Disk : public Delivery, public testing::WithParamInterface<bool> {};

TEST_P(Disk, MayFailAtAnyStep) {
  const auto good = prove("good");
  // Each fourth step, so that it stays a short test.
  for (int step = GetParam() ? 0 : 2;; step += 4) {
    SCOPED_TRACE(step);
    const auto next = release("next " + std::to_string(step));
    FailingDisk disk(step, GetParam());
    begin("7", disk);
    process->open();
    process->check();
    begin("7", disk);
    EXPECT_NE(process->open(), "");
    attempt([&] { process->confirm(); });
    const bool isOver = !disk.reached();

    begin();
    EXPECT_NE(process->open(), "embedded");
    prove("later " + std::to_string(step));
    if (isOver) break;
  }
}

INSTANTIATE_TEST_SUITE_P(, Disk, testing::Bool(),
                         [](const auto& test) { return test.param ? "Dies" : "FailsOnce"; });
