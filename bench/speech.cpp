/*
 * Measures three things about speech: the processor time of dictating a minute against the
 * recogniser alone, the delay and memory before the first word of a long text against one
 * sentence, and the stalls of the main loop while the sound server hangs. `Room` joins a played
 * sound server to the service and drives it with the page's calls. Processor time covers all
 * threads of the process, so work that the service moves off the main loop counts too.
 */
#include "speech/speech.h"

#include <pocketsphinx.h>

#include <ctime>
#include <fstream>

#include "bench/measure.h"
#include "speech/speech_page.h"
#include "support/sound_server.h"
#include "support/stalls.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kSentence = "The appeal fails, and the appellant shall pay the costs of the respondent.";
constexpr std::size_t kMinute = 60 * kSampleRate;

/// All segments begin with the same sentence.
Json request(int segments, std::size_t length) {
  // With a length of 250 the sentence's 74 characters grow by 29 times 6 to 248, so 4,000 segments
  // hold 992,000 characters. With 0 the sentence stays as it is.
  Json list = Json::array();
  for (int i = 0; i < segments; ++i) {
    std::string text = kSentence;
    while (text.size() + 6 < length) text += " Costs";
    list.push_back({{"id", std::to_string(i)}, {"kind", "text"}, {"text", text}});
  }
  return {{"playbackId", "p"}, {"segments", list}};
}

/// What the process needed at most since `forgetPeak`.
double peakMegabytes() {
  // The kernel gives the figure in kB, hence the division. Without such a line the result is 0.
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmHWM:")) return std::stod(line.substr(6)) / 1024;
  }
  return 0;
}
// Writing 5 sets the kernel's peak back to the memory in use now. The temporary stream closes at
// the end of the statement, so the write is done when the function returns.
void forgetPeak() { std::ofstream("/proc/self/clear_refs") << 5; }

double processorSeconds(const std::function<void()>& work) {
  const auto start = std::clock();
  work();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

/// The service in a room of its own.
class Room : public SpeechPage {
 public:
  Json call(Method method, const Json& options) {
    return answer(SpeechPage::call(speech.service, method, options));
  }

  struct Beginning {
    double milliseconds, megabytes;
  };
  /// From the page's request to the first word.
  Beginning beginReading(int segments, std::size_t length) {
    const Json options = request(segments, length);
    forgetPeak();
    // Right after the reset the peak equals the present memory, so the difference below is what
    // this reading added.
    const double before = peakMegabytes();
    // Otherwise the state of an earlier reading could end the wait at once.
    playback = nullptr;
    const double time = bench::millisecondsOf([&] {
      call(&Voice::speak, options);
      runUntil([&] { return playback.is_object() && playback.contains("segmentId"); });
    });
    const double needed = peakMegabytes() - before;
    call(&Voice::stop, {{"playbackId", "p"}});
    return {time, needed};
  }

  void dictate(const Samples& samples) {
    call(&Voice::startDictation, {{"sessionId", "s"}, {"locale", "en-US"}});
    server.speak(samples);
    // The tests' own loop looks up a hundred times a second, which would count as ours.
    bool isOver = false;
    const auto end = [](gpointer over) -> gboolean {
      *static_cast<bool*>(over) = true;
      return G_SOURCE_REMOVE;
    };
    // One second more than the minute of speech. The loop below sleeps until a source is ready, so
    // the waiting itself costs hardly any processor time.
    g_timeout_add_seconds(61, end, &isOver);
    while (!isOver) g_main_context_iteration(nullptr, TRUE);
    call(&Voice::finishDictation, {{"sessionId", "s"}});
    if (dictation["status"] != "ended") throw std::runtime_error("the dictation broke off");
  }

  SoundServer server;
  Speech speech{fence, "law.velmor.bench", [] { return true; }, Clock::system()};
};

void compareBeginnings() {
  Room room;
  room.beginReading(1, 0);  // Loads the libraries.
  std::vector<double> one, many;
  double more = 0;
  for (int round = 0; round < 9; ++round) {
    const auto small = room.beginReading(1, 0);
    const auto large = room.beginReading(4000, 250);
    one.push_back(small.milliseconds);
    many.push_back(large.milliseconds);
    more = std::max(more, large.megabytes - small.megabytes);
  }
  std::printf(
      "First word of a million characters in 4,000 segments: after %.0f ms, against %.0f ms of one sentence "
      "(goal 100 more), with up to %.0f MB more (goal 32)\n",
      bench::median(many), bench::median(one), more);
}

void measureStalls() {
  Room room;
  // Frozen before the first call, so that dictation and reading both start against a server that
  // does not answer.
  room.server.freeze();
  const Stalls stalls;
  room.call(&Voice::startDictation, {{"sessionId", "s"}, {"locale", "en-US"}});
  room.call(&Voice::speak, request(1, 0));
  runUntil([&] { return room.playback.is_object() && room.playback["status"] == "stopped"; });
  std::printf("While the sound server hangs the main loop stands still for at most %.0f ms (goal 50)\n",
              std::chrono::duration<double, std::milli>(stalls.longest()).count());
}

/// The library's own calls, an utterance for each stretch of speech.
void hearPlainly(const Samples& samples) {
  const std::string model = VELMOR_POCKETSPHINX_MODELS "/en-us/";
  auto* settings = cmd_ln_init(
      nullptr, ps_args(), TRUE, "-hmm", (model + "en-us").c_str(), "-lm", (model + "en-us.lm.bin").c_str(),
      "-dict", (model + "cmudict-en-us.dict").c_str(), "-fwdflat", "no", "-logfn", "/dev/null", nullptr);
  auto* decoder = ps_init(settings);
  ps_start_stream(decoder);
  ps_start_utt(decoder);
  bool spoke = false;
  // Goes in steps of 1,024 samples; a shorter rest at the end is left out.
  for (std::size_t i = 0; i + 1024 <= samples.size(); i += 1024) {
    ps_process_raw(decoder, &samples[i], 1024, FALSE, FALSE);
    const bool speaks = ps_get_in_speech(decoder) != 0;
    // True just when the last step had speech and this one has none: the utterance ends there and
    // the next begins.
    if (std::exchange(spoke, speaks) && !speaks) {
      ps_end_utt(decoder);
      ps_get_hyp(decoder, nullptr);
      ps_start_utt(decoder);
    }
  }
  ps_end_utt(decoder);
  ps_get_hyp(decoder, nullptr);
  ps_free(decoder);
  cmd_ln_free_r(settings);
}

void compareMinutes() {
  Samples minute;
  // Whole sentences are added, so the result may be somewhat longer than a minute.
  while (minute.size() < kMinute) {
    const auto sentence = FliteSynthesizer::say("flite.rms", kSentence, 1, 1).samples;
    minute.insert(minute.end(), sentence.begin(), sentence.end());
  }
  Room room;
  // Before and after, because others may use the same processors.
  const double before = processorSeconds([&] { hearPlainly(minute); });
  const double ours = processorSeconds([&] { room.dictate(minute); });
  const double floor = (before + processorSeconds([&] { hearPlainly(minute); })) / 2;
  std::printf(
      "A minute of speech from the microphone: %.2f times the processor time of the recogniser alone "
      "(goal 1.2): %.1f s against %.1f s\n",
      ours / floor, ours, floor);
}

}  // namespace

int main() {
  compareMinutes();
  compareBeginnings();
  // Last, because a sound server that dies while it hangs can leave its library's thread spinning.
  measureStalls();
}
