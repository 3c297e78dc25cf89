#include "platform/pdf.h"

#include <charconv>
#include <string_view>

#include "platform/program.h"

namespace velmor {
namespace {

/// For "-" they would read a large document byte by byte.
constexpr auto kInput = "/dev/stdin";

/// The last line of that name: those before it repeat what the document says of itself.
int pagesIn(std::string_view description) {
  constexpr std::string_view kName = "\nPages:";
  const auto name = description.rfind(kName);
  if (name == std::string_view::npos) return 0;
  const auto number = description.find_first_not_of(' ', name + kName.size());
  if (number == std::string_view::npos) return 0;
  int pages = 0;
  std::from_chars(description.data() + number, description.data() + description.size(), pages);
  return pages;
}

}  // namespace

Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram({.command = {"pdfinfo", kInput}, .input = std::move(bytes)});
  co_return result.exitCode == 0 || result.errors.find("Incorrect password") != std::string::npos;
}

Task<int> pdfPageCount(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram({.command = {"pdfinfo", kInput}, .input = std::move(bytes)});
  co_return result.exitCode == 0 ? pagesIn("\n" + result.output) : 0;
}

Task<std::string> pdfFirstPageText(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram(
      {.command = {"pdftotext", "-f", "1", "-l", "1", "-enc", "UTF-8", "-nopgbrk", kInput, "-"},
       .input = std::move(bytes)});
  co_return result.exitCode == 0 ? result.output : std::string();
}

}  // namespace velmor
