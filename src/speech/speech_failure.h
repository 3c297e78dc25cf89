/*
 * Declares an exception that carries a code for the page beside the message it hands to its base
 * class. Callers get one from a named function, which keeps each code with its wording.
 */
#pragma once

#include <exception>
#include <string>
#include <utility>

#include "core/failure.h"

namespace velmor {

/// Why the page's voice controls failed. The page tells the cases apart by their code.
class NativeSpeechFailure : public Failure {
 public:
  static NativeSpeechFailure accountChanged();
  static NativeSpeechFailure dictationUnavailable();
  static NativeSpeechFailure invalidInput();
  static NativeSpeechFailure languageModelRequired();
  static NativeSpeechFailure languageModelDownloadFailed();
  static NativeSpeechFailure languageModelLimit();

  static NativeSpeechFailure appInactiveForDictation();
  static NativeSpeechFailure appInactiveForReadout();
  static NativeSpeechFailure audioFormatUnavailable();
  static NativeSpeechFailure audioProcessingBusy();
  static NativeSpeechFailure dictationFailed();
  static NativeSpeechFailure microphoneDenied();
  static NativeSpeechFailure microphoneMissing();
  static NativeSpeechFailure microphoneNotStarted();
  static NativeSpeechFailure speechTooLong();
  static NativeSpeechFailure voiceNotOffered();
  static NativeSpeechFailure voiceUnavailable();

  /// The failure itself if it is one of these.
  static NativeSpeechFailure from(const std::exception_ptr& failure, const NativeSpeechFailure& otherwise);

  // Refers into this object, so copy the code if it must outlast the failure.
  const std::string& code() const { return code_; }

 private:
  // Private, so a new kind of failure needs a named function above, and no caller can make up a
  // code of its own.
  NativeSpeechFailure(std::string code, std::string message)
      : Failure(std::move(message)), code_(std::move(code)) {}
  std::string code_;
};

}  // namespace velmor
