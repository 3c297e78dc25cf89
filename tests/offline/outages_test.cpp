#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <latch>
#include <memory>
#include <random>
#include <thread>

#include "content/content_world.h"
#include "core/record_json.h"
#include "offline/download_jobs.h"
#include "platform/http_failure.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class CountingFiles : public Files {
 public:
  OpenFile create(const std::filesystem::path& path) override {
    if (failure != 0) throw std::system_error(failure, std::generic_category());
    return Files::create(path);
  }
  void write(const OpenFile& file, ByteView bytes) override {
    written += bytes.size();
    Files::write(file, bytes);
  }
  std::optional<std::uint64_t> freeBytes(const std::filesystem::path&) override {
    return isFull ? 0 : std::uint64_t{1} << 40;
  }
  std::atomic<std::size_t> written = 0;
  std::atomic<bool> isFull = false;
  std::atomic<int> failure = 0;
};

/// Documents that wait while nobody gives them, on a clock that the test turns.
class Outages : public testing::Test, protected ContentWorld {
 protected:
  /// In place of a status: no answer at all, or none but the manifests.
  static constexpr int kSilence = 0, kDeadLinks = 1;

  ~Outages() override {
    accounts.deactivate();
    await(jobs.othersEnded());
  }

  static ScriptedTransport::Answer given(ScriptedTransport::Answer answer) {
    if (answer.status == kSilence) throw HttpFailure(HttpFailure::Kind::connection);
    return answer;
  }
  static std::string documentOf(const HttpRequest& request) {
    if (request.method == "GET") return request.url.substr(request.url.rfind('/') + 1);
    return parseJson(textOf(request.body)).at("resource").at("id").get<std::string>();
  }
  /// What a service says that works.
  static ScriptedTransport::Answer served(const HttpRequest& request) {
    if (request.method == "GET") return {"a"};
    auto resource = fromJson<ContentResource>(parseJson(textOf(request.body)).at("resource"));
    auto manifest = manifestOf(std::move(resource), "a");
    manifest.assets[0].url = "https://assets.velmor.test/" + documentOf(request);
    return {encodeJSONObject(manifest).dump()};
  }
  void answerWith(int status) {
    transport.answer = [status](const HttpRequest& request) {
      if (status == 200) return served(request);
      if (status != kDeadLinks) return given({"", status});
      return request.method == "GET" ? given({"", 403}) : served(request);
    };
  }
  /// Every second one is followed.
  void save(int count) {
    std::vector<OfflineVault::DownloadRequest> requests;
    for (int i = 0; i < count; ++i) {
      requests.push_back({{.kind = "caseDocument", .id = std::to_string(i), .caseId = "C"},
                          i % 2 == 0 ? "manual" : "subscription:1"});
    }
    await(jobs.save(std::move(requests), account()));
  }
  void pass(Clock::Duration duration) {
    constexpr auto kStep = 10s;
    for (Clock::Duration passed{}; passed < duration; passed += kStep) {
      clock.turn(kStep);
      settle();
    }
  }
  /// Until nothing more happens by itself at this time.
  void settle() {
    constexpr int kStepsOfADownload = 12;
    auto before = transport.requests.size();
    for (int quiet = 0; quiet < kStepsOfADownload; ++quiet) {
      await(disk.run([](OfflineVault&) {}));
      awaitWorkers();
      runReady();
      if (std::exchange(before, transport.requests.size()) != transport.requests.size()) quiet = 0;
    }
  }
  /// Until they have done all that they were given: a slow disk holds up one while the others go on.
  static void awaitWorkers() {
    const auto threads = std::max(2U, std::thread::hardware_concurrency());
    const auto all = std::make_shared<std::latch>(threads);
    for (auto i = threads; i > 0; --i) WorkerPool::shared().add([all] { all->arrive_and_wait(); });
    all->wait();
  }
  std::ptrdiff_t count(OfflineJob::State state) {
    const auto status = await(disk.run([](OfflineVault& opened) { return opened.status(); }));
    return std::ranges::count(status.jobs, state, &OfflineJob::state);
  }
  std::ptrdiff_t complete() { return count(OfflineJob::State::complete); }

  CountingFiles files;
  Isolated<OfflineVault> disk{
      std::make_unique<OfflineVault>(folder.path() / "counted", accounts, clock, files)};
  NetworkState network;
  DownloadJobs jobs{{.vault = disk, .accounts = accounts, .http = http, .network = network, .clock = clock}};
};

}  // namespace

TEST_F(Outages, CostLittleWhateverWaits) {
  answerWith(kSilence);
  save(1000);
  for (const auto& [status, most] :
       {std::pair(kSilence, 250U), std::pair(503, 25U), std::pair(kDeadLinks, 480U)}) {
    answerWith(status);
    pass(10min);
    const auto requests = transport.requests.size();
    const auto written = files.written.load();
    pass(1h);
    EXPECT_LE(transport.requests.size() - requests, most);
    EXPECT_EQ(files.written, written);
  }
}

