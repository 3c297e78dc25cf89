/*
 * Collects what this process shows to others and tells later where a given text turned up. Prints
 * go to a log file instead of the terminal, dbus-monitor writes the session bus to a second file,
 * and a thread gathers the arguments of this process and its descendants. That thread and placesOf
 * share the set of arguments under the mutex. The destructor puts the old outputs back and then
 * prints the log.
 */
#include "journeys/witness.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <map>

#include "platform/gio.h"
#include "support/files_with.h"
#include "support/loop.h"

namespace velmor::test {
namespace {

/// The parent of every process that runs now.
std::map<pid_t, pid_t> processes() {
  std::map<pid_t, pid_t> parents;
  for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
    const pid_t process = std::atoi(entry.path().filename().c_str());
    const std::string status = process ? contents(entry.path() / "stat") : "";
    // The name of the program stands before, in brackets, and may hold anything.
    const auto state = status.rfind(") ");
    // Skips the bracket, a space, the letter of the state and another space: in "42 (a) b) S 7 1"
    // the last bracket is found and 7 is read as the parent. An empty text has no bracket and adds
    // nothing.
    if (state != std::string::npos) parents[process] = std::atoi(status.c_str() + state + 4);
  }
  return parents;
}

Ref<GSubprocess> monitorBus(const std::filesystem::path& file) {
  const auto launcher = Ref<GSubprocessLauncher>::adopt(g_subprocess_launcher_new(G_SUBPROCESS_FLAGS_NONE));
  g_subprocess_launcher_set_stdout_file_path(launcher.get(), file.c_str());
  GlibCheck error;
  auto monitor = Ref<GSubprocess>::adopt(
      g_subprocess_launcher_spawn(launcher.get(), error, "dbus-monitor", "--session", "--binary", nullptr));
  error.raise();
  // The first bytes show that the monitor is at work; what went over the bus before would be
  // missing.
  runUntil([&] { return !contents(file).empty(); });
  return monitor;
}

}  // namespace

Witness::Witness()
    : output_(dup(STDOUT_FILENO)), errors_(dup(STDERR_FILENO)), monitor_(monitorBus(folder_.path() / "bus")) {
  // Text still buffered belongs to the old output and would otherwise end up in the log.
  fflush(nullptr);
  const int log = open((folder_.path() / "log").c_str(), O_CREAT | O_WRONLY | O_APPEND, 0600);
  if (log < 0) throw std::runtime_error("no log");
  dup2(log, STDOUT_FILENO);
  dup2(log, STDERR_FILENO);
  close(log);
  looking_ = std::jthread([this](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      lookAtProcesses();
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  });
}

Witness::~Witness() {
  g_subprocess_force_exit(monitor_.get());
  fflush(nullptr);
  dup2(output_, STDOUT_FILENO);
  dup2(errors_, STDERR_FILENO);
  for (const int saved : {output_, errors_}) close(saved);
  fputs(contents(folder_.path() / "log").c_str(), stderr);
}

void Witness::lookAtProcesses() {
  const auto parents = processes();
  for (const auto& [process, _] : parents) {
    // Climbs from parent to parent until it meets this process or one without an entry, so
    // grandchildren count too.
    pid_t elder = process;
    while (elder != getpid() && parents.contains(elder)) elder = parents.at(elder);
    if (elder != getpid()) continue;
    const auto arguments = contents("/proc/" + std::to_string(process) + "/cmdline");
    const std::lock_guard lock(mutex_);
    arguments_.insert(arguments);
  }
}

std::vector<std::string> Witness::placesOf(const std::string& text) {
  const auto holds = [&](const std::string& place) { return place.find(text) != std::string::npos; };
  std::vector<std::string> places;
  {
    const std::lock_guard lock(mutex_);
    if (std::ranges::any_of(arguments_, holds)) places.emplace_back("arguments");
  }
  fflush(nullptr);
  for (const auto* place : {"bus", "log"}) {
    if (holds(contents(folder_.path() / place))) places.emplace_back(place);
  }
  return places;
}

}  // namespace velmor::test
