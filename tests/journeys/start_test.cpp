/*
 * Puts one obstacle after another between the program and the folders it needs, and checks after
 * each press of Retry that the message names what stands in the way now. The test clears an
 * obstacle before it sets up another kind, because the program would otherwise stop at the old
 * one. The last retry reaches the sign-in, so the program has to recover within one run.
 */
#include "app/instance_lock.h"
#include "journeys/journey.h"

using namespace velmor;
using namespace velmor::test;

namespace {

class Start : public Journey {
 protected:
  const std::filesystem::path folder = data.path() / "program";
};

}  // namespace

TEST_F(Start, TellsWhatIsInItsWay) {
  std::ofstream(folder).put('x');
  start();
  sees("Velmor.Law cannot use its folder " + folder.string() + ": File exists.");

  std::filesystem::remove(folder);
  std::filesystem::create_directory(folder);
  const auto runsOn = [this](const char* computer) {
    std::ofstream(folder / "instance.computer") << computer;
  };
  // The lock taken next has to replace this name, or the message would speak of desk-7.
  runsOn("desk-7");
  auto other = std::make_unique<InstanceLock>(folder);
  press("Retry");
  sees("Velmor.Law is already running.");

  runsOn("desk-7");
  press("Retry");
  sees("Velmor.Law is already running on the computer desk-7. Quit it there, then try again.");

  // Lets go of the lock, which would otherwise still be what the retry meets.
  other.reset();
  std::filesystem::remove_all(folder / "transit");
  std::ofstream(folder / "transit").put('x');
  press("Retry");
  sees("Velmor.Law cannot use its folder " + folder.string() + ": File exists.");

  std::filesystem::remove(folder / "transit");
  // The web library keeps something there, and would end the program without it.
  const auto runtime = std::filesystem::path(g_get_user_runtime_dir()) / "webkitgtk";
  std::filesystem::remove_all(runtime);
  std::ofstream(runtime).put('x');
  press("Retry");
  sees("Velmor.Law cannot use the folder " + runtime.string() + ": Not a directory.");

  std::filesystem::remove(runtime);
  // Which pages belong to whom stands there. Whoever took it for empty would remove them all.
  std::filesystem::create_directory(folder / "preferences.json");
  press("Retry");
  sees("Velmor.Law cannot use its folder " + folder.string() + ": Is a directory.");

  std::filesystem::remove(folder / "preferences.json");
  press("Retry");
  sees("Sign in to your Velmor.Law account.");
}