TEST_F(Outages, AreNotAskedForAllAgainAtTheNextStart) {
  constexpr int kDocuments = 50;
  answerWith(kDeadLinks);
  save(kDocuments);
  settle();
  EXPECT_EQ(transport.requests.size(), 2U * kDocuments);
  accounts.deactivate();
  await(jobs.othersEnded());

  signIn("ada");
  transport.requests.clear();
  await(jobs.resume(account()));
  settle();
  EXPECT_EQ(transport.requests.size(), 2U);
  answerWith(200);
  pass(1min);
  runUntil([&] { return complete() == kDocuments; });  // The others follow the first.
}

TEST_F(Outages, OfAFewFilesLeaveRoomForOthers) {
  const Completion<> end;
  transport.answer = [&](const HttpRequest& request) {
    auto answer = served(request);
    const bool isSilent = request.method == "GET" && documentOf(request).ends_with('0');
    if (isSilent) answer.after = end;
    return answer;
  };
  save(100);
  runUntil([&] {
    clock.turn(1s);
    return complete() == 90;
  });
  end.resolve();
  runUntil([&] { return complete() == 100; });
}

TEST_F(Outages, OfTheServiceOverSomeDocumentsKeepNoOthersBack) {
  transport.answer = [](const HttpRequest& request) {
    return std::stoi(documentOf(request)) < 70 ? ScriptedTransport::Answer{"", 500} : served(request);
  };
  save(100);
  runUntil([&] { return complete() == 30; });  // Without a later time.
}

TEST_F(Outages, OfRoomEndByThemselves) {
  constexpr int kDocuments = 50;
  answerWith(200);
  files.isFull = true;
  save(kDocuments);
  pass(10min);
  const auto requests = transport.requests.size();
  const auto written = files.written.load();
  pass(1h);
  EXPECT_EQ(transport.requests.size(), requests);
  EXPECT_EQ(files.written, written);
  EXPECT_EQ(count(OfflineJob::State::paused), kDocuments);
  const auto status = await(disk.run([](OfflineVault& opened) { return opened.status(); }));
  EXPECT_EQ(status.jobs.front().error, OfflineError::diskFull().text());

  files.isFull = false;
  pass(1min);
  runUntil([&] { return complete() == kDocuments; });
}

TEST_F(Outages, OfTheDiskEndByThemselves) {
  constexpr int kDocuments = 50;
  answerWith(200);
  save(kDocuments);
  for (const auto& [failure, state] :
       {std::pair(EIO, OfflineJob::State::interrupted), std::pair(EROFS, OfflineJob::State::paused)}) {
    files.failure = failure;
    pass(1min);
    EXPECT_GT(count(state), 0);
  }
  files.failure = 0;
  pass(1min);
  runUntil([&] { return complete() == kDocuments; });
}

TEST_F(Outages, OfTheWholeFolderEndByThemselves) {
  constexpr int kDocuments = 50;
  answerWith(200);
  save(kDocuments);
  const auto place = folder.path() / "counted", elsewhere = folder.path() / "elsewhere";
  std::filesystem::rename(place, elsewhere);
  std::filesystem::create_symlink("nowhere", place);  // Nor can anybody make a new one.
  pass(1min);
  std::filesystem::remove(place);
  pass(1min);  // A new one counts as empty.
  std::filesystem::remove_all(place);
  std::filesystem::rename(elsewhere, place);
  pass(1min);
  runUntil([&] { return complete() == kDocuments; });
}

TEST_F(Outages, OfLinksDontSendALongDocumentBackToItsBeginning) {
  constexpr int kPages = 7, kFilesPerLink = 3;
  int manifests = 0, files = 0;
  transport.answer = [&](const HttpRequest& request) -> ScriptedTransport::Answer {
    if (request.method == "GET") {
      const bool holds = documentOf(request) == std::to_string(manifests) && ++files <= kFilesPerLink;
      return {"a", holds ? 200 : 403};
    }
    files = 0;
    auto manifest = fromJson<ContentManifest>(parseJson(served(request).body));
    manifest.assets[0].url = "https://assets.velmor.test/" + std::to_string(++manifests);
    manifest.assets.resize(kPages, manifest.assets[0]);
    for (int page = 0; page < kPages; ++page) manifest.assets[page].id = std::to_string(page);
    manifest.resource.requiredArtifactCounts = {{"page", kPages}};
    return {encodeJSONObject(manifest).dump()};
  };
  save(1);
  runUntil([&] { return complete() == 1; });
  EXPECT_EQ(manifests, 3);
}

TEST_F(Outages, OfStorageLastWhileOthersNeedNothingOfIt) {
  answerWith(200);
  save(100);
  runUntil([&] { return complete() == 100; });
  std::size_t refused = 0;
  transport.answer = [&](const HttpRequest& request) {
    if (request.method == "GET") {
      ++refused;
      return ScriptedTransport::Answer{"", 503};
    }
    auto answer = served(request);
    if (documentOf(request).back() >= '5') return answer;
    Json changed = parseJson(answer.body);
    changed["resource"]["revision"] = "2";
    answer.body = changed.dump();
    return answer;
  };
  save(100);
  runUntil([&] { return refused >= 10; });
  settle();
  EXPECT_LE(refused, 11U);
}

