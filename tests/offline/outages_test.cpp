#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <random>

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
  void write(const OpenFile& file, ByteView bytes) override {
    written += bytes.size();
    Files::write(file, bytes);
  }
  std::atomic<std::size_t> written = 0;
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

  void answerWith(int status) {
    transport.answer = [status](const HttpRequest& request) {
      if (status == kSilence) throw HttpFailure(HttpFailure::Kind::connection);
      if (status == kDeadLinks && request.method == "GET") return ScriptedTransport::Answer{"", 403};
      if (status > kDeadLinks && status != 200) return ScriptedTransport::Answer{"", status};
      if (request.method == "GET") return ScriptedTransport::Answer{"a"};
      auto resource = fromJson<ContentResource>(parseJson(textOf(request.body)).at("resource"));
      auto manifest = manifestOf(std::move(resource), "a");
      manifest.assets[0].url = "https://assets.velmor.test/1";
      return ScriptedTransport::Answer{encodeJSONObject(manifest).dump()};
    };
  }
  void save(int count) {
    std::vector<OfflineVault::DownloadRequest> requests;
    for (int i = 0; i < count; ++i) {
      requests.push_back({{.kind = "caseDocument", .id = std::to_string(i), .caseId = "C"}, "manual"});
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
      await(onWorker([] {}));
      runReady();
      if (std::exchange(before, transport.requests.size()) != transport.requests.size()) quiet = 0;
    }
  }
  std::int64_t saved() {
    return await(disk.run([](OfflineVault& opened) { return opened.status(); })).pinnedResources;
  }
  std::ptrdiff_t complete() {
    const auto status = await(disk.run([](OfflineVault& opened) { return opened.status(); }));
    return std::ranges::count(status.jobs, OfflineJob::State::complete, &OfflineJob::state);
  }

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
       {std::pair(kSilence, 250U), std::pair(503, 25U), std::pair(kDeadLinks, 50U)}) {
    answerWith(status);
    pass(10min);
    const auto requests = transport.requests.size();
    const auto written = files.written.load();
    pass(1h);
    EXPECT_LE(transport.requests.size() - requests, most);
    EXPECT_EQ(files.written, written);
  }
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

/// Documents of which each has a fault of its own, for a while or for ever, while now and then nobody gets
/// anything.
class Mixes : public Outages, public testing::WithParamInterface<unsigned> {
 protected:
  static constexpr auto kFaultsEnd = 1h, kForever = 1'000h;

  struct Fault {
    bool ofStorage;
    int status;  // `kSilence` for none
    std::string type = "application/json";
  };
  struct Spell {
    Fault fault;
    Clock::Instant from, until;
    bool covers(Clock::Instant now) const { return from <= now && now < until; }
  };

  std::size_t any(std::size_t count) { return random_() % count; }
  Clock::Instant soon() { return clock.now() + std::chrono::seconds(any(std::chrono::seconds(kFaultsEnd).count())); }

  void play(std::size_t documents) {
    const std::vector<Fault> own = {{true, kSilence}, {true, 403},  {true, 401},
                                    {true, 429},      {true, 500},  {true, 503},
                                    {true, 200, "text/html"},       {true, 302, "text/html"},
                                    {false, 500},     {false, 500, "text/html"}, {false, 504}};
    const std::vector<Fault> common = {{false, kSilence}, {false, 401}, {false, 429}, {false, 503},
                                       {false, 200, "text/html"}, {true, kSilence}, {true, 503}, {true, 403},
                                       {true, 200, "text/html"}};
    for (std::size_t i = 0; i < documents; ++i) {
      const auto luck = any(10);
      if (luck < 5) continue;
      const bool lasts = luck == 9;
      of_[std::to_string(i)] = {own[any(own.size())], {}, lasts ? clock.now() + kForever : soon()};
      lost_ += lasts ? 1 : 0;
    }
    for (int i = 0; i < 3; ++i) {
      const auto start = soon();
      ofAll_.push_back({common[any(common.size())], start, start + std::chrono::seconds(any(1200))});
    }
    const auto answer = [this](const Fault& fault) {
      if (fault.status == kSilence) throw HttpFailure(HttpFailure::Kind::connection);
      return ScriptedTransport::Answer{"<p>Please sign in.</p>", fault.status, fault.type};
    };
    transport.answer = [this, answer](const HttpRequest& request) {
      const bool asksStorage = request.method == "GET";
      const auto id = asksStorage ? request.url.substr(request.url.rfind('/') + 1)
                                  : parseJson(textOf(request.body)).at("resource").at("id").get<std::string>();
      for (const Spell& spell : ofAll_) {
        if (spell.fault.ofStorage == asksStorage && spell.covers(clock.now())) return answer(spell.fault);
      }
      const auto spell = of_.find(id);
      if (spell != of_.end() && spell->second.fault.ofStorage == asksStorage &&
          spell->second.covers(clock.now())) {
        return answer(spell->second.fault);
      }
      if (asksStorage) return ScriptedTransport::Answer{"a"};
      auto resource = fromJson<ContentResource>(parseJson(textOf(request.body)).at("resource"));
      auto manifest = manifestOf(std::move(resource), "a");
      manifest.assets[0].url = "https://assets.velmor.test/" + id;
      return ScriptedTransport::Answer{encodeJSONObject(manifest).dump()};
    };
  }

  std::mt19937 random_{GetParam()};
  std::map<std::string, Spell> of_;
  std::vector<Spell> ofAll_;
  std::ptrdiff_t lost_ = 0;
};

}  // namespace

TEST_P(Mixes, KeepBackOnlyWhatCannotArrive) {
  constexpr int kDocuments = 200;
  play(kDocuments);
  save(kDocuments);
  pass(2h);
  const auto requests = transport.requests.size();
  pass(1h);
  EXPECT_EQ(saved(), kDocuments - lost_);
  EXPECT_LE(transport.requests.size() - requests, 480U);
}

INSTANTIATE_TEST_SUITE_P(Seeds, Mixes, testing::Range(1U, 19U));
