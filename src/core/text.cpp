#include "core/text.h"

#include <unicode/brkiter.h>
#include <unicode/regex.h>
#include <unicode/unistr.h>

#include <memory>
#include <stdexcept>

namespace velmor {
namespace {

icu::UnicodeString unicode(std::string_view text) {
  return icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
}

void require(UErrorCode status) {
  if (U_FAILURE(status)) throw std::runtime_error(u_errorName(status));
}

}  // namespace

std::size_t characterCount(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> characters(
      icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
  require(status);
  const auto all = unicode(text);
  characters->setText(all);
  std::size_t count = 0;
  while (characters->next() != icu::BreakIterator::DONE) ++count;
  return count;
}

bool matches(std::string_view text, const char* pattern) {
  UErrorCode status = U_ZERO_ERROR;
  UParseError place;
  const bool matched =
      icu::RegexPattern::matches(icu::UnicodeString::fromUTF8(pattern), unicode(text), place, status) != 0;
  require(status);
  return matched;
}

std::string trimmed(std::string_view text) {
  auto all = unicode(text);
  std::int32_t start = 0;
  std::int32_t end = all.length();
  while (start < end && u_isUWhiteSpace(all.charAt(start))) ++start;
  while (start < end && u_isUWhiteSpace(all.charAt(end - 1))) --end;
  std::string result;
  all.tempSubStringBetween(start, end).toUTF8String(result);
  return result;
}

}  // namespace velmor
