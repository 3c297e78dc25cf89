/*
 * Leads the speech service through dictations with a played recogniser, microphone and clock, and
 * checks their status, text and error codes and how many microphones are open. The first test
 * combines engines, waits and interruptions: a stage holds the service at one moment, something
 * comes in between, and the stage lets go. The others cover superseded starts, silence,
 * transcripts, failures and a recogniser that falls behind. Events reach the page through the
 * loop, so tests run it before they read the state.
 */
#include <gtest/gtest.h>

#include "auth/session.h"
#include "core/native_runtime.h"
#include "desktop/sound_pipeline.h"
#include "platform/sleep.h"
#include "speech/played_speech.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

using Statuses = std::vector<std::string>;

/// What may come while a dictation waits, and how its session ends then; without a word if there is none.
struct Interruption {
  // Shown in the trace when a case fails, but interrupt() also recognises "start" by it, so the
  // two must change together.
  std::string name;
  void (*come)(PlayedSpeech&);
  std::string end;
};
const std::vector<Interruption>& interruptions() {
  static const std::vector<Interruption> all = {
      {"finish", [](PlayedSpeech& speech) { speech.finish(); }, "ended"},
      {"cancel", [](PlayedSpeech& speech) { speech.call(&Voice::cancelDictation, {{"sessionId", "s"}}); },
       "cancelled"},
      {"start", [](PlayedSpeech& speech) { speech.start("next"); }, "cancelled"},
      {"speak",
       [](PlayedSpeech& speech) {
         const Json segment = {{"id", "a"}, {"kind", "text"}, {"text", "Read this."}};
         speech.call(&Voice::speak, {{"playbackId", "p"}, {"segments", {segment}}});
       },
       "cancelled"},
      {"sign out",
       [](PlayedSpeech& speech) {
         // The fence moves on to a generation without an owner before the notice goes out, so the
         // dictation already belongs to nobody when it is stopped.
         speech.fence.update(2, std::nullopt);
         notify(SessionLocked{});
       },
       ""},
      {"sleep", [](PlayedSpeech&) { notify(SystemWillSleep{}); }, "ended"},
      {"leave",
       [](PlayedSpeech& speech) {
         speech.active = false;
         notify(RuntimeLifecycleChanged{false});
       },
       "ended"},
      {"quit",
       [](PlayedSpeech& speech) {
         // The service goes while its work is still held. The stage, the sound and the clock
         // belong to PlayedSpeech and remain for the checks that follow.
         speech.service.reset();
         cancelSessionWork();
       },
       ""},
  };
  return all;
}

void interrupt(const std::string& engine, Wait wait, const Interruption& interruption) {
  PlayedSpeech speech(engine, wait);
  std::string end;
  const auto events = observe<DictationChanged>([&](const auto& event) {
    // The interruption "start" brings a second session with events of its own, which must not
    // count as the end of the first.
    if (event.state["sessionId"] == "s") end = event.state["status"];
  });
  const auto started = speech.start();
  // The last text is awaited only after a finish, so here the dictation has to be listening first,
  // and its microphone has been opened once.
  if (wait == Wait::lastText) {
    SpeechPage::answer(started);
    speech.finish();
  }
  runUntil([&] { return speech.stage->isHeld(); });
  // Lets events that are already on their way arrive, so that before holds the last status ahead
  // of the interruption.
  runReady();
  const auto before = end;

  interruption.come(speech);
  runReady();
  const bool another = interruption.name == "start";  // It may be listening already.
  // Checked while the stage still holds: the old microphone must be closed by the interruption
  // itself and not by the end of the wait.
  EXPECT_LE(speech.sound.open, another ? 1 : 0);
  speech.stage->release();
  // Where no word is expected, the status must stay as it was.
  const auto expected = interruption.end.empty() ? before : interruption.end;
  runUntil([&] {
    // The played clock moves only when told to, so anything that waits for time needs these turns.
    speech.clock.turn(50ms);
    return started.ended() && speech.sound.open == (another ? 1 : 0) && end == expected;
  });
  // Gives a late event the chance to come, so that the checks below would notice it.
  runReady();

  EXPECT_EQ(speech.sound.open, another ? 1 : 0);
  // Up to the microphone's own wait nothing has been opened yet, so an interrupted dictation
  // counts none. With the last text it counts one, and a new start adds another: two for "start"
  // during the last text.
  EXPECT_EQ(speech.sound.openings, (another ? 1 : 0) + (wait == Wait::lastText ? 1 : 0));
  EXPECT_EQ(end, expected);
}

}  // namespace

