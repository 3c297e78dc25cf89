/*
 * Sends speak requests to the speech service through a played voice and checks what the voice is
 * asked for and what the page is told. The fixture builds a valid request of two segments, which a
 * test alters key by key. Tests then act as the voice by calling `voice.tell`, let the loop run
 * with `runReady`, and look at `playback` or at the collected statuses. Reports of the voice need
 * that run before they are checked.
 */
#include <gtest/gtest.h>

#include "speech/played_speech.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Statuses = std::vector<std::string>;

class ReadingAloud : public testing::Test, protected PlayedSpeech {
 protected:
  Json speak(const Json& changes = Json::object(), const std::string& id = "p") {
    Json options = {
        {"playbackId", id},
        {"segments",
         {{{"id", "a"}, {"kind", "heading"}, {"text", "Facts"}, {"pauseMs", 500}, {"pitchMultiplier", 1.5}},
          {{"id", "b"}, {"kind", "text"}, {"text", "None."}, {"rateMultiplier", 2}}}}};
    // The update replaces whole top-level keys, so a changed `segments` or `playbackId` takes the
    // place of the default, even of the `id` argument.
    options.update(changes);
    const auto said = answer(call(&Voice::speak, options));
    runReady();
    return said;
  }
  /// The voice that the request gets, or why it gets none.
  std::string voiceFor(const Json& changes) {
    const auto said = speak(changes);
    // A failure comes back as a string holding its code, while a success is an object, so the type
    // alone tells the two apart.
    return said.is_string() ? said.get<std::string>() : voice.chosen;
  }
};

}  // namespace

TEST_F(ReadingAloud, FollowsWhatIsHeard) {
  EXPECT_EQ(speak({{"sourceId", "answer"}, {"rate", 2}}), Json({{"playbackId", "p"}}));
  ASSERT_EQ(voice.asked.size(), 2U);
  EXPECT_EQ(voice.asked[0].rate, 2);
  EXPECT_EQ(voice.asked[0].pitch, 1.5);
  EXPECT_EQ(voice.asked[0].pauseAfter, std::chrono::milliseconds(500));
  // The rate of the request is multiplied by that of the segment: 2 × 2 = 4. The first segment has
  // no multiplier and stays at 2.
  EXPECT_EQ(voice.asked[1].rate, 4);
  voice.tell.onStart(0);
  voice.tell.onStart(1);
  runReady();
  EXPECT_EQ(playback, Json({{"ownerId", "ada"},
                            {"generation", 1},
                            {"playbackId", "p"},
                            {"sourceId", "answer"},
                            {"status", "speaking"},
                            {"segmentId", "b"},
                            {"segmentIndex", 1},
                            {"revision", 3}}));
  voice.tell.onEnd(true);
  runReady();
  EXPECT_EQ(playback["status"], "complete");
}

TEST_F(ReadingAloud, PausesAndStops) {
  speak();
  answer(call(&Voice::pause, {{"playbackId", "other"}}));
  runReady();
  EXPECT_EQ(playback["status"], "speaking");
  answer(call(&Voice::pause, {{"playbackId", "p"}}));
  // The voice may report a start after the pause was asked for; this must not turn the status back
  // to speaking.
  voice.tell.onStart(0);
  answer(call(&Voice::pause, {{"playbackId", "p"}}));
  runReady();
  EXPECT_EQ(playback["status"], "paused");
  // Speaking, two pauses and a start are four steps but give three revisions. Resuming and
  // stopping twice then add two more, which makes 5.
  EXPECT_EQ(playback["revision"], 3);
  answer(call(&Voice::resume, {{"playbackId", "p"}}));
  answer(call(&Voice::stop, {{"playbackId", "p"}}));
  answer(call(&Voice::stop, {{"playbackId", "p"}}));
  runReady();
  EXPECT_EQ(statuses(), (Statuses{"speaking", "paused", "speaking", "stopped"}));
  EXPECT_EQ(playback["revision"], 5);

  speak();
  speak(Json::object(), "next");
  // A new request stops the one before it, and the page hears of that stop before the new start.
  // The earlier look at the statuses emptied the list, so these three are all from here.
  EXPECT_EQ(statuses(), (Statuses{"speaking", "stopped", "speaking"}));
  voice.tell.onEnd(false);
  runReady();
  EXPECT_EQ(playback["status"], "stopped");
}

TEST_F(ReadingAloud, ChoosesTheVoice) {
  // The last number ranks voices within a language, and the earlier of two equals wins: `first`
  // and `second` both have 2. A matching region counts for more than rank, so `british` wins for
  // en-GB with 1. For en-IN no region matches, and the best other English voice is taken, passing
  // over the Siri voice in spite of its 3. A voice asked for by its exact id needs no matching
  // locale.
  voice.offered = {{"plain", "", "en-US", 1},
                   {"first", "", "en-US", 2},
                   {"second", "", "en-US", 2},
                   {"british", "", "en-GB", 1},
                   {"Assistant.Siri", "", "en-AU", 3}};
  EXPECT_EQ(voiceFor({{"locale", "EN_us"}}), "first");
  EXPECT_EQ(voiceFor({{"locale", "en-GB"}}), "british");
  EXPECT_EQ(voiceFor({{"locale", "en-IN"}, {"voiceId", ""}}), "first");
  EXPECT_EQ(voiceFor({{"locale", "hi-IN"}}), "VOICE_UNAVAILABLE");
  EXPECT_EQ(voiceFor({{"locale", "hi-IN"}, {"voiceId", "plain"}}), "plain");
  EXPECT_EQ(voiceFor({{"voiceId", "Plain"}}), "VOICE_UNAVAILABLE");
  EXPECT_EQ(voiceFor({{"voiceId", "Assistant.Siri"}}), "VOICE_UNAVAILABLE");
}

TEST_F(ReadingAloud, GoesOnWhenARequestIsRefused) {
  speak();
  active = false;
  EXPECT_EQ(speak({{"autoplay", true}}, "next"), "APP_INACTIVE");
  for (const Json& wrong : {Json{{"rate", 2.5}}, Json{{"sourceId", std::string(2049, 'x')}},
                            Json{{"segments", 1}}, Json{{"playbackId", ""}}, Json{{"locale", "x"}}}) {
    EXPECT_EQ(speak(wrong), "INVALID_INPUT") << wrong.dump().substr(0, 100);
  }
  // None of the refused requests may stop the reading that is under way, so no second status has
  // been noted.
  EXPECT_EQ(statuses(), Statuses{"speaking"});
  EXPECT_EQ(speak(Json::object(), "next"), Json({{"playbackId", "next"}}))
      << "a person may ask for it in the background";
}
