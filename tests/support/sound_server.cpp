/*
 * Runs a private sound server and takes both ends of it: speech is played into one null sink whose
 * monitor serves as the microphone, while a thread records the monitor of another, the
 * loudspeaker. The constructor puts the server's address into the environment before it starts the
 * server, the devices and the recorder, as their commands find the server by it. The recorder
 * shares its samples and their arrival times with the reading methods under one mutex.
 */
#include "support/sound_server.h"

#include <algorithm>
#include <array>
#include <stdexcept>
#include <string>
#include <string_view>

#include "places.h"
#include "platform/gio.h"

using namespace std::chrono_literals;

namespace velmor::test {
namespace {

// Speech and recording share it: one channel of 16 bits makes two bytes a sample, hence the `* 2`
// and `/ 2` below.
constexpr std::array kFormat = {"--raw", "--format=s16le", "--rate=16000", "--channels=1"};

Ref<GSubprocess> launch(std::vector<const char*> command, int flags = 0) {
  command.push_back(nullptr);
  GlibCheck error;
  auto process = Ref<GSubprocess>::adopt(
      g_subprocess_newv(command.data(), GSubprocessFlags(flags | G_SUBPROCESS_FLAGS_STDERR_SILENCE), error));
  error.raise();
  return process;
}

/// What a shell prints; nothing if a command fails.
std::string shell(const std::string& commands) {
  const auto process = launch({"sh", "-ec", commands.c_str()}, G_SUBPROCESS_FLAGS_STDOUT_PIPE);
  char* output = nullptr;
  g_subprocess_communicate_utf8(process.get(), nullptr, nullptr, &output, nullptr, nullptr);
  const GText text(output);
  return text && g_subprocess_get_successful(process.get()) ? text.get() : "";
}

}  // namespace

SoundServer::SoundServer() {
  g_setenv("PULSE_SERVER", ("unix:" + (folder_.path() / "socket").string()).c_str(), TRUE);
  start();
  plugIn();
}

void SoundServer::start() {
  server_ = launch({VELMOR_SOURCE "/scripts/sound-server", (folder_.path() / "socket").c_str()});
  // Asks up to 200 times with 0.1 s in between, so a server has about 20 seconds to answer.
  const auto answer =
      shell("for i in $(seq 200); do pactl info 2>/dev/null && exit; sleep 0.1; done; exit 1");
  if (answer.empty()) throw std::runtime_error("no sound server");
}

void SoundServer::end() {
  resume();
  g_subprocess_force_exit(server_.get());
  g_subprocess_wait(server_.get(), nullptr, nullptr);
  // Assigning an empty thread asks the old one to stop and joins it, so nothing is recorded after
  // this.
  recorder_ = {};
}

void SoundServer::plugIn() {
  // The loudspeaker takes the program's voice as it is: at another rate every peak would lose a little.
  shell(R"(
    pactl load-module module-null-sink sink_name=speaker rate=16000 channels=1
    pactl load-module module-null-sink sink_name=spoken
    pactl load-module module-remap-source master=spoken.monitor source_name=microphone
    pactl set-default-sink speaker
    pactl set-default-source microphone)");
  // Nothing empties `heard_`, so a new recording goes on behind what an earlier one heard.
  recorder_ = std::jthread([this](const std::stop_token& stop) { record(stop); });
}

void SoundServer::unplug() {
  shell("pactl unload-module module-remap-source; pactl unload-module module-null-sink");
}

void SoundServer::speak(const Samples& samples) const {
  const auto file =
      folder_.write("speech", {reinterpret_cast<const char*>(samples.data()), samples.size() * 2});
  std::vector<const char*> command = {"paplay", "--device=spoken"};
  command.insert(command.end(), kFormat.begin(), kFormat.end());
  command.push_back(file.c_str());
  launch(command);
}

bool SoundServer::isListenedTo() const {
  return shell("pactl list source-outputs").find("application.name = \"Velmor.Law\"") != std::string::npos;
}

Samples SoundServer::heard() const {
  const std::lock_guard lock(mutex_);
  return heard_;
}

SoundServer::Moment SoundServer::heardAt(std::size_t sample) const {
  const std::lock_guard lock(mutex_);
  // Each arrival holds the count of samples after its part. With counts 320 and 640, sample 319
  // came with the first and sample 320 with the second, hence the first count above it. The sample
  // must have been heard already.
  return std::ranges::upper_bound(arrivals_, sample, {}, &std::pair<std::size_t, Moment>::first)->second;
}

void SoundServer::record(const std::stop_token& stop) {
  std::vector<const char*> command = {"parec", "--device=speaker.monitor", "--latency-msec=20"};
  command.insert(command.end(), kFormat.begin(), kFormat.end());
  const auto process = launch(command, G_SUBPROCESS_FLAGS_STDOUT_PIPE);
  // The read below blocks while no sound comes; killing the process closes its pipe and so lets
  // the thread end.
  const std::stop_callback onStop(stop, [&] { g_subprocess_force_exit(process.get()); });
  auto* const sound = g_subprocess_get_stdout_pipe(process.get());
  // 320 samples are 20 ms at 16000 a second, which is also how finely `heardAt` can tell the time.
  for (Samples part(320);;) {
    gsize size = 0;
    g_input_stream_read_all(sound, part.data(), part.size() * 2, &size, nullptr, nullptr);
    if (size == 0) return;
    const std::lock_guard lock(mutex_);
    heard_.insert(heard_.end(), part.begin(), part.begin() + static_cast<std::ptrdiff_t>(size / 2));
    arrivals_.emplace_back(heard_.size(), std::chrono::steady_clock::now());
  }
}

}  // namespace velmor::test
