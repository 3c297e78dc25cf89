#pragma once

#include <gio/gio.h>

#include <chrono>
#include <csignal>
#include <mutex>
#include <stop_token>
#include <thread>
#include <utility>
#include <vector>

#include "desktop/samples.h"
#include "platform/gobject.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// A sound server of the test's own, with a microphone that one can speak into and a loudspeaker that is
/// recorded. This process and those that it starts use it from now on.
class SoundServer {
 public:
  using Moment = std::chrono::steady_clock::time_point;

  SoundServer();
  ~SoundServer() { end(); }
  SoundServer(const SoundServer&) = delete;

  /// Its devices come and go.
  void plugIn();
  void unplug();
  /// Stops answering without going away, until `resume`.
  void freeze() const { g_subprocess_send_signal(server_.get(), SIGSTOP); }
  void resume() const { g_subprocess_send_signal(server_.get(), SIGCONT); }
  /// As in a crash.
  void end();
  void start();

  /// Begins to say it into the microphone.
  void speak(const Samples& samples) const;
  /// Whether the program has the microphone open.
  bool isListenedTo() const;

  /// What the loudspeaker has played so far.
  Samples heard() const;
  /// When it played this sample.
  Moment heardAt(std::size_t sample) const;

 private:
  void record(const std::stop_token& stop);

  TemporaryFolder folder_;
  Ref<GSubprocess> server_;
  mutable std::mutex mutex_;
  Samples heard_;
  std::vector<std::pair<std::size_t, Moment>> arrivals_;
  std::jthread recorder_;
};

}  // namespace velmor::test
