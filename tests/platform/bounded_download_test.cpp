/*
 * Drives a transport that downloads a response into a file inside a given folder, and checks its
 * limits on bytes, content type and time. Both fixtures share a temporary folder, and counting its
 * entries at the end of a test shows whether a download left something behind. Some tests go
 * through a sandbox proxy, which is given a rule before the download starts; the others write raw
 * bytes through a hand-fed server, so that a body can be cut or delayed at an exact point.
 * Expected failures are mostly compared by their text.
 */
#include "platform/bounded_download.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "core/offline_error.h"
#include "support/hand_fed_server.h"
#include "support/loop.h"
#include "support/played_clock.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr auto kPage = "https://app.velmor.test/";
constexpr auto kTooLarge = "The content asset is invalid: The downloaded content exceeds its declared size.";
constexpr auto kNotPermitted = "The content asset is invalid: The content type is not permitted.";

class Downloads : public testing::Test {
 protected:
  // Counts entries of any name, so zero means that neither a finished nor a partial file is left.
  std::size_t filesInTransit() const {
    return static_cast<std::size_t>(std::distance(std::filesystem::directory_iterator(folder.path()),
                                                  std::filesystem::directory_iterator()));
  }
  // Awaits the task and turns its outcome into a string, so that success and failure fit the same
  // comparison. An exception that is not a Failure passes through and fails the test.
  template <class Work>
  static std::string failureOf(Work task) {
    try {
      await(std::move(task));
    } catch (const Failure& failure) {
      return failure.text();
    }
    return "success";
  }

  TemporaryFolder folder;
};

class SandboxDownloads : public Downloads {
 protected:
  void answer(Json failure) {
    failure["at"] = "*";
    // Earlier rules are deleted first; otherwise a second call in the same test would add its rule
    // to the previous one.
    sandbox.ask("DELETE", "/failures");
    sandbox.ask("POST", "/failures", failure);
  }

  // The order of these members matters: the client is built from the sandbox's proxy and
  // authority, and the transport from the client.
  Sandbox sandbox;
  HttpClient client{HttpRoute{sandbox.proxy, sandbox.authority}};
  BoundedDownloadTransport transport{client, folder.path()};
};

}  // namespace

TEST_F(SandboxDownloads, GiveAPrivateFileThatGoesWithItsHolder) {
  answer({{"bytes", 3'000'000}});
  std::vector<std::uint64_t> reports;
  {
    // The limit equals the size of the body, which shows that a limit is inclusive.
    const auto download = await(transport.download({.url = kPage}, 3'000'000,
                                                   [&](std::uint64_t bytes) { reports.push_back(bytes); }));
    EXPECT_EQ(download.response.status, 200);
    struct stat status{};
    ASSERT_EQ(::stat(download.file.path().c_str(), &status), 0);
    EXPECT_EQ(status.st_size, 3'000'000);
    // The mask keeps the permission bits alone; 0600 lets the owner read and write and gives
    // nobody else access.
    EXPECT_EQ(status.st_mode & 0777, 0600U);
    EXPECT_TRUE(download.file.path().filename().string().starts_with("velmor-download-"));
    EXPECT_EQ(download.file.path().parent_path(), folder.path());
  }
  EXPECT_FALSE(reports.empty());
  // The download went out of scope with the block above, and its file must have gone with it.
  EXPECT_EQ(filesInTransit(), 0U);
}

TEST_F(SandboxDownloads, HoldTheirLimits) {
  for (const bool announced : {true, false}) {
    answer({{"bytes", 3'000'000}, {"announced", announced}});
    // One byte less than the body. Without an announced size the excess can only be noticed while
    // the bytes arrive, and the failure must read the same.
    EXPECT_EQ(failureOf(transport.download({.url = kPage}, 2'999'999)), kTooLarge);
  }
  const auto withLimit = [&](const std::string& type, std::uint64_t limit, std::uint64_t maximumBytes) {
    BoundedDownloadTransport typed(client, folder.path(),
                                   BoundedDownloadTransport::MimeLimits{{type, limit}});
    return failureOf(typed.download({.url = kPage}, maximumBytes));
  };
  answer({{"bytes", 1000}});
  // With a body of 1000 bytes, 1000 for the type passes, 999 for the type fails although the call
  // allows 2000, and 999 for the call fails although the type allows 2000. The smaller limit
  // decides.
  EXPECT_EQ(withLimit("application/octet-stream", 1000, 2000), "success");
  EXPECT_EQ(withLimit("application/octet-stream", 999, 2000), kTooLarge);
  EXPECT_EQ(withLimit("application/octet-stream", 2000, 999), kTooLarge);
  EXPECT_EQ(withLimit("application/pdf", 2000, 2000), kNotPermitted);
  answer({{"status", 403}});
  // The type limits that refused the successful answer above do not turn a 403 into a failure, so
  // the caller still sees the status.
  EXPECT_EQ(withLimit("application/pdf", 2000, 2000), "success");
  answer({{"status", 302}, {"body", "moved"}, {"headers", {{"Location", "/"}}}});
  // A redirect is handed back as it is and not followed.
  EXPECT_EQ(await(transport.download({.url = kPage}, 100)).response.status, 302);
  EXPECT_EQ(filesInTransit(), 0U);
}

