/*
 * Checks how a recogniser is picked for each language and how its model is made ready, using
 * recognisers whose model states are written down by the test. The first test gives several
 * engines overlapping languages and reads the resulting choices. The second runs one preparation
 * per combination of state, permission to download and outcome, and compares the failure code. The
 * played download changes the state before it fails, so the two outcomes can be set apart from
 * each other.
 */
#include "speech/recognition_support.h"

#include <gtest/gtest.h>

#include <map>

#include "speech/speech_failure.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;
namespace Support = NativeSpeechRecognitionSupport;
using State = NativeSpeechModelState;

namespace {

class Recogniser : public SpeechRecogniser {
 public:
  Recogniser(std::string engine, std::vector<std::pair<std::string, State>> models)
      : engine_(std::move(engine)), models_(std::move(models)) {}

  std::string engine() const override { return engine_; }
  std::vector<std::string> locales() const override {
    std::vector<std::string> locales;
    for (const auto& [locale, state] : models_) locales.push_back(locale);
    return locales;
  }
  // The spelling is compared exactly and the first match wins. Asking for "en-IN" where the list
  // says "en_IN" gives `unsupported`, so a caller has to pass the locale as the recogniser itself
  // spells it.
  Task<State> modelState(std::string locale) const override {
    for (const auto& [known, state] : models_) {
      if (known == locale) co_return state;
    }
    co_return State::unsupported;
  }
  Task<> fetchModel(std::string) override {
    // The new state goes to the first model whatever locale is asked for, so the list must not be
    // empty. It is set before the failure is thrown, which lets a download fail and still leave
    // the model installed.
    models_[0].second = fetched;
    if (failure) std::rethrow_exception(failure);
    co_return;
  }
  std::unique_ptr<SpeechListener> listen(const std::string&) const override { return nullptr; }

  State fetched = State::installed;
  std::exception_ptr failure;

 private:
  const std::string engine_;
  std::vector<std::pair<std::string, State>> models_;
};

}  // namespace

TEST(RecognitionSupport, TakesTheBestRecogniserForEachLanguage) {
  const SpeechRecognisers recognisers = {
      std::make_shared<Recogniser>(
          "legacy",
          std::vector<std::pair<std::string, State>>{
              {"en_IN", State::installed}, {"de-DE", State::supported}, {"fr-FR", State::installed}}),
      std::make_shared<Recogniser>(
          "dictation",
          std::vector<std::pair<std::string, State>>{
              {"en-in", State::installed}, {"hi-IN", State::supported}, {"fr_FR", State::unsupported}}),
      std::make_shared<Recogniser>(
          "analyzer",
          std::vector<std::pair<std::string, State>>{
              {"en-IN", State::downloading}, {"hi-IN", State::unsupported}, {"EN_in", State::installed}})};
  std::string listed;
  for (const auto& choice : await(Support::localeChoices(recognisers))) {
    listed += choice.id + " " + choice.engine + (choice.installed ? "\n" : ", to be fetched\n");
  }
  // For Indian English the later engine wins, through its installed `EN_in` and not its
  // downloading `en-IN`; the id gets a hyphen but keeps its case. An unsupported entry does not
  // displace an earlier engine, as fr-FR and hi-IN show. The legacy engine's de-DE is merely
  // supported, yet is listed as needing no download, unlike hi-IN of the dictation engine.
  EXPECT_EQ(listed, "EN-in analyzer\nde-DE legacy\nfr-FR legacy\nhi-IN dictation, to be fetched\n");
  EXPECT_EQ(await(Support::choice(recognisers, "en-IN"))->engine, "analyzer");
  // Another region of the same language is no substitute: en-IN is there, but en-US gets no
  // choice.
  EXPECT_FALSE(await(Support::choice(recognisers, "en-US")));
}

TEST(RecognitionSupport, FetchesWhatIsMissing) {
  const auto prepared = [](State before, bool download, State fetched,
                           std::exception_ptr failure = nullptr) -> std::string {
    const auto recogniser = std::make_shared<Recogniser>(
        "dictation", std::vector<std::pair<std::string, State>>{{"hi-IN", before}});
    recogniser->fetched = fetched;
    recogniser->failure = std::move(failure);
    try {
      await(Support::prepareModel({.id = "hi-IN", .recogniser = recogniser}, download, [] {}));
      return "ready";
    } catch (const NativeSpeechFailure& refused) {
      return refused.code();
    }
  };
  const auto offline = std::make_exception_ptr(std::runtime_error("offline"));
  const auto full = std::make_exception_ptr(NativeSpeechFailure::languageModelLimit());
  // A download would leave this model unsupported, so "ready" shows that none was begun. In the
  // next case a download would have installed the model, yet an unsupported language is refused
  // first.
  EXPECT_EQ(prepared(State::installed, false, State::unsupported), "ready");
  EXPECT_EQ(prepared(State::unsupported, true, State::installed), "DICTATION_UNAVAILABLE");
  EXPECT_EQ(prepared(State::downloading, false, State::installed), "LANGUAGE_MODEL_REQUIRED");
  EXPECT_EQ(prepared(State::supported, true, State::installed), "ready");
  // The state after the download decides, not the exception: the model is installed, so the error
  // is passed over.
  EXPECT_EQ(prepared(State::supported, true, State::installed, offline), "ready");
  EXPECT_EQ(prepared(State::supported, true, State::supported), "LANGUAGE_MODEL_DOWNLOAD_FAILED");
  EXPECT_EQ(prepared(State::supported, true, State::supported, offline), "LANGUAGE_MODEL_DOWNLOAD_FAILED");
  // If the model is still missing, a speech failure keeps its own code, while a plain error
  // becomes the general download failure. A language that turns out unsupported outranks both, as
  // the last case shows.
  EXPECT_EQ(prepared(State::supported, true, State::supported, full), "LANGUAGE_MODEL_LIMIT");
  EXPECT_EQ(prepared(State::supported, true, State::unsupported, full), "DICTATION_UNAVAILABLE");
}
