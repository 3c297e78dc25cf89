// The program with somebody signed in whose account the service has erased: it asks the account API, begins
// to remove what it keeps of them, and is killed on the way. Takes the number of the moment, the data folder
// and the sandbox's. The moments: 0, the folder is gone; 1, the session has ended; 2 to 5, an item of the
// keyring is gone.

#include <sys/prctl.h>

#include <csignal>
#include <thread>

#include "app/desktop_app.h"
#include "journeys/edition.h"
#include "platform/crypto.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// The moments left before the last.
int left = 0;

void passMoment() {
  if (--left == 0) raise(SIGKILL);
}

void dieWithout(const std::filesystem::path& folder) {
  std::thread([folder] {
    while (std::filesystem::exists(folder)) {
    }
    raise(SIGKILL);
  }).detach();
}

Task<> askForProfile(DesktopApp& program, std::filesystem::path data) {
  const auto session = co_await program.services().auth.getSession();
  const auto& owner = session.principal->userId;
  const auto ended = observe<SessionLocked>([](const auto&) { passMoment(); });
  g_dbus_connection_signal_subscribe(
      g_application_get_dbus_connection(g_application_get_default()), nullptr,
      "org.freedesktop.Secret.Collection", "ItemDeleted", nullptr, nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
      [](auto*, auto*, auto*, auto*, auto*, auto*, gpointer) { passMoment(); }, nullptr, nullptr);
  dieWithout(data / "VelmorDesktopOffline.v1" / sha256Hex(owner));
  co_await program.services().accountApi.get("/profile", {owner, session.generation});
}

}  // namespace

int main(int, char** arguments) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  left = std::atoi(arguments[1]);
  const std::filesystem::path data = arguments[2];
  DesktopApp program(edition(data, arguments[3]));
  spawn([&program, data]() -> Task<> { co_await askForProfile(program, data); });
  program.run(1, arguments);
}
