/*
 * Tests dictation and reading aloud with real speech: a synthesizer makes the sound, a recogniser
 * turns it into text, and a SoundServer stands in for loudspeaker and microphone. Voice signs in
 * and records each playback event, so the tests can wait for a status or a segment and compare it
 * with the moment a sound was heard. Stretches splits what was heard at its pauses, and
 * loudSeconds measures it without them. The timing is real, so the limits leave some room.
 */
#include <algorithm>

#include "core/notifications.h"
#include "journeys/journey.h"
#include "platform/gio.h"
#include "speech/flite_synthesizer.h"
#include "speech/pocketsphinx_recogniser.h"
#include "speech/speech_events.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/sound_server.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

/// The recogniser hears them right every time, although the voice never says them twice in the same way.
const std::vector<std::string> kSentences = {"What are the grounds for divorce by mutual consent",
                                             "The contract was signed in January",
                                             "The appeal was dismissed by the court"};
constexpr std::size_t kSecond = kSampleRate;

bool isLoud(int sample) { return std::abs(sample) > 500; }

/// The sound without its pauses, but for a moment of each, and where each stretch of it began.
struct Stretches {
  explicit Stretches(const Samples& all) {
    // Starting with a full second of silence makes the first loud sample open a stretch, even at
    // index 0, and drops the quiet before it.
    std::size_t silence = kSecond;
    for (std::size_t i = 0; i < all.size(); ++i) {
      if (isLoud(all[i])) {
        // Half a second of quiet divides two stretches: a pause of 1 second begins a new one, a
        // gap of 0.2 seconds between words doesn't. The index counts in the whole sound, as
        // heardAt needs it, and not in the shortened samples.
        if (silence >= kSecond / 2) starts.push_back(i);
        silence = 0;
      }
      // Loud samples pass because the count was just set to zero. Quiet ones pass until the count
      // reaches half a second, so a pause of 2 seconds shrinks to just under half of one.
      if (++silence < kSecond / 2) samples.push_back(all[i]);
    }
  }
  Samples samples;
  std::vector<std::size_t> starts;
};

/// How long somebody speaks, without all silence.
double loudSeconds(const Samples& samples) {
  // Quiet samples within words are left out as well, so this is shorter than the time somebody
  // speaks and is good for comparing two sounds measured alike.
  return static_cast<double>(std::ranges::count_if(samples, isLoud)) / kSampleRate;
}

Samples say(const std::string& sentence) {
  return FliteSynthesizer::say("flite.rms", sentence + ".", 1, 1).samples;
}

/// What the recogniser makes of it.
std::string transcript(const Samples& samples) {
  const auto listener = PocketsphinxRecogniser().listen("en-US");
  std::string text;
  const auto add = [&](const std::vector<RecognisedText>& heard) {
    for (const auto& each : heard) {
      if (each.isFinal) text += each.text + " ";
    }
  };
  // The sound is handed over in blocks of 1024 samples, as if it were arriving bit by bit. A rest
  // that doesn't fill a block is left out: of 2500 samples, the last 452.
  for (std::size_t i = 0; i + 1024 <= samples.size(); i += 1024) {
    add(listener->hear(Samples(samples.begin() + i, samples.begin() + i + 1024)));
  }
  // The recogniser may still hold back its last words, so the text isn't whole before this. Every
  // final piece gets a space after it, hence the one at the end of the expected text.
  add(listener->finish());
  return text;
}

