#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>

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
