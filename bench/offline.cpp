/*
 * Times saving a case of 1,000 documents against the least that such a save needs: its requests
 * through bare libsoup and its changes to the index. In each round the program saves first and
 * waits until all jobs are complete. The floor then reads the list of resources from what that
 * save left and repeats the work in two parts, whose times are added. The two cannot change
 * places, because without a saved group there is nothing to repeat.
 */
#include <fcntl.h>

#include <array>
#include <thread>

#include "bench/measure.h"
#include "core/record_json.h"
#include "offline/offline_journey.h"
#include "platform/open_file.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kCase = "C-2026-1000";
// saveCase waits for exactly this many complete jobs, so it has to match what the sandbox gives
// for kCase. With another number the wait would run to its limit.
constexpr std::size_t kDocuments = 1000;
constexpr int kRounds = 3;

/// The library alone: asks for a manifest, fetches what it names and flushes the file.
class PlainClient {
 public:
  PlainClient(const Sandbox& sandbox, std::string token, std::filesystem::path folder)
      : session_(Ref<SoupSession>::adopt(soup_session_new_with_options("user-agent", "bench", nullptr))),
        token_("Bearer " + std::move(token)),
        folder_(std::move(folder)) {
    const auto proxy =
        Ref<GProxyResolver>::adopt(g_simple_proxy_resolver_new(sandbox.proxy.c_str(), nullptr));
    soup_session_set_proxy_resolver(session_.get(), proxy.get());
    const auto authority =
        Ref<GTlsDatabase>::adopt(g_tls_file_database_new(sandbox.authority.c_str(), nullptr));
    soup_session_set_tls_database(session_.get(), authority.get());
  }

  // A document costs one POST for its manifest and one GET for each asset in it. The requests are
  // synchronous, so a client has one under way at a time.
  void download(const ContentResource& resource) const {
    const auto message = Ref<SoupMessage>::adopt(
        soup_message_new("POST", "https://api.velmor.test/mobile/v1/content-manifests"));
    soup_message_headers_append(soup_message_get_request_headers(message.get()), "Authorization",
                                token_.c_str());
    const auto body = Json{{"version", 1}, {"resource", encodeJSONObject(resource)}}.dump();
    const Owned<GBytes, g_bytes_unref> bytes(g_bytes_new(body.data(), body.size()));
    soup_message_set_request_body_from_bytes(message.get(), "application/json", bytes.get());
    const auto manifest = parseJson(answerTo(message.get()));
    for (const Json& asset : manifest.at("assets")) {
      const auto url = asset.at("url").get<std::string>();
      // The address from the manifest is asked without the token, which goes only to the service
      // that gives manifests.
      const auto request = Ref<SoupMessage>::adopt(soup_message_new("GET", url.c_str()));
      const auto content = answerTo(request.get());
      const OpenFile file(folder_ / resource.id, O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
      file.write(bytesOf(content));
      // Without the flush the floor would count little more than a copy into the system's cache.
      file.sync();
    }
  }

 private:
  std::string answerTo(SoupMessage* message) const {
    const Owned<GBytes, g_bytes_unref> reply(
        soup_session_send_and_read(session_.get(), message, nullptr, nullptr));
    // A null reply means that the connection failed, another status that the server declined. Both
    // throw, so a floor with gaps is never printed.
    if (!reply || soup_message_get_status(message) != 200) throw std::runtime_error("refused");
    gsize size = 0;
    const auto* data = static_cast<const char*>(g_bytes_get_data(reply.get(), &size));
    return {data, size};
  }

  Ref<SoupSession> session_;
  std::string token_;
  std::filesystem::path folder_;
};

class Bench : public OfflineJourney {
 public:
  void run() {
    std::chrono::duration<double, std::milli> longest{};
    const auto ours = [&] {
      const Stalls stalls;
      const double time = bench::millisecondsOf([&] { saveCase(); });
      // The meter's duration may have another type, so max is told to compare both as milliseconds
      // in double. The longest stall of all rounds is kept.
      longest = std::max<decltype(longest)>(longest, stalls.longest());
      return time;
    };
    bench::compareTimes("Saving a case of 1,000 documents", kRounds, ours, [&] { return floor(); }, 2);
    std::printf("it stopped drawing for at most %.0f ms (goal 50)\n", longest.count());
  }

 private:
  // The journey is a test fixture, and this empty body lets it be created outside a test runner.
  void TestBody() override {}

  void saveCase() {
    // From the second round on, the group of the round before is removed first, so that the
    // documents are fetched again. The removal lies within the measured time.
    if (group_) await(offline.removeGroup(group_->id, account()), std::chrono::minutes(1));
    group_ = await(offline.saveGroup({.kind = "caseIndex", .id = kCase}, account()));
    std::size_t complete = 0;
    // A job reports several states on its way, and the others add nothing.
    const auto count = observe<OfflineJobChanged>(
        [&](const auto& event) { complete += event.job.at("state") == "complete" ? 1 : 0; });
    runUntil([&] { return complete == kDocuments; }, std::chrono::minutes(10));
  }

  /// What the requests take two at a time, and then as many saves of the full index.
  double floor() {
    const auto resources = status().groups.at(0).resources;
    const auto token = await(service->idToken());
    // Takes every second resource. Of 1,000, one thread has 0, 2 up to 998 and the other 1, 3 up
    // to 999, each with a client and session of its own, so they share no connection.
    const auto fetch = [&](std::size_t first) {
      const PlainClient client(sandbox, token, transit);
      for (std::size_t i = first; i < resources.size(); i += 2) client.download(resources[i]);
    };
    const double requests = bench::millisecondsOf([&] {
      // The thread is joined at the end of this block, so the time runs until the slower half is
      // done.
      std::jthread other([&] { fetch(1); });
      fetch(0);
    });
    const double saves = bench::millisecondsOf([&] {
      // The account is fetched here, before the work is handed to the vault, and travels along as
      // a copy.
      await(vault.run([&, account = account()](OfflineVault& opened) {
        for (const auto& resource : resources) opened.setAutomatic(true, resource, account);
      }),
            std::chrono::minutes(5));
    });
    std::printf("floor: %.0f ms for the requests, %.0f ms for the index\n", requests, saves);
    return requests + saves;
  }

  std::optional<OfflineDownloadGroup> group_;
};

}  // namespace

int main() { Bench().run(); }
