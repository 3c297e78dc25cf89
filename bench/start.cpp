/*
 * Measures how long the program takes from its launch to the first script of its page, against a
 * bare web view, before and after an update of the web build, and how long fetching that update
 * takes. `Ear` is a local server that the page's script calls, and that call stops the clock. The
 * sandbox, the copied program and its settings must be ready before the first launch, since the
 * new processes read them. The update is fetched and accepted between the two comparisons.
 */
#include <adwaita.h>
#include <signal.h>

#include "bench/background_program.h"
#include "bench/large_web_build.h"
#include "bench/measure.h"
#include "core/build_settings.h"
#include "support/private_keyring.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using namespace std::chrono_literals;

// With 15 the result still moved by 0.04 either way.
constexpr int kRounds = 60;

/// Hears from the page, whose first script does nothing but ask here. It is all the network that the program
/// has.
class Ear {
 public:
  Ear() {
    const auto loopback = Ref<GInetAddress>::adopt(g_inet_address_new_loopback(G_SOCKET_FAMILY_IPV4));
    // Port 0 lets the system pick a free one, which `address` then reads back.
    const auto any = Ref<GSocketAddress>::adopt(g_inet_socket_address_new(loopback.get(), 0));
    GlibCheck error;
    g_socket_bind(socket_.get(), any.get(), TRUE, error);
    error.raise();
    g_socket_listen(socket_.get(), error);
    error.raise();
    // After 20 seconds without a connection accepting fails and the error is raised, so a program
    // that stays silent does not hold up the measurement for ever.
    g_socket_set_timeout(socket_.get(), 20);
  }

  std::string address() const {
    const auto address = Ref<GSocketAddress>::adopt(g_socket_get_local_address(socket_.get(), nullptr));
    const auto port = g_inet_socket_address_get_port(G_INET_SOCKET_ADDRESS(address.get()));
    return "http://127.0.0.1:" + std::to_string(port);
  }
  // The page comes from another origin than this server. With `no-cors` the request goes out
  // without a preflight.
  std::string script() const { return "fetch('" + address() + std::string(kFirst) + "', {mode: 'no-cors'})"; }
  // Other requests may arrive first, as this is the program's proxy too. They are dropped without
  // an answer.
  void listen() const {
    while (nextRequest().find(kFirst) == std::string::npos) {
    }
  }

 private:
  static constexpr std::string_view kFirst = "/first-script";

  std::string nextRequest() const {
    GlibCheck error;
    const auto heard = Ref<GSocket>::adopt(g_socket_accept(socket_.get(), nullptr, error));
    error.raise();
    // The path stands in the first line of the request, so the first 200 bytes are enough. A
    // failed receive gives -1 and becomes an empty text, which `listen` passes over.
    std::string request(200, '\0');
    const auto size = g_socket_receive(heard.get(), request.data(), request.size(), nullptr, nullptr);
    return request.substr(0, static_cast<std::size_t>(std::max<gssize>(size, 0)));
  }

  Ref<GSocket> socket_ = Ref<GSocket>::adopt(
      g_socket_new(G_SOCKET_FAMILY_IPV4, G_SOCKET_TYPE_STREAM, G_SOCKET_PROTOCOL_TCP, nullptr));
};

void launch(NativeUpdates& updates) { updates.launchURL(resource("Web"), std::string(build::kNumber)); }

/// Fetches the release that is offered.
void fetchUpdate(const Sandbox& sandbox) {
  bench::BackgroundProgram program(sandbox);
  auto& updates = program.services.updates;
  launch(updates);
  // The program is made ready before the clock starts; the network comes up inside the timed part
  // and sets off the fetch.
  program.services.runtime.setReady(true);
  const Stalls stalls;
  const double time = bench::millisecondsOf([&] {
    updates.setNetworkAvailable(true);
    runUntil([&] { return updates.status().at("state") == "staged"; }, 5min);
  });
  std::printf(
      "Fetching and checking a web build of 100 MiB took %.0f ms and stopped the main loop for at most "
      "%.0f ms (goal 50)\n",
      time, std::chrono::duration<double, std::milli>(stalls.longest()).count());
  std::fflush(stdout);
}

/// Opens the page of the release that was fetched, and finds it good.
void acceptUpdate(const Sandbox& sandbox) {
  bench::BackgroundProgram program(sandbox);
  auto& updates = program.services.updates;
  launch(updates);
  // The web build is asked for before the launch is confirmed, and the confirmation carries the
  // nonce of this launch.
  await(updates.webBuild(*program.services.fence.authorization()));
  await(updates.confirmLaunch(updates.status().at("launchNonce")));
}

/// Milliseconds from the start of the program to the first script of its page.
double timeStart(const Ear& page, const std::vector<const char*>& command) {
  const auto start = std::chrono::steady_clock::now();
  GlibCheck error;
  const auto program =
      Ref<GSubprocess>::adopt(g_subprocess_newv(command.data(), G_SUBPROCESS_FLAGS_STDERR_SILENCE, error));
  error.raise();
  // A connection made before this call waits in the socket's queue, so an early script is not
  // missed.
  page.listen();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  g_subprocess_send_signal(program.get(), SIGTERM);
  // Waits for the end, so that the next start does not run beside this one. The time was taken
  // before.
  g_subprocess_wait(program.get(), nullptr, nullptr);
  std::this_thread::sleep_for(300ms);  // Its helper processes end by themselves.
  return time.count();
}

}  // namespace

int main() {
  const PrivateKeyring keyring;
  const Sandbox sandbox;
  const Ear page;
  adw_init();

  // The program finds its web build beside itself.
  const auto program = sandbox.folder() / "velmor-law-sandbox";
  const auto resources = sandbox.folder() / "resources";
  std::filesystem::copy(VELMOR_BUILD "/velmor-law-sandbox", program);
  std::filesystem::copy(VELMOR_BUILD "/resources", resources, std::filesystem::copy_options::recursive);
  const bench::LargeWebBuild web(400,
                                 {{"index.html", "<!doctype html><script src=\"/assets/first.js\"></script>"},
                                  {"assets/first.js", page.script()}});
  web.pack(resources / "Web");
  sandbox.ask("POST", "/releases", {{"web", web.source().string()}});
  {
    const bench::BackgroundProgram leavesItsSession(sandbox);
  }

  auto places = parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20)));
  places["proxy"] = page.address();
  // Only the sandbox's edition reads any.
  places["certificates"] = "";
  std::ofstream(sandbox.folder() / "sandbox.json") << places.dump();
  // Set before the first launch, because child processes inherit it.
  g_setenv("VELMOR_SANDBOX", sandbox.folder().c_str(), TRUE);
  const auto data = sandbox.folder() / "bare";
  const auto ours = [&] { return timeStart(page, {program.c_str(), nullptr}); };
  const auto floor = [&] {
    return timeStart(page, {VELMOR_BUILD "/bench/bare-window", web.source().c_str(), data.c_str(), nullptr});
  };
  bench::compareTimes("Start to the page's first script, against a bare web view", kRounds, ours, floor, 1.2);
  fetchUpdate(sandbox);
  acceptUpdate(sandbox);
  bench::compareTimes("The same with a newer web build", kRounds, ours, floor, 1.2);
}
