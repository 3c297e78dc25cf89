/*
 * Answers questions about UTF-8 text and reshapes it, with ICU for whatever needs Unicode rules.
 * ICU reports errors in a status, which `require` turns into an exception after the call. Some
 * functions copy the text to UTF-16 first, so positions there count UTF-16 units; others walk the
 * caller's bytes, so positions there are byte offsets. Those that return a `string_view` point
 * into the caller's text, which has to outlive the result.
 */
#include "core/text.h"

#include <unicode/brkiter.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/regex.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace velmor {
namespace {

// ICU's warnings are not failures, so only real errors throw.
void require(UErrorCode status) {
  if (U_FAILURE(status)) throw std::runtime_error(std::string("ICU: ") + u_errorName(status));
}

// Makes a UTF-16 copy, in which broken bytes become U+FFFD.
icu::UnicodeString unicode(std::string_view text) {
  return icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
}

icu::StringPiece piece(std::string_view text) {
  return {text.data(), static_cast<std::int32_t>(text.size())};
}

/// Calls `test` with each code point until one passes; a broken byte sequence counts as a negative one.
template <class Test>
bool anyCodePoint(std::string_view text, Test test) {
  const auto size = static_cast<std::int32_t>(text.size());
  UChar32 point = 0;
  // The loop has no step of its own: `U8_NEXT` moves `i` past the sequence it read, a broken one
  // included.
  for (std::int32_t i = 0; i < size;) {
    U8_NEXT(text.data(), i, size, point);  // NOLINT(bugprone-inc-dec-in-conditions): inside the macro
    if (test(point)) return true;
  }
  return false;
}

std::unique_ptr<icu::BreakIterator> characterBreaks() {
  UErrorCode status = U_ZERO_ERROR;
  // The smart pointer owns the iterator before the status is looked at, so a throw doesn't leak
  // it.
  std::unique_ptr<icu::BreakIterator> characters(
      icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
  require(status);
  return characters;
}

using Utf8 = std::unique_ptr<UText, decltype(&utext_close)>;

/// Positions in it count bytes.
Utf8 utf8(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  // Opens a window on the caller's bytes without copying them. ICU allocates it because of the
  // first `nullptr`, and `utext_close` frees it.
  Utf8 all(utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &status),
           &utext_close);
  require(status);
  return all;
}

std::unique_ptr<icu::BreakIterator> characterBreaks(UText* text) {
  UErrorCode status = U_ZERO_ERROR;
  auto characters = characterBreaks();
  characters->setText(text, status);
  require(status);
  return characters;
}

const icu::Normalizer2& formC() {
  UErrorCode status = U_ZERO_ERROR;
  const auto* form = icu::Normalizer2::getNFCInstance(status);
  require(status);
  return *form;
}

}  // namespace

bool isUtf8(std::string_view text) {
  return !anyCodePoint(text, [](UChar32 point) { return point < 0; });
}

std::size_t characterCount(std::string_view text) {
  const auto characters = characterBreaks();
  const auto all = unicode(text);
  // The iterator refers to this string instead of copying it, so the string needs a name that
  // lives through the loop.
  characters->setText(all);
  std::size_t count = 0;
  while (characters->next() != icu::BreakIterator::DONE) ++count;
  return count;
}

bool isLongerThan(std::string_view text, std::size_t characters) {
  // A character takes at least one byte, so a text with no more bytes than the limit is settled
  // without ICU. "añb" has 4 bytes: with a limit of 3 the first test passes, but its first three
  // characters are the whole text, so it isn't longer.
  return text.size() > characters && firstCharacters(text, characters).size() < text.size();
}

std::string_view firstCharacters(std::string_view text, std::size_t count) {
  if (text.size() <= count) return text;
  const auto all = utf8(text);
  const auto characters = characterBreaks(all.get());
  std::int32_t end = 0;
  // Each step gives the byte offset after one more character. For "añb" and a count of 2 the
  // offsets are 1 and 3, so "añ" is returned. `DONE` is negative and has to be caught before the
  // cast below.
  for (std::size_t i = 0; i < count && end != icu::BreakIterator::DONE; ++i) end = characters->next();
  return end == icu::BreakIterator::DONE ? text : text.substr(0, static_cast<std::size_t>(end));
}

bool containsControlCharacters(std::string_view text) {
  return anyCodePoint(text, [](UChar32 point) {
    // Format characters include the zero-width joiner, so an emoji joined from several also
    // counts. Broken bytes don't; `isUtf8` finds those.
    return point >= 0 && (U_GET_GC_MASK(point) & (U_GC_CC_MASK | U_GC_CF_MASK)) != 0;
  });
}

bool isComposed(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  const bool is = formC().isNormalizedUTF8(piece(text), status) != 0;
  require(status);
  return is;
}

