#include <adwaita.h>
#include <signal.h>

#include "app/services.h"
#include "bench/large_web_build.h"
#include "bench/measure.h"
#include "places.h"
#include "platform/files.h"
#include "support/loop.h"
#include "support/private_keyring.h"
#include "support/sandbox.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using namespace std::chrono_literals;

/// Hears from the page, whose first script does nothing but ask here. It is all the network that the program
/// has.
class Ear {
 public:
  Ear() {
    const auto loopback = Ref<GInetAddress>::adopt(g_inet_address_new_loopback(G_SOCKET_FAMILY_IPV4));
    const auto any = Ref<GSocketAddress>::adopt(g_inet_socket_address_new(loopback.get(), 0));
    GlibCheck error;
    g_socket_bind(socket_.get(), any.get(), TRUE, error);
    error.raise();
    g_socket_listen(socket_.get(), error);
    error.raise();
    g_socket_set_timeout(socket_.get(), 20);
  }

  std::string address() const {
    const auto address = Ref<GSocketAddress>::adopt(g_socket_get_local_address(socket_.get(), nullptr));
    const auto port = g_inet_socket_address_get_port(G_INET_SOCKET_ADDRESS(address.get()));
    return "http://127.0.0.1:" + std::to_string(port);
  }
  std::string script() const { return "fetch('" + address() + std::string(kFirst) + "', {mode: 'no-cors'})"; }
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
    std::string request(200, '\0');
    const auto size = g_socket_receive(heard.get(), request.data(), request.size(), nullptr, nullptr);
    return request.substr(0, static_cast<std::size_t>(std::max<gssize>(size, 0)));
  }

  Ref<GSocket> socket_ = Ref<GSocket>::adopt(
      g_socket_new(G_SOCKET_FAMILY_IPV4, G_SOCKET_TYPE_STREAM, G_SOCKET_PROTOCOL_TCP, nullptr));
};

/// A program that shows no page.
class NoPage : public PageHost {
 public:
  bool isActive() const override { return false; }
  Ref<GtkWindow> window() const override { return {}; }
  void followSession() override {}
  bool openAccount(const std::optional<std::string>&, const NativeAuthSessionFence::Authorization&) override {
    return false;
  }
  bool openOutside(const std::string&) override { return false; }
};

/// Leaves a session behind as the sandbox edition of the program would, which then finds it.
void signIn(const Sandbox& sandbox) {
  NoPage host;
  Services services({.dataFolder = sandbox.folder() / "program",
                     .keyringLabel = "Velmor.Law sandbox",
                     .http = {.proxy = sandbox.proxy, .authorities = sandbox.authority},
                     .networkState = [] { return std::make_unique<NetworkState>(); }},
                    host);
  await(services.auth.signIn("ada@example.test", "Sandbox-Pass-1", "bench"));
}

/// Milliseconds from the start of the program to the first script of its page.
double timeStart(const Ear& page, const std::vector<const char*>& command) {
  const auto start = std::chrono::steady_clock::now();
  GlibCheck error;
  const auto program =
      Ref<GSubprocess>::adopt(g_subprocess_newv(command.data(), G_SUBPROCESS_FLAGS_STDERR_SILENCE, error));
  error.raise();
  page.listen();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  g_subprocess_send_signal(program.get(), SIGTERM);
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
  signIn(sandbox);

  // The program finds its web build beside itself.
  const auto program = sandbox.folder() / "velmor-law-sandbox";
  const auto resources = sandbox.folder() / "resources";
  std::filesystem::copy(VELMOR_BUILD "/velmor-law-sandbox", program);
  std::filesystem::copy(VELMOR_BUILD "/resources", resources, std::filesystem::copy_options::recursive);
  const auto web = resources / "Web";
  bench::packLargeWebBuild(web, 400,
                           {{"index.html", "<!doctype html><script src=\"/assets/first.js\"></script>"},
                            {"assets/first.js", page.script()}});

  auto places = parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20)));
  places["proxy"] = page.address();
  std::ofstream(sandbox.folder() / "sandbox.json") << places.dump();
  g_setenv("VELMOR_SANDBOX", sandbox.folder().c_str(), TRUE);
  const auto data = sandbox.folder() / "bare";
  const auto ours = [&] { return timeStart(page, {program.c_str(), nullptr}); };
  const auto floor = [&] {
    return timeStart(page, {VELMOR_BUILD "/bench/bare-window", web.c_str(), data.c_str(), nullptr});
  };
  bench::compareTimes("Start to the page's first script, against a bare web view", 15, ours, floor, 1.2);
}
