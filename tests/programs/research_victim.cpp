// Saves findings and judgements until it is killed. Tells on its standard output what it does: "begin", the
// kind of work and its number, and the same with "end" once success was reported.

#include <sys/prctl.h>

#include <csignal>

#include "research/capture_world.h"
#include "support/played_key_store.h"

using namespace velmor;
using namespace velmor::test;

namespace {

void tell(const std::string& line) {
  if (::write(STDOUT_FILENO, line.data(), line.size()) < 0) std::abort();
}

void announce(const std::string& work, int number, Task<> task) {
  const std::string line = " " + work + " " + std::to_string(number) + "\n";
  tell("begin" + line);
  await(std::move(task));
  tell("end" + line);
}

}  // namespace

/// Takes the folder and the number to begin with.
int main(int, char** arguments) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  PlayedKeyStore keys;
  keys.items["key." + sha256Hex("ada")] = Bytes(32, 7);
  MobileAccountCoordinator accounts(keys);
  await(accounts.activateAccount("ada"));
  CaptureWorld world(arguments[1], accounts);
  for (int number = std::atoi(arguments[2]);; ++number) {
    announce("publish", number, world.publish(findings({"A"}, std::to_string(number))));
    // Long enough to be hit in its middle.
    const std::string filling(2'000'000, '%');
    announce("attach", number,
             world.attach(judgment("A", pdfSaying(std::to_string(number)) + "\n" + filling)));
  }
}