/// Somebody is signed in, in a room where one can speak and listen.
class Voice : public Journey {
 protected:
  Voice() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
  }

  // The pause of 1000 milliseconds after each sentence is longer than the half second at which
  // Stretches divides. The playback id "p" is the one that steer uses.
  void speak() {
    Json segments = Json::array();
    for (const auto& sentence : kSentences) {
      segments.push_back({{"id", sentence}, {"kind", "text"}, {"text", sentence + "."}, {"pauseMs", 1000}});
    }
    ask("VelmorSpeech", "speak",
        Json{{"playbackId", "p"}, {"voiceId", "flite.rms"}, {"segments", segments}}.dump());
  }
  void steer(const std::string& method) const { ask("VelmorSpeech", method, "{playbackId: 'p'}"); }
  void waitUntil(const std::string& status) const {
    runUntil([&] { return playback["status"] == status; });
  }
  void waitForSegment(std::size_t index) const {
    runUntil([&] { return begun.size() > index; });
  }

  SoundServer sound;
  Json playback;
  /// When the page was told of each segment.
  std::vector<SoundServer::Moment> begun;

 private:
  // Declared after the members that its callback writes, so it is destroyed before them and can't
  // write to them once they are gone.
  Observer events_ = observe<PlaybackChanged>([this](const auto& event) {
    playback = event.state;
    // Several events can name the same segment, but just the first one is timed: with one moment
    // noted, index 0 is passed over and index 1 is added. An event without an index would read as
    // 0, so its presence is checked as well.
    if (playback.value("segmentIndex", std::size_t{0}) == begun.size() && playback.contains("segmentIndex")) {
      begun.push_back(std::chrono::steady_clock::now());
    }
  });
};

/// What a media key does.
void pressMediaKey(const char* method) {
  const auto bus = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
  // The reply isn't waited for; the tests see the effect in the status of the playback.
  g_dbus_connection_call(bus.get(), "org.mpris.MediaPlayer2.law.velmor.desktop.journey",
                         "/org/mpris/MediaPlayer2", "org.mpris.MediaPlayer2.Player", method, nullptr, nullptr,
                         G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr, nullptr);
}

// Keeps the main loop running instead of sleeping, so that events go on being handled meanwhile.
void wait(std::chrono::milliseconds time) {
  const auto end = std::chrono::steady_clock::now() + time;
  runUntil([&] { return std::chrono::steady_clock::now() > end; });
}

}  // namespace

TEST_F(Voice, WritesTheQuestionThatIsSaid) {
  click("Voice");
  // The state is read in the same script as the click, so the box must be locked at once and not
  // when listening begins.
  const auto isStill = inPage(page(), R"(
    [...document.querySelectorAll("button")].find((each) => each.innerText === "Dictate").click();
    return String(document.querySelector("[aria-label=Question]").readOnly);)");
  EXPECT_EQ(isStill, "true") << "What is typed meanwhile would be lost.";
  reads("Listening…");
  sound.speak(say(kSentences[0]));
  click("Events");
  reads("\"text\": \"what");
  reads("\"status\": \"ended\",\n  \"text\": \"what are the grounds for divorce by mutual consent\"");
  // The microphone must be released when the dictation has ended.
  EXPECT_FALSE(sound.isListenedTo());
}

TEST_F(Voice, WritesBehindWhatWasTypedAlsoWhenThePageIsLoadedAnew) {
  const std::string box = "document.querySelector('[aria-label=Question]')";
  click("Voice");
  reads("Dictate");
  inPage(page(), box + ".value = 'Tell me:'");
  click("Dictate");
  reads("Listening…");
  // The page has to have stored both of its entries before the reload, or there would be nothing
  // to go on from afterwards.
  runUntil([&] { return inPage(page(), "return localStorage.length") == "2"; });
  webkit_web_view_reload(WEBKIT_WEB_VIEW(page()));
  runUntil([&] { return !webkit_web_view_is_loading(WEBKIT_WEB_VIEW(page())); });
  reads("Listening…");
  sound.speak(say(kSentences[0]));
  runUntil([&] { return inPage(page(), "return " + box + ".readOnly") == "false"; });
  EXPECT_EQ(inPage(page(), "return " + box + ".value"),
            "Tell me: what are the grounds for divorce by mutual consent");
}