std::string composed(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  // "e" followed by U+0301, 3 bytes, comes out as U+00E9, 2 bytes.
  formC().normalizeUTF8(0, piece(text), sink, nullptr, status);
  require(status);
  return result;
}

std::string caseFolded(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  // Folding can change the length: "Straße" and "STRASSE" both give "strasse". It doesn't compose
  // accents, so a caller that wants that too calls `composed` first.
  icu::CaseMap::utf8Fold(U_FOLD_CASE_DEFAULT, piece(text), sink, nullptr, status);
  require(status);
  return result;
}

std::string lowerCased(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  // Unlike folding this keeps "ß", so it doesn't make "Straße" and "STRASSE" equal.
  icu::CaseMap::utf8ToLower("", 0, piece(text), sink, nullptr, status);
  require(status);
  return result;
}

std::string asciiLowerCased(std::string_view text) {
  std::string result(text);
  std::ranges::transform(result, result.begin(),
                         [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; });
  return result;
}

std::string readableName(std::string_view name) {
  // Capitals inside a word are lost here: "userID" becomes "Userid".
  auto readable = asciiLowerCased(name);
  std::ranges::replace(readable, '_', ' ');
  for (std::size_t at = 0; at < readable.size(); ++at) {
    char& letter = readable[at];
    const bool begins = at == 0 || readable[at - 1] == ' ';
    if (begins && letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
  }
  return readable;
}

bool matches(std::string_view text, const char* pattern) {
  UErrorCode status = U_ZERO_ERROR;
  UParseError place;
  const bool matched =
      icu::RegexPattern::matches(icu::UnicodeString::fromUTF8(pattern), unicode(text), place, status) != 0;
  // A pattern that ICU can't compile throws here; it doesn't count as a mismatch.
  require(status);
  return matched;
}

std::string replaced(std::string_view text, const char* pattern, const char* replacement) {
  UErrorCode status = U_ZERO_ERROR;
  const auto all = unicode(text);
  // The matcher refers to `all` without copying it. In the replacement, a dollar sign refers to a
  // group and a backslash escapes.
  icu::RegexMatcher matcher(icu::UnicodeString::fromUTF8(pattern), all, 0, status);
  require(status);
  const auto changed = matcher.replaceAll(icu::UnicodeString::fromUTF8(replacement), status);
  require(status);
  std::string result;
  changed.toUTF8String(result);
  return result;
}

std::string_view beginning(std::string_view text, std::size_t maximumBytes) {
  const auto all = utf8(text);
  const auto characters = characterBreaks(all.get());
  std::size_t end = 0;
  for (auto next = characters->next(); next != icu::BreakIterator::DONE; next = characters->next()) {
    // `end` stays at the last boundary that fitted. With 2 bytes allowed, "añb" has boundaries at
    // 1 and 3, so "a" is returned; when even the first character is too long, the result is empty.
    if (static_cast<std::size_t>(next) > maximumBytes) break;
    end = static_cast<std::size_t>(next);
  }
  return text.substr(0, end);
}

std::string trimmed(std::string_view text) {
  // Looking at single UTF-16 units is enough, since no white space character needs a surrogate
  // pair.
  auto all = unicode(text);
  std::int32_t start = 0;
  std::int32_t end = all.length();
  while (start < end && u_isUWhiteSpace(all.charAt(start))) ++start;
  while (start < end && u_isUWhiteSpace(all.charAt(end - 1))) --end;
  std::string result;
  all.tempSubStringBetween(start, end).toUTF8String(result);
  return result;
}

std::string singleSpaced(std::string_view text) {
  const auto size = static_cast<std::int32_t>(text.size());
  std::string result;
  result.reserve(text.size());
  bool afterSpace = false;
  UChar32 point = 0;
  for (std::int32_t i = 0; i < size;) {
    const auto start = i;
    U8_NEXT(text.data(), i, size, point);  // NOLINT(bugprone-inc-dec-in-conditions): inside the macro
    if (u_isUWhiteSpace(point)) {
      afterSpace = true;
      continue;
    }
    // A space is written only once something follows it, so " a  b " gives "a b" with nothing at
    // the ends.
    if (afterSpace && !result.empty()) result += ' ';
    afterSpace = false;
    result.append(text, static_cast<std::size_t>(start), static_cast<std::size_t>(i - start));
  }
  return result;
}

std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  std::size_t start = 0;
  for (auto end = text.find(separator); end != std::string_view::npos; end = text.find(separator, start)) {
    pieces.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  // The rest is always a piece, even an empty one: "a,,b" gives three pieces, "a," gives two and
  // an empty text gives one.
  pieces.push_back(text.substr(start));
  return pieces;
}

}  // namespace velmor
