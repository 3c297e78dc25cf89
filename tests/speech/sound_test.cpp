/*
 * Runs the real speech service and synthesiser against a sound server that is ended, unplugged or
 * frozen, before or during use. A table pairs each trouble with its remedy, and the tests go
 * through it: begin the trouble, see dictation and reading fail, end it, and see both work again.
 * Waiting happens through the loop, and the service's played clock is moved on only while the
 * server is frozen.
 */
#include <gtest/gtest.h>

#include <string>

#include "speech/flite_synthesizer.h"
#include "speech/speech.h"
#include "speech/speech_page.h"
#include "support/played_clock.h"
#include "support/sound_server.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// The real service, with a sound server that gives trouble.
class SoundTrouble : public SpeechPage {
 public:
  Json dictate() {
    const auto started = call(&Voice::startDictation, {{"sessionId", "s"}, {"locale", "en-US"}});
    // The wait comes before the answer because `waitFor` moves the clock. With a frozen server the
    // call ends by running out of time, which a plain wait for the answer would not bring about.
    waitFor([&] { return started.ended(); });
    return answer(started);
  }
  void readAloud() {
    const Json segment = {{"id", "a"}, {"kind", "text"}, {"text", "The appeal fails."}};
    answer(call(&Voice::speak, {{"playbackId", "p"}, {"segments", {segment}}}));
  }
  bool dictationFails() {
    waitFor([&] { return dictation["status"] == "error"; });
    return dictation["code"] == "DICTATION_FAILED";
  }
  void isHeard() {
    // A segment id appears once a segment has begun, so a trouble started after this meets a
    // reading in progress.
    waitFor([&] { return playback.contains("segmentId"); });
  }
  void readingStops() {
    waitFor([&] { return playback["status"] == "stopped"; });
  }
  bool worksAgain() {
    // Whether the server is listened to has to be noted before the dictation is cancelled. The
    // result tells about listening alone; reading is shown to work by the wait for "complete"
    // coming to its end.
    const bool listens = dictate() == Json({{"sessionId", "s"}}) && server.isListenedTo();
    answer(call(&Voice::cancelDictation, {{"sessionId", "s"}}));
    readAloud();
    waitFor([&] { return playback["status"] == "complete"; });
    return listens;
  }

  void freeze() {
    server.freeze();
    // `waitFor` depends on this flag, so a test has to freeze through this method and not through
    // the server directly.
    isFrozen = true;
  }
  void resume() {
    server.resume();
    isFrozen = false;
  }

  // Members are built in order and destroyed in reverse, so the server is there before the service
  // and outlives it. For the same reason the clock stands before the service that refers to it.
  SoundServer server;

 private:
  Running<Json> call(Method method, const Json& options) {
    return SpeechPage::call(speech.service, method, options);
  }
  void waitFor(const std::function<bool()>& condition) {
    auto turned = std::chrono::steady_clock::now();
    const auto isMet = [&] {
      // All sound that was still on its way has passed by then.
      if (isFrozen && std::chrono::steady_clock::now() - turned > 500ms) {
        clock.turn(5s);
        turned = std::chrono::steady_clock::now();
      }
      return condition();
    };
    runUntil(isMet);
  }

  bool isFrozen = false;
  PlayedClock clock;
  Speech speech{fence, "law.velmor.test", [] { return true; }, clock};
};

struct Trouble {
  std::string name;
  void (*begin)(SoundTrouble&);
  void (*end)(SoundTrouble&);
  std::string message;
};
const std::vector<Trouble>& troubles() {
  static const std::vector<Trouble> all = {
      {"no server", [](SoundTrouble& speech) { speech.server.end(); },
       [](SoundTrouble& speech) {
         speech.server.start();
         speech.server.plugIn();
       },
       "No microphone is available."},
      {"no devices", [](SoundTrouble& speech) { speech.server.unplug(); },
       [](SoundTrouble& speech) { speech.server.plugIn(); }, "No microphone is available."},
      {"server hangs", [](SoundTrouble& speech) { speech.freeze(); },
       [](SoundTrouble& speech) { speech.resume(); }, "The microphone could not start. Please try again."}};
  return all;
}

}  // namespace

TEST(Sound, MayBeMissing) {
  for (const auto& trouble : troubles()) {
    SCOPED_TRACE(trouble.name);
    SoundTrouble speech;
    trouble.begin(speech);
    EXPECT_EQ(speech.dictate(), "MICROPHONE_UNAVAILABLE");
    EXPECT_EQ(speech.dictation["message"], trouble.message);
    speech.readAloud();
    speech.readingStops();
    trouble.end(speech);
    EXPECT_TRUE(speech.worksAgain());
  }
}

TEST(Sound, MayBeLost) {
  for (const auto& trouble : troubles()) {
    SCOPED_TRACE(trouble.name);
    SoundTrouble speech;
    // Dictation has to be running before the trouble begins; the failure then arrives as an event
    // and not as the answer to the call.
    speech.dictate();
    trouble.begin(speech);
    EXPECT_TRUE(speech.dictationFails());
    trouble.end(speech);
    speech.readAloud();
    speech.isHeard();
    trouble.begin(speech);
    speech.readingStops();
    trouble.end(speech);
    EXPECT_TRUE(speech.worksAgain());
  }
}

TEST(Sound, MayBeMissingWheneverItIsAskedFor) {
  SoundTrouble speech;
  speech.server.unplug();
  // The sound library once ended the process now and then.
  for (int i = 0; i < 40; ++i) {
    // The last event of the round before says "stopped" and would end the next wait at once,
    // before the new reading had been tried.
    speech.playback = Json::object();
    speech.readAloud();
    speech.readingStops();
  }
}

TEST(Sound, GoesOnAfterAPauseInItsFirstMoments) {
  const SoundServer server;
  FliteSynthesizer voice(Clock::system());
  const auto pass = [](std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    runUntil([&] { return std::chrono::steady_clock::now() > end; });
  };
  // The callbacks refer to this count, so it is declared before the readouts and outlives them.
  std::size_t complete = 0;
  std::vector<std::unique_ptr<SpeechSynthesizer::Readout>> readouts(12);
  for (auto moment = 0ms; auto& readout : readouts) {
    readout = voice.read(voice.voices().front(), {{.text = "Yes."}},
                         {.onStart = [](std::size_t) {}, .onEnd = [&](bool whole) { complete += whole; }});
    // The pauses fall 10, 20 and so on up to 120 ms after the start of their readouts, to meet
    // different stages of starting up. Waiting runs the loop, so the readouts make progress
    // meanwhile.
    pass(moment += 10ms);
    readout->pause();
  }
  constexpr auto kPause = 3s;
  pass(kPause);
  for (const auto& readout : readouts) readout->resume();
  const auto resumed = std::chrono::steady_clock::now();
  runUntil([&] { return complete == readouts.size(); });
  // A readout that made up for the time of its pause would need at least three seconds more.
  // Finishing sooner shows that each goes on from where it was.
  EXPECT_LT(std::chrono::steady_clock::now() - resumed, kPause);
}
