#include "bridge/shell_plugins.h"
#include "core/desktop_failure.h"
#include "speech/speech_failure.h"

namespace velmor {
namespace {

using Voice = NativeSpeechService;

struct SpeechPlugin {
  Voice& speech;

  Task<Json> answer(PluginMethod<SpeechPlugin> method, PageCall call) {
    try {
      speech.serve(call.session);
      co_return co_await (this->*method)(std::move(call));
    } catch (const NativeSpeechFailure& failure) {
      throw DesktopFailure::coded(failure.code(), failure.text());
    }
  }

  template <auto Method>
  Task<Json> ask(PageCall call) {
    co_return co_await (speech.*Method)(std::move(call.options), call.session);
  }

  /// The page hears of dictation and playback whether it asks to or not.
  Task<Json> refuse(PageCall) {
    throw NativeSpeechFailure::invalidInput();
    co_return {};  // Makes it a task.
  }
};

}  // namespace

void addSpeechPlugin(Plugins& plugins, NativeSpeechService& speech) {
  plugins.add("VelmorSpeech", SpeechPlugin{speech},
              {{"capabilities", &SpeechPlugin::ask<&Voice::capabilities>},
               {"prepareDictation", &SpeechPlugin::ask<&Voice::prepareDictation>},
               {"startDictation", &SpeechPlugin::ask<&Voice::startDictation>},
               {"finishDictation", &SpeechPlugin::ask<&Voice::finishDictation>},
               {"cancelDictation", &SpeechPlugin::ask<&Voice::cancelDictation>},
               {"speak", &SpeechPlugin::ask<&Voice::speak>},
               {"pause", &SpeechPlugin::ask<&Voice::pause>},
               {"resume", &SpeechPlugin::ask<&Voice::resume>},
               {"stop", &SpeechPlugin::ask<&Voice::stop>},
               {"getState", &SpeechPlugin::ask<&Voice::getState>},
               {"addListener", &SpeechPlugin::refuse},
               {"removeListener", &SpeechPlugin::refuse},
               {"removeAllListeners", &SpeechPlugin::refuse}});
}

}  // namespace velmor
