#pragma once

#include <optional>
#include <string>
#include <vector>

#include "auth/session_fence.h"
#include "core/json.h"

namespace velmor {

/// A piece of text to read aloud.
struct NativeSpeechSegment {
  std::string id;
  std::string text;
  double pauseMs = 0;
  double rateMultiplier = 1;
  double pitchMultiplier = 1;
};

/// Reads the options of the page's voice controls, and holds a step to the session and the dictation it began
/// in. All throw `NativeSpeechFailure`.
namespace NativeSpeechValidation {

/// Takes the texts out of the options.
std::vector<NativeSpeechSegment> segments(Json& options);
/// With hyphens; "en-IN" when the options name none.
std::string locale(const Json& options);
std::string identifier(const Json& options, const char* key);
double number(const Json& options, const char* key, double defaultValue, double minimum, double maximum);
std::string normalizedLocale(std::string identifier);

void ensureCurrent(const SessionGuard& session);
/// Throws `Cancelled` unless `epoch` is the current one and the work is still wanted.
void ensureCurrent(const SessionGuard& session, const std::string& epoch,
                   const std::optional<std::string>& current, bool active);

}  // namespace NativeSpeechValidation
}  // namespace velmor