TEST(Dictation, EndsWellWhateverComesWhileItWaits) {
  for (const std::string engine : {"dictation", "legacy"}) {
    // The wait for sound is missing here; the last test of this file holds the recogniser there.
    for (const auto wait :
         {Wait::languages, Wait::model, Wait::access, Wait::recogniser, Wait::microphone, Wait::lastText}) {
      if (engine == "legacy" && wait == Wait::model) continue;  // Nothing is to be prepared.
      for (const auto& interruption : interruptions()) {
        SCOPED_TRACE(engine + ", wait " + std::to_string(static_cast<int>(wait)) + ", " + interruption.name);
        interrupt(engine, wait, interruption);
      }
    }
  }
}

TEST(Dictation, LoadsNoRecogniserInVain) {
  PlayedSpeech speech("dictation", Wait::recogniser);
  speech.start("first");
  // The first load is now under way and can't be taken back; the starts that follow must not load
  // while it lasts.
  runUntil([&] { return speech.stage->isHeld(); });
  for (int i = 0; i < 10; ++i) {
    speech.start("cancelled");
    runReady();
  }
  const auto last = speech.start("last");
  runReady();
  speech.stage->release();
  EXPECT_EQ(SpeechPage::answer(last), Json({{"sessionId", "last"}}));
  // Twelve dictations were started, one, ten and one, but only the first and the last loaded a
  // recogniser.
  EXPECT_EQ(speech.stage->recognisers, 2);
}

TEST(Dictation, EndsWhenNothingIsSaidForAWhile) {
  for (const std::string engine : {"dictation", "legacy"}) {
    SCOPED_TRACE(engine);
    PlayedSpeech speech(engine);
    const auto listen = [&] {
      SpeechPage::answer(speech.start());
      runReady();
      EXPECT_EQ(speech.dictation["status"], "listening");
    };
    // Pins the limit down to one step of the clock: open 250 ms before the time, closed at it. The
    // microphone closes first, and the status follows once the last text is in.
    const auto endsAfter = [&](Clock::Duration time) {
      speech.turn(time - 250ms);
      EXPECT_EQ(speech.sound.open, 1);
      speech.turn(250ms);
      EXPECT_EQ(speech.sound.open, 0);
      runUntil([&] {
        speech.clock.turn(50ms);
        return speech.dictation["status"] == "ended";
      });
    };
    listen();
    // With no word at all, the limit is twelve seconds.
    endsAfter(12s);
    EXPECT_EQ(speech.dictation["text"], "");

    listen();
    speech.hear("what", false);
    speech.turn(3s);
    speech.hear("what is", false);
    speech.turn(3s);
    speech.hear("what is", false);  // Nothing new.
    // Repeating the same words doesn't start the pause afresh: 3 s have passed since "what is" was
    // new, and 0.5 s more make the limit of 3.5 s.
    endsAfter(500ms);
    EXPECT_EQ(speech.dictation["text"], "what is");

    listen();
    // Twenty-nine rounds of 3 s make 87 s, with new words often enough to avoid the pause limit.
    // The dictation still ends 3 s later, sooner than a pause would end it, because 90 s is the
    // longest it may last.
    for (int second = 0; second < 87; second += 3) {
      speech.hear("word " + std::to_string(second), false);
      speech.turn(3s);
    }
    speech.hear("the last word", false);
    endsAfter(3s);
  }
}

TEST(Dictation, TellsThePageWhatItHears) {
  PlayedSpeech speech;
  EXPECT_EQ(SpeechPage::answer(speech.start()), Json({{"sessionId", "s"}}));
  speech.hear("what is", false);
  // Starts at the same second as the provisional text and so replaces it; the next text starts at
  // second 2 and becomes a phrase of its own. The ids end in that start, as in 2/1.
  speech.hear("What is law?", true, 0, 2);
  speech.hear("and", false, 2, 3);
  const Json phrases = {{{"id", "range:0:0/1"}, {"text", "What is law?"}, {"isFinal", true}},
                        {{"id", "range:0:2/1"}, {"text", "and"}, {"isFinal", false}}};
  EXPECT_EQ(SpeechPage::answer(speech.finish()),
            Json({{"sessionId", "s"}, {"text", "What is law? and"}, {"phrases", phrases}}));
  runReady();
  EXPECT_EQ(speech.statuses(), (Statuses{"transcribing", "listening", "transcribing", "ended"}));
  EXPECT_EQ(speech.dictation, Json({{"ownerId", "ada"},
                                    {"generation", 1},
                                    {"sessionId", "s"},
                                    {"status", "ended"},
                                    {"text", "What is law? and"},
                                    {"isFinal", true},
                                    {"phrases", phrases},
                                    {"revision", 7}}));
  // A page that asks for the state gets the same as the last event told it.
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::getState)),
            Json({{"dictation", speech.dictation}, {"playback", nullptr}}));
  // Another session's question is not answered with this text.
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::finishDictation, {{"sessionId", "other"}})),
            Json({{"sessionId", "other"}, {"text", ""}, {"phrases", Json::array()}}));
}

