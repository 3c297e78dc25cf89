#include "bridge/shell_plugins.h"
#include "core/desktop_failure.h"
#include "speech/speech_failure.h"

namespace velmor {
namespace {

struct SpeechPlugin {
  NativeSpeechService& speech;

  Task<Json> ask(PageCall call) {
    try {
      co_return co_await speech.handle(std::move(call.method), std::move(call.options), call.session);
    } catch (const NativeSpeechFailure& failure) {
      throw DesktopFailure::coded(failure.code(), failure.text());
    }
  }
};

}  // namespace

void addSpeechPlugin(Plugins& plugins, NativeSpeechService& speech) {
  plugins.add("VelmorSpeech", SpeechPlugin{speech},
              {{"capabilities", &SpeechPlugin::ask},
               {"prepareDictation", &SpeechPlugin::ask},
               {"startDictation", &SpeechPlugin::ask},
               {"finishDictation", &SpeechPlugin::ask},
               {"cancelDictation", &SpeechPlugin::ask},
               {"speak", &SpeechPlugin::ask},
               {"pause", &SpeechPlugin::ask},
               {"resume", &SpeechPlugin::ask},
               {"stop", &SpeechPlugin::ask},
               {"getState", &SpeechPlugin::ask},
               {"addListener", &SpeechPlugin::ask},
               {"removeListener", &SpeechPlugin::ask},
               {"removeAllListeners", &SpeechPlugin::ask}});
}

}  // namespace velmor
