#include "bridge/shell_plugins.h"
#include "core/desktop_failure.h"
#include "speech/speech_failure.h"

namespace velmor {

void addSpeechPlugin(Plugins& plugins, NativeSpeechService& speech) {
  plugins.addOthers("VelmorSpeech", [&speech](PageCall call) -> Task<Json> {
    try {
      co_return co_await speech.handle(std::move(call.method), std::move(call.options), call.session);
    } catch (const NativeSpeechFailure& failure) {
      throw DesktopFailure::coded(failure.code(), failure.text());
    }
  });
}

}  // namespace velmor
