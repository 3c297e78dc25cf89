/*
 * Checks what the page sends before the voice controls act on it, and turns it into plain values.
 * Malformed options throw `invalidInput`; a text too long in total and a session that is over have
 * failures of their own. The helpers for ids, numbers and locales also serve callers that read
 * single options.
 */
#include "speech/speech_validation.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "core/task.h"
#include "core/text.h"
#include "speech/speech_failure.h"

namespace velmor {
namespace {

constexpr std::size_t kMostSegments = 4000;
constexpr std::size_t kLongestText = 16'000;
// Reached well before the other two limits together: 62 segments of 16,000 units make 992,000 and
// pass, while 63 make 1,008,000 and fail.
constexpr std::size_t kLongestRequest = 1'000'000;

constexpr auto kSegmentKinds = std::to_array<std::string_view>(
    {"heading", "paragraph", "listItem", "quote", "tableRow", "code", "text"});

void require(bool valid) {
  if (!valid) throw NativeSpeechFailure::invalidInput();
}

/// In the units that the page counts: characters beyond the first 65,536 take two.
std::size_t utf16Length(std::string_view text) {
  std::size_t length = 0;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    // Counts every byte that does not continue a character. "é" (C3 A9) gives 1.
    length += (byte & 0xC0U) != 0x80U ? 1 : 0;
    // A first byte from F0 on starts a four-byte character, which takes a second unit: F0 9F 98 80
    // gives 2.
    length += byte >= 0xF0U ? 1 : 0;
  }
  return length;
}

}  // namespace

// Moves the texts out of `options`, so the caller must not read them there afterwards, even if a
// later segment throws.
std::vector<NativeSpeechSegment> NativeSpeechValidation::segments(Json& options) {
  const auto list = options.find("segments");
  require(list != options.end() && list->is_array() && !list->empty() && list->size() <= kMostSegments);
  require(std::ranges::all_of(*list, [](const Json& each) { return each.is_object(); }));

  std::vector<NativeSpeechSegment> segments;
  std::unordered_set<std::string> known;
  std::size_t total = 0;
  for (Json& each : *list) {
    auto id = identifier(each, "id");
    // Insertion fails for an id seen before, so duplicates are refused.
    require(known.insert(id).second);
    const auto kind = optionalText(each, "kind");
    require(kind && std::ranges::find(kSegmentKinds, *kind) != kSegmentKinds.end());
    const auto found = each.find("text");
    require(found != each.end() && found->is_string());
    auto text = std::move(found->get_ref<std::string&>());
    const auto length = utf16Length(text);
    // The length is in UTF-16 units, and a text of nothing but blanks is refused.
    require(length <= kLongestText && !trimmed(text).empty());
    total += length;
    // Checked as the sum grows, so an overlong request stops at the segment that crosses the
    // limit.
    if (total > kLongestRequest) throw NativeSpeechFailure::speechTooLong();
    segments.push_back({.id = std::move(id),
                        .text = std::move(text),
                        .pauseMs = number(each, "pauseMs", 0, 0, 5000),
                        .rateMultiplier = number(each, "rateMultiplier", 1, 0.5, 2),
                        .pitchMultiplier = number(each, "pitchMultiplier", 1, 0.5, 2)});
  }
  return segments;
}

std::string NativeSpeechValidation::locale(const Json& options) {
  auto locale = optionalText(options, "locale").value_or("en-IN");
  // The size is tested first, so the pattern only runs on short input. "en_IN" passes and is
  // returned as "en-IN".
  require(locale.size() <= 64 && matches(locale, "[A-Za-z]{2,3}(?:[-_][A-Za-z0-9]{2,8})*"));
  return normalizedLocale(std::move(locale));
}

std::string NativeSpeechValidation::identifier(const Json& options, const char* key) {
  auto text = optionalText(options, key);
  // The limit is in bytes, so fewer than 512 characters fit if some are not ASCII.
  require(text && !text->empty() && text->size() <= 512 && !containsControlCharacters(*text));
  return *std::move(text);
}

double NativeSpeechValidation::number(const Json& options, const char* key, double defaultValue,
                                      double minimum, double maximum) {
  const auto found = options.find(key);
  // Only a missing key gives the default. A null or a string under the key is refused.
  if (found == options.end()) return defaultValue;
  require(found->is_number());
  const auto value = found->get<double>();
  // Both bounds are allowed. NaN fails either comparison and is refused too.
  require(value >= minimum && value <= maximum);
  return value;
}

std::string NativeSpeechValidation::normalizedLocale(std::string identifier) {
  std::ranges::replace(identifier, '_', '-');
  return identifier;
}

void NativeSpeechValidation::ensureCurrent(const SessionGuard& session) {
  if (!session.fence.isCurrent(session.authorization)) throw NativeSpeechFailure::accountChanged();
}

void NativeSpeechValidation::ensureCurrent(const SessionGuard& session, const std::string& epoch,
                                           const std::optional<std::string>& current, bool active) {
  ensureCurrent(session);
  // An empty `current` differs from every epoch, so work whose run has ended is cancelled. The
  // session is checked first, so a changed account is reported as such and not as a cancellation.
  if (current != epoch || !active) throw Cancelled();
}

}  // namespace velmor
