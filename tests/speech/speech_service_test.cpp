/*
 * Checks what the speech service reports about itself and how it changes from one session to the
 * next, with played voices and recognisers. Calls go through the page helper, except where a test
 * needs a session that the fence does not hold yet.
 */
#include <gtest/gtest.h>

#include "auth/session.h"
#include "speech/played_speech.h"

using namespace velmor;
using namespace velmor::test;

TEST(SpeechService, TellsWhatItCanDo) {
  PlayedSpeech speech;
  const Json expected = {
      {"contract_version", 1},
      {"defaultLocale", "en-IN"},
      {"isActive", true},
      {"dictation",
       {{"supported", true},
        {"locales", {{{"id", "en-IN"}, {"engine", "dictation"}, {"installed", true}}}},
        {"spokenCorrectionsVersion", 1}}},
      {"voices", {{{"id", "clara"}, {"name", "Clara"}, {"language", "en-US"}, {"quality", 1}}}}};
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::capabilities)), expected);
  // Preparing answers with the same capabilities, and finds "en-IN" in spite of the other case and
  // the underscore.
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::prepareDictation, {{"locale", "EN_in"}})), expected);
  EXPECT_EQ(SpeechPage::answer(speech.call(&Voice::prepareDictation, {{"locale", "hi-IN"}})),
            "DICTATION_UNAVAILABLE");
  // Merely asking about an unsupported language is no failure: dictation is reported as
  // unsupported, while preparing it is refused.
  EXPECT_EQ(
      SpeechPage::answer(speech.call(&Voice::capabilities, {{"locale", "hi-IN"}}))["dictation"]["supported"],
      false);
}

TEST(SpeechService, ServesOneSessionAtATime) {
  PlayedSpeech speech;
  SpeechPage::answer(speech.start());
  notify(SessionChanged{});
  runReady();
  EXPECT_EQ(speech.sound.open, 1) << "the session may change without ending";

  const auto ask = [&](std::int64_t generation) {
    return SpeechPage::answer(spawn([&speech, generation]() -> Task<Json> {
      // The guard is built by hand because the page helper takes the fence's current authorization
      // and could not show a generation that differs from it.
      const SessionGuard session{speech.fence, {"ada", generation}};
      speech.service.serve(session);
      co_return co_await speech.service.getState(Json::object(), session);
    }));
  };
  EXPECT_EQ(ask(2), "ACCOUNT_CHANGED");
  // The refused request must not disturb the dictation of the session that still holds.
  EXPECT_EQ(speech.sound.open, 1);
  speech.fence.update(2, "ada");
  EXPECT_EQ(ask(2), Json({{"dictation", nullptr}, {"playback", nullptr}}));
  // The owner is the same, so the generation alone marks a new session. Once it is served, the
  // earlier microphone is closed and no state of the earlier session is handed on.
  EXPECT_EQ(speech.sound.open, 0);
}