TEST_F(SandboxDownloads, TellWhyTheyAreRefused) {
  answer({{"status", 400}, {"body", "ExpiredToken"}});
  // The sandbox sends the body as JSON, hence the quotes. They make it 14 bytes long, which fits
  // into 100 but not into the 3 used below.
  EXPECT_EQ(textOf(await(transport.download({.url = kPage}, 100)).response.body), "\"ExpiredToken\"");
  try {
    await(transport.download({.url = kPage}, 3));
    FAIL();
  } catch (const TooLongAnswer& refusal) {
    // The exception carries the whole body although it is longer than the limit, so the reason for
    // the refusal is not lost.
    EXPECT_EQ(textOf(refusal.head().body), "\"ExpiredToken\"");
  }
}

TEST_F(SandboxDownloads, AreRefusedAfterInvalidation) {
  answer({{"silence", true}});
  const auto running =
      spawn([&]() -> Task<Download> { co_return co_await transport.download({.url = kPage}, 100); });
  while (sandbox.ask("GET", "/requests").empty()) runReady();
  // The loop above has seen the request arrive at the sandbox, so the invalidation meets a
  // download that is under way.
  transport.invalidate();
  EXPECT_THROW(await(running), Cancelled);
  EXPECT_EQ(failureOf(transport.download({.url = kPage}, 100)),
            "The account changed while this operation was running.");
  // Still one request: the download started after the invalidation was refused before it reached
  // the network.
  EXPECT_EQ(sandbox.ask("GET", "/requests").size(), 1U);
}

TEST_F(Downloads, CountCompressedFilesAsTheyArrive) {
  BoundedDownloadTransport transport(HttpClient(HttpRoute{}), folder.path());
  // The body decodes to the three bytes of "tea". A limit of 3 passes and 2 fails, so the decoded
  // bytes are counted and not the longer compressed ones.
  for (const auto& [maximumBytes, end] : {std::pair(3U, "success"), std::pair(2U, kTooLarge)}) {
    HandFedServer server;
    const auto running = spawn([&]() -> Task<Download> {
      co_return co_await transport.download({.url = server.url}, maximumBytes);
    });
    server.accept();
    server.send("HTTP/1.1 200 OK\r\n" + kCompressedTea);
    EXPECT_EQ(failureOf(running), end);
  }
}

TEST_F(Downloads, NeverTakeACutBodyForAWholeOne) {
  BoundedDownloadTransport transport(HttpClient(HttpRoute{}), folder.path());
  // The first body brings 4 of 10 announced bytes; the second lacks the empty chunk that ends a
  // chunked body.
  for (const std::string cut :
       {"Content-Length: 10\r\n\r\nhalf", "Transfer-Encoding: chunked\r\n\r\n4\r\nhalf\r\n"}) {
    HandFedServer server;
    const auto running =
        spawn([&]() -> Task<Download> { co_return co_await transport.download({.url = server.url}, 100); });
    server.accept();
    server.send("HTTP/1.1 200 OK\r\n" + cut);
    server.hangUp();
    EXPECT_THROW(await(running), HttpFailure);
  }
  EXPECT_EQ(filesInTransit(), 0U);
}

TEST_F(Downloads, EndWhenTheServerFallsSilentAndWhenNoLineIsThatSlow) {
  struct Case {
    Clock::Duration timeLimit, first, second;
    std::uint64_t maximumBytes = 100;
  };
  // The first case ends after 60 silent seconds, counted from the last byte, as 59 seconds before
  // it did no harm. The others stay below their limit on silence and end by total time: 9 + 6 = 15
  // minutes for 100 bytes, and 10 hours 15 minutes for 72,000,000. The additional 10 hours are
  // 36,000 seconds, or 2,000 bytes a second.
  for (const auto& [timeLimit, first, second, maximumBytes] :
       {Case{60s, 59s, 60s}, Case{10min, 9min, 6min}, Case{10h, 9h, 75min, 72'000'000}}) {
    PlayedClock clock;
    // Client and transport get the same clock, so turning it moves the time of both.
    BoundedDownloadTransport transport(HttpClient({}, HttpClient::Cookies::refused, clock), folder.path(), {},
                                       clock);
    HandFedServer server;
    std::uint64_t arrived = 0;
    const auto running = spawn([&]() -> Task<Download> {
      co_return co_await transport.download({.url = server.url, .timeLimit = timeLimit}, maximumBytes,
                                            [&](std::uint64_t bytes) { arrived = bytes; });
    });
    server.accept();
    server.send("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n");
    server.drip([&] { return arrived > 0; });
    clock.turn(first);
    // The count is copied when the lambda is made, so this waits for a byte that arrives after the
    // first turn of the clock and starts the silence anew.
    server.drip([&, before = arrived] { return arrived > before; });
    // Stopping one second short pins the limit from both sides: the download still runs here and
    // has ended after the next second.
    clock.turn(second - 1s);
    runReady();
    EXPECT_FALSE(running.ended());
    clock.turn(1s);
    runReady();
    EXPECT_TRUE(running.ended());
    EXPECT_THROW(await(running), HttpFailure);
  }
  EXPECT_EQ(filesInTransit(), 0U);
}
