/*
 * Holds the recognisers, the voice and the service together for one lifetime.
 */
#pragma once

#include <functional>
#include <string>

#include "auth/session_fence.h"
#include "core/clock.h"
#include "speech/flite_synthesizer.h"
#include "speech/speech_recogniser.h"
#include "speech/speech_service.h"

namespace velmor {

/// The program listens and reads aloud.
struct Speech {
  Speech(const NativeAuthSessionFence& fence, std::string applicationId, std::function<bool()> isActive,
         Clock& clock);

  // Stands before the service, which keeps a reference to this list and must go first.
  SpeechRecognisers recognisers;
  FliteSynthesizer synthesizer;
  NativeSpeechService service;
};

}  // namespace velmor
