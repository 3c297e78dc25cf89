#include "platform/pdf.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "platform/program.h"

namespace velmor {
namespace {

/// For "-" they would read a large document byte by byte.
constexpr auto kInput = "/dev/stdin";

/// What the last line of this name says: those before it repeat what the document says of itself.
std::string_view valueIn(std::string_view description, std::string_view name) {
  const auto line = description.rfind(name);
  if (line == std::string_view::npos) return {};
  const auto rest = description.substr(line + name.size());
  return rest.substr(std::min(rest.find_first_not_of(' '), rest.size()));
}

/// 0 also when nobody can find the first page, which has no size then: a viewer would show nothing.
int pagesIn(const ProgramResult& result) {
  const auto description = "\n" + result.output;
  if (result.exitCode != 0 || valueIn(description, "\nPage size:").starts_with("0 x 0 ")) return 0;
  const auto number = valueIn(description, "\nPages:");
  int pages = 0;
  std::from_chars(number.data(), number.data() + number.size(), pages);
  return pages;
}

}  // namespace

Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram({.command = {"pdfinfo", kInput}, .input = std::move(bytes)});
  co_return pagesIn(result) > 0 || result.errors.find("Incorrect password") != std::string::npos;
}

Task<int> pdfPageCount(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram({.command = {"pdfinfo", kInput}, .input = std::move(bytes)});
  co_return pagesIn(result);
}

Task<std::string> pdfFirstPageText(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram(
      {.command = {"pdftotext", "-f", "1", "-l", "1", "-enc", "UTF-8", "-nopgbrk", kInput, "-"},
       .input = std::move(bytes)});
  co_return result.exitCode == 0 ? result.output : std::string();
}

}  // namespace velmor
