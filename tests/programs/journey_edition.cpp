// The program as journeys use it, in a process of its own that a test can kill. Takes the data folder, the
// sandbox's, and "offline" for a network that is away.

#include <sys/prctl.h>

#include <csignal>
#include <string_view>

#include "app/desktop_app.h"
#include "journeys/edition.h"

int main(int count, char** arguments) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const bool isOffline = count > 3 && std::string_view(arguments[3]) == "offline";
  auto surroundings = velmor::test::edition(arguments[1], arguments[2]);
  surroundings.networkState = [isOffline] { return std::make_unique<velmor::NetworkState>(!isOffline); };
  velmor::DesktopApp(std::move(surroundings)).runProcess(1, arguments);
}
