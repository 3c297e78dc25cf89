/*
 * Pairs each way the voice controls can fail with a code for the page and a sentence for the user.
 * Some codes are shared: APP_INACTIVE, MICROPHONE_UNAVAILABLE and VOICE_UNAVAILABLE each have two
 * sentences, so only the message tells those cases apart. A last function turns a caught exception
 * of unknown type into one of these failures.
 */
#include "speech/speech_failure.h"

namespace velmor {

using F = NativeSpeechFailure;

F F::accountChanged() {
  return {"ACCOUNT_CHANGED", "The active account changed. Open voice controls again."};
}
F F::dictationUnavailable() {
  return {"DICTATION_UNAVAILABLE", "On-device dictation is not available for this language on this device."};
}
F F::invalidInput() { return {"INVALID_INPUT", "This voice request is invalid."}; }
F F::languageModelRequired() {
  return {"LANGUAGE_MODEL_REQUIRED", "Download this language to use on-device dictation."};
}
F F::languageModelDownloadFailed() {
  return {"LANGUAGE_MODEL_DOWNLOAD_FAILED",
          "The dictation language could not be downloaded. Check your connection and available storage, then "
          "try again."};
}
F F::languageModelLimit() {
  return {"LANGUAGE_MODEL_LIMIT",
          "This device has reached its dictation language limit. Choose a prepared language or manage "
          "downloaded languages in Settings."};
}

F F::appInactiveForDictation() { return {"APP_INACTIVE", "Open Velmor.Law to start dictation."}; }
F F::appInactiveForReadout() {
  return {"APP_INACTIVE", "The answer is ready. Choose Read aloud when you return."};
}
F F::audioFormatUnavailable() {
  return {"AUDIO_FORMAT_UNAVAILABLE", "This microphone could not be prepared for dictation."};
}
F F::audioProcessingBusy() {
  return {"AUDIO_PROCESSING_BUSY",
          "Dictation could not keep up with the microphone. Your text has been kept; please try again."};
}
F F::dictationFailed() {
  return {"DICTATION_FAILED", "Dictation stopped unexpectedly. Your text has been kept."};
}
F F::microphoneDenied() {
  return {"MICROPHONE_DENIED", "Allow microphone access in your system's settings to dictate a question."};
}
F F::microphoneMissing() { return {"MICROPHONE_UNAVAILABLE", "No microphone is available."}; }
F F::microphoneNotStarted() {
  return {"MICROPHONE_UNAVAILABLE", "The microphone could not start. Please try again."};
}
F F::speechTooLong() {
  return {"SPEECH_TOO_LONG", "This answer is too long to read in one request. Read a section at a time."};
}
F F::voiceNotOffered() { return {"VOICE_UNAVAILABLE", "Choose an available readout voice."}; }
F F::voiceUnavailable() { return {"VOICE_UNAVAILABLE", "No readout voice is available for this language."}; }

// Rethrows the exception so that the catch clauses can sort it by type. The pointer must not be
// null. A microphoneMissing comes back with its own code, while a std::runtime_error is replaced
// by `otherwise`.
F F::from(const std::exception_ptr& failure, const F& otherwise) {
  try {
    std::rethrow_exception(failure);
  } catch (const F& ours) {
    // Returned by value, because the exception object may be gone once the handler ends.
    return ours;
  } catch (...) {
    // Also reached by thrown values that do not derive from std::exception. Their details are
    // dropped.
    return otherwise;
  }
}

}  // namespace velmor