TEST_F(Voice, TellsWhatIsBeingRead) {
  speak();
  waitUntil("complete");
  const auto heard = Stretches(sound.heard());
  // The loop below uses these indexes, so a wrong number has to end the test here.
  ASSERT_EQ(heard.starts.size(), 3U);
  for (int i = 0; i < 3; ++i) {
    // Positive when the page was told after the sound began, negative when before. Either way, up
    // to 0.3 seconds is allowed.
    const auto late = std::chrono::duration<double>(begun[i] - sound.heardAt(heard.starts[i])).count();
    EXPECT_NEAR(late, 0, 0.3);
  }
  EXPECT_EQ(
      transcript(heard.samples),
      "what are the grounds for divorce by mutual consent the contract was signed in january the appeal "
      "was dismissed by the court ");
}

TEST_F(Voice, LosesNoWordInAPause) {
  speak();
  waitForSegment(0);
  // The first pause falls inside the first sentence, and the one by media key inside the second.
  // Each lasts 2 seconds, long enough for Stretches to divide there.
  wait(1s);
  steer("pause");
  waitUntil("paused");
  wait(2s);
  steer("resume");
  waitForSegment(1);
  wait(700ms);
  pressMediaKey("PlayPause");
  waitUntil("paused");
  wait(2s);
  pressMediaKey("Play");
  waitUntil("complete");
  const auto heard = Stretches(sound.heard());
  EXPECT_EQ(heard.starts.size(), 5U) << "three sentences, two of them in halves";
  double whole = 0;
  for (const auto& sentence : kSentences) whole += loudSeconds(say(sentence));
  // Compared with the same sentences spoken without interruption: a lost word would make the sum
  // smaller and a repeated one larger.
  EXPECT_NEAR(loudSeconds(heard.samples), whole, 0.1);
}

TEST_F(Voice, FallsSilentAtOnce) {
  speak();
  waitForSegment(0);
  wait(1s);
  steer("stop");
  const auto stopped = std::chrono::steady_clock::now();
  waitUntil("stopped");
  // Waits on, so that sound which comes after the stop would be heard and counted.
  wait(1s);
  const auto heard = sound.heard();
  const auto last = std::find_if(heard.rbegin(), heard.rend(), isLoud);
  // Turns the reverse position into an index: in 10 samples with the last loud one at 7, rend -
  // last is 8, and less 1 gives 7.
  EXPECT_LT(sound.heardAt(heard.rend() - last - 1) - stopped, 300ms);
}

TEST_F(Voice, LetsNothingVanishWithoutAWord) {
  click("Voice");
  click("Dictate");
  reads("Listening…");
  // The place is noted while the button is still there, and the focus is put on it, so that both a
  // click and a key press can be repeated after it is gone.
  const auto place = inPage(page(), R"(
    const finish = [...document.querySelectorAll("button")].find((each) => each.innerText === "Finish");
    finish.focus();
    const { x, y } = finish.getBoundingClientRect();
    return `${x + 5}, ${y + 5}`;)");
  click("Finish");
  reads("Nothing was heard.");
  inPage(page(), "document.elementFromPoint(" + place + ").click(); document.activeElement.click()");
  EXPECT_EQ(inPage(page(), "return String(document.querySelector('[aria-label=Question]').readOnly)"),
            "false")
      << "A late press begins anew.";
  click("Read aloud");
  reads("Reading paragraph 2 of 3");
  // The sound server goes away in the middle of a paragraph, and the page must say where the
  // reading stopped.
  sound.end();
  reads("Stopped in paragraph 2 of 3.");
}

TEST_F(Voice, ReadsAJudgementOfAnyForm) {
  click("Voice");
  reads("Read aloud");
  // One paragraph of 20,000 characters is followed by 5000 very short ones, so neither great
  // length nor great number may keep the reading from beginning.
  inPage(page(), R"(
    document.querySelector("[aria-label='Text to read']").value =
      "Be it so. ".repeat(2000) + "\n" + "It is so.\n".repeat(5000);)");
  click("Read aloud");
  reads("Reading paragraph 1 of ");
}
