#pragma once

#include <optional>
#include <string>
#include <vector>

#include "speech/speech_recogniser.h"

namespace velmor {

/// A stretch of a transcript, under an id that stays when its text changes.
struct NativeSpeechDictationPhrase {
  std::string id;
  std::string text;
  bool isFinal = false;
};

/// Keeps what was heard in order of time. A newer text replaces what it overlaps, but nothing that may still
/// change replaces a final one.
class NativeSpeechTranscriptRanges {
 public:
  /// Gives the whole transcript.
  std::string update(const RecognisedText& heard, const std::string& locale);
  std::string text(const std::string& locale) const;
  std::vector<NativeSpeechDictationPhrase> phrases() const;

  /// The same for the same instant, in whatever fraction it is written.
  static std::optional<std::string> pieceIdentifier(const SpeechTime& start);

 private:
  struct Piece {
    std::string id;
    double start, end;
    std::string text;
    bool isFinal;
  };
  std::vector<Piece> pieces_;
};

}  // namespace velmor
