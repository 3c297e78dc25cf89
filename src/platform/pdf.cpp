#include "platform/pdf.h"

#include <chrono>

#include "platform/program.h"

namespace velmor {
namespace {

constexpr std::chrono::minutes kTimeLimit{1};  // The largest documents take 20 seconds on a busy computer.

}  // namespace

Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes) {
  const auto result =
      co_await runProgram({.command = {"pdfinfo", "-"}, .input = std::move(bytes), .timeLimit = kTimeLimit});
  co_return result.exitCode == 0 || result.errors.find("Incorrect password") != std::string::npos;
}

}  // namespace velmor
