/*
 * Wires up the speech parts: one recogniser, the synthesizer and the service that uses them. The
 * service is handed references to the recogniser list and the synthesizer, so it relies on the
 * members being initialised in the header's order.
 */
#include "speech/speech.h"

#include <utility>

#include "speech/pocketsphinx_recogniser.h"

namespace velmor {

Speech::Speech(const NativeAuthSessionFence& fence, std::string applicationId, std::function<bool()> isActive,
               Clock& clock)
    : recognisers{std::make_shared<PocketsphinxRecogniser>()},
      synthesizer(clock),
      service({.fence = fence,
               .recognisers = recognisers,
               .microphoneAccess = Microphone::isAllowed,
               .microphone = [&clock] { return std::make_unique<Microphone>(clock); },
               .synthesizer = synthesizer,
               .applicationId = std::move(applicationId),
               .isActive = std::move(isActive),
               .clock = clock}) {}

}  // namespace velmor
