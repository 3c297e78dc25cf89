// Works on one question until it is killed, and goes on with it when started again. Tells on its standard
// output "ready", then "search" and the number of each search that begins, "saved" and how many searches the
// page has heard to be saved, and "completed".

#include <sys/prctl.h>

#include <csignal>
#include <iostream>

#include "runs/run_world.h"

using namespace velmor;
using namespace velmor::test;

/// Takes the folder.
int main(int, char** arguments) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  RunWorld world(arguments[1]);
  const auto saves = observe<SCCRunChanged>([](const auto& change) {
    std::cout << "saved " << change.summary.at("progress").at("completedQueries") << std::endl;
  });
  world.browser.beforeStep = [&](std::string step) -> Task<> {
    if (step == "search") std::cout << "search " << world.browser.searched.back().substr(1) << std::endl;
    co_return;
  };
  std::cout << "ready 0" << std::endl;
  const auto id = world.store.ids().empty() ? world.ask() : world.store.ids().front();
  await(world.suspension.resumeSuspendedRuns(world.account()));
  world.awaitStatus(id, "completed");
  std::cout << "completed " << world.store.require(id).results().size() << std::endl;
  pause();
}
