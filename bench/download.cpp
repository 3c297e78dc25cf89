/*
 * Times the program's download of 128 MiB over TLS against libsoup alone. Both use the sandbox's
 * proxy and authority and write into the same temporary folder, so network and disk are alike. The
 * program's side runs on the main loop, whose longest standstill is printed too, while the plain
 * side blocks the thread that calls it.
 */
#include <fcntl.h>

#include <array>

#include "bench/measure.h"
#include "platform/bounded_download.h"
#include "platform/open_file.h"
#include "support/loop.h"
#include "support/sandbox.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kUrl = "https://app.velmor.test/";
constexpr std::uint64_t kSize = 134'217'728;

/// The library alone: one thread that reads and writes.
class PlainDownload {
 public:
  explicit PlainDownload(const Sandbox& sandbox)
      : session_(Ref<SoupSession>::adopt(soup_session_new_with_options("user-agent", "bench", nullptr))) {
    const auto proxy =
        Ref<GProxyResolver>::adopt(g_simple_proxy_resolver_new(sandbox.proxy.c_str(), nullptr));
    soup_session_set_proxy_resolver(session_.get(), proxy.get());
    const auto authority =
        Ref<GTlsDatabase>::adopt(g_tls_file_database_new(sandbox.authority.c_str(), nullptr));
    soup_session_set_tls_database(session_.get(), authority.get());
  }

  void run(const std::filesystem::path& path) const {
    const auto message = Ref<SoupMessage>::adopt(soup_message_new("GET", kUrl));
    const auto body =
        Ref<GInputStream>::adopt(soup_session_send(session_.get(), message.get(), nullptr, nullptr));
    const OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
    // Static, so that 64 KiB stay off the stack and later rounds reuse them.
    static std::array<std::uint8_t, 65'536> piece;
    gssize size = 0;
    // A read gives 0 at the end and -1 on failure. Both leave the loop, and the size check below
    // tells a broken download from a whole one.
    while ((size = g_input_stream_read(body.get(), piece.data(), piece.size(), nullptr, nullptr)) > 0) {
      file.write(ByteView(piece).first(static_cast<std::size_t>(size)));
    }
    if (file.size() != kSize) throw std::runtime_error("the plain download is incomplete");
  }

 private:
  Ref<SoupSession> session_;
};

}  // namespace

int main() {
  const Sandbox sandbox;
  const TemporaryFolder folder;
  // Has to come before the first download, since both sides insist on a body of exactly kSize
  // bytes.
  sandbox.ask("POST", "/failures", {{"at", "*"}, {"bytes", kSize}});
  const PlainDownload plain(sandbox);
  BoundedDownloadTransport transport(HttpClient({sandbox.proxy, sandbox.authority}), folder.path());

  Stalls stalls;
  const auto ours = [&] {
    // Called in each round because the floor has blocked this same thread in between.
    stalls.start();
    // The limit equals the size of the body, so the download runs right up to its bound.
    const auto download = await(transport.download({.url = kUrl}, kSize));
    if (std::filesystem::file_size(download.file.path()) != kSize) std::abort();
  };
  const auto floor = [&] { plain.run(folder.path() / "plain"); };
  bench::compare("128 MiB over TLS into a file", 15, ours, floor, 1.2);
  std::printf("the main loop stood still for at most %.0f ms (goal 50)\n",
              std::chrono::duration<double, std::milli>(stalls.longest()).count());
}