TEST_F(Outages, AreNoReasonToWriteWhatHasNotChanged) {
  constexpr int kDocuments = 100;
  answerWith(200);
  save(kDocuments);
  runUntil([&] { return complete() == kDocuments; });
  clock.turn(24h);
  const auto written = files.written.load();
  save(kDocuments);
  runUntil([&] { return complete() == 2 * kDocuments; });  // The earlier jobs stay listed.
  settle();
  const auto root = folder.path() / "counted";
  EXPECT_LE(files.written - written, 4 * file_size(root / account().directoryName() / "index.sealed"));

  OfflineVault next(root, accounts, clock);
  for (const auto& job : next.status().jobs) EXPECT_EQ(job.state, OfflineJob::State::complete);
  for (const auto& saved : next.list()) EXPECT_EQ(saved.savedAt, clock.date());
}

TEST_F(Outages, OfAFirewallAreNoRefusalByTheService) {
  transport.answer = [](const auto&) { return ScriptedTransport::Answer{R"({"message":"Forbidden"})", 403}; };
  save(50);
  pass(1h);
  EXPECT_LT(transport.requests.size(), 150U) << "It may be for good.";
  answerWith(200);
  pass(10min);
  runUntil([&] { return complete() == 50; });
}

TEST_F(Outages, OfAFirewallOverSomeDocumentsKeepNoOthersBack) {
  transport.answer = [](const HttpRequest& request) {
    return request.method != "GET" && std::stoi(documentOf(request)) < 30
               ? ScriptedTransport::Answer{R"({"message":"Forbidden"})", 403}
               : served(request);
  };
  save(100);
  pass(5min);
  EXPECT_EQ(complete(), 70);
}

TEST_F(Outages, EndWithinAMinuteOfAWorkingNetwork) {
  answerWith(kSilence);
  save(50);
  pass(20min);
  answerWith(200);
  pass(1min);
  runUntil([&] { return complete() == 50; });  // They need no later time, only a processor.
}

namespace {

/// Half an hour in which all sorts of things go wrong, for some documents and now and then for all.
class Mixes : public Outages, public testing::WithParamInterface<unsigned> {
 protected:
  struct Fault {
    bool isOfStorage = false;
    ScriptedTransport::Answer answer;
    Clock::Duration start{}, end{};

    bool meets(const HttpRequest& request, Clock::Instant now) const {
      const auto passed = now.time_since_epoch();
      return isOfStorage == (request.method == "GET") && start <= passed && passed < end;
    }
  };

  Clock::Duration anyTime() { return std::chrono::seconds(random_() % 1800); }
  Fault anyFault(Clock::Duration start, Clock::Duration end) {
    static const std::string kPage = "text/html";
    static const std::pair<bool, ScriptedTransport::Answer> kinds[] = {
        {false, {"", kSilence}},     {false, {"", 401}},     {false, {"", 500, kPage}}, {false, {"", 504}},
        {false, {"Hi", 200, kPage}}, {true, {"", kSilence}}, {true, {"", 403}},         {true, {"", 500}},
        {true, {"", 503}},           {true, {"", 302}},      {true, {"Hi", 200, kPage}}};
    const auto& [isOfStorage, answer] = kinds[random_() % std::size(kinds)];
    return {isOfStorage, answer, start, end};
  }

  /// Gives the number of documents that never arrive.
  int play(int documents) {
    int lost = 0;
    std::map<std::string, Fault> faults;
    for (int id = 0; id < documents; id += 2) {
      const bool lasts = random_() % 4 == 0;
      faults[std::to_string(id)] = anyFault({}, lasts ? 1000h : anyTime());
      lost += lasts ? 1 : 0;
    }
    std::vector<Fault> ofAll;
    for (const auto start : {anyTime(), anyTime(), anyTime()}) {
      ofAll.push_back(anyFault(start, start + anyTime() / 3));
    }
    transport.answer = [this, faults, ofAll](const HttpRequest& request) {
      const auto meets = [&](const Fault& fault) { return fault.meets(request, clock.now()); };
      const auto common = std::ranges::find_if(ofAll, meets);
      if (common != ofAll.end()) return given(common->answer);
      const auto own = faults.find(documentOf(request));
      return own != faults.end() && meets(own->second) ? given(own->second.answer) : served(request);
    };
    return lost;
  }

 private:
  std::mt19937 random_{GetParam()};
};

}  // namespace

TEST_P(Mixes, KeepBackOnlyWhatCannotArrive) {
  constexpr int kDocuments = 60;
  const int lost = play(kDocuments);
  save(kDocuments);
  pass(90min);
  const auto requests = transport.requests.size();
  pass(1h);
  const auto status = await(disk.run([](OfflineVault& opened) { return opened.status(); }));
  EXPECT_EQ(status.pinnedResources, kDocuments - lost);
  EXPECT_LE(transport.requests.size() - requests, 480U);
}

INSTANTIATE_TEST_SUITE_P(Seeds, Mixes, testing::Range(1U, 4U));