TEST(Dictation, EndsWithTheWholeTranscript) {
  PlayedSpeech speech("legacy");
  SpeechPage::answer(speech.start());
  speech.hear("what is", false);
  EXPECT_EQ(speech.sound.open, 1);
  // With this engine a final text ends the dictation by itself, without a call to finish. There is
  // a single phrase under a fixed id, which the final text takes over from the provisional one.
  speech.hear("What is law?", true);
  runUntil([&] { return speech.dictation["status"] == "ended"; });
  EXPECT_EQ(speech.dictation["phrases"],
            Json({{{"id", "legacy-task"}, {"text", "What is law?"}, {"isFinal", true}}}));
  EXPECT_EQ(speech.sound.open, 0);
}

TEST(Dictation, SaysWhyItFails) {
  PlayedSpeech speech;
  speech.allowed = false;
  // The failure is told twice, as the answer to the call and as an event with a message for the
  // reader.
  EXPECT_EQ(SpeechPage::answer(speech.start()), "MICROPHONE_DENIED");
  runReady();
  EXPECT_EQ(speech.dictation["status"], "error");
  EXPECT_EQ(speech.dictation["code"], "MICROPHONE_DENIED");
  EXPECT_EQ(speech.dictation["message"],
            "Allow microphone access in your system's settings to dictate a question.");
  speech.allowed = true;

  // The played recogniser offers en-IN alone.
  EXPECT_EQ(
      SpeechPage::answer(speech.call(&Voice::startDictation, {{"sessionId", "s"}, {"locale", "hi-IN"}})),
      "DICTATION_UNAVAILABLE");

  SpeechPage::answer(speech.start());
  speech.hear("what is", false);
  speech.active = false;
  // The input is checked before the app's state: although the app is inactive, the empty id is
  // what gets reported, and the running dictation goes on.
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::startDictation, {{"sessionId", ""}})), "INVALID_INPUT");
  EXPECT_EQ(speech.sound.open, 1) << "a refused request changes nothing";
  // This request is well formed, so it does end the running dictation, even though it is refused
  // itself.
  EXPECT_EQ(SpeechPage::answer(speech.start()), "APP_INACTIVE");
  runReady();
  EXPECT_EQ(speech.dictation["status"], "cancelled");
  speech.active = true;

  SpeechPage::answer(speech.start());
  speech.hear("what is", false);
  // Losing the microphone is an error, but the words heard so far are kept.
  speech.sound.onLost(std::make_exception_ptr(SoundFailure(SoundFailure::Kind::missing)));
  runReady();
  EXPECT_EQ(speech.dictation["code"], "DICTATION_FAILED");
  EXPECT_EQ(speech.dictation["text"], "what is");
  EXPECT_EQ(speech.sound.open, 0);
}

TEST(Dictation, EndsWhenTheRecogniserIsTooSlow) {
  PlayedSpeech speech("dictation", Wait::sound);
  SpeechPage::answer(speech.start());
  speech.sound.consumer(Samples(1024));
  // The first block must have reached the recogniser before more are sent, or it would count among
  // those that wait.
  runUntil([&] { return speech.stage->isHeld(); });
  for (int block = 0; block < 48; ++block) speech.sound.consumer(Samples(1024));
  runReady();
  EXPECT_EQ(speech.dictation["status"], "listening");
  // One block is being worked on and 48 are waiting, which is still accepted. This one, the
  // fiftieth in all, is too many.
  speech.sound.consumer(Samples(1024));
  runReady();
  EXPECT_EQ(speech.dictation["code"], "AUDIO_PROCESSING_BUSY");
}
