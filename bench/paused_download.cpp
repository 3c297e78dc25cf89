/*
 * Measures how much memory a download of 128 MiB takes when its reader rests while the server goes
 * on sending. The main loop runs the reader and a second thread feeds the socket, both in this
 * process. If the client did not hold the sender back, the body would pile up during the pauses
 * and show as growth.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "platform/http.h"
#include "support/hand_fed_server.h"
#include "support/loop.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

constexpr std::size_t kPiece = 1'048'576;
constexpr std::size_t kSize = 128 * kPiece;

double residentMegabytes() {
  std::ifstream statistics("/proc/self/statm");
  std::size_t all = 0, resident = 0;
  statistics >> all >> resident;
  return static_cast<double>(resident) * 4096 / 1e6;
}

/// Sends as fast as it can, and would do so over HTTP/2 if it were asked to.
void sendAll(const HandFedServer& server) {
  (void)server.receive();
  server.send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(kSize) + "\r\n\r\n");
  const std::string piece(kPiece, 'x');
  for (std::size_t sent = 0; sent < kSize; sent += kPiece) server.send(piece);
}

/// Reads all of it with a pause after each quarter, and gives the most memory that was in use.
Task<double> readWithPauses(HttpClient client, std::string url) {
  auto stream = co_await client.open({.url = std::move(url)});
  // Shared with the stream, so the buffer stays alive while a read is suspended.
  const auto piece = std::make_shared<Bytes>(kPiece);
  std::size_t arrived = 0;
  double most = 0;
  while (const auto size = co_await stream.read(piece)) {
    // A quarter is 33,554,432 bytes. If 33,000,000 have arrived and 1,000,000 more come, the
    // quotient goes from 0 to 1 and the reader sleeps for a second.
    const auto quarter = arrived / (kSize / 4);
    arrived += size;
    if (arrived / (kSize / 4) != quarter) co_await Clock::system().sleep(1s);
    most = std::max(most, residentMegabytes());
  }
  if (arrived != kSize) std::abort();
  co_return most;
}

}  // namespace

int main() {
  const Sandbox sandbox;
  HandFedServer server(sandbox);
  const double start = residentMegabytes();
  // Started before accept, which needs a client that is already connecting.
  const auto reading = spawn([&]() -> Task<double> {
    co_return co_await readWithPauses(HttpClient({.authorities = sandbox.authority}), server.url);
  });
  server.accept();
  // Sending blocks while the reader rests, so on the main thread it would stop the very loop that
  // has to read.
  const std::jthread sender([&] { sendAll(server); });
  std::printf("128 MiB whose reader pauses: the memory grew by at most %.0f MB (goal 32)\n",
              await(reading) - start);
}
