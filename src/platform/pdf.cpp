#include "platform/pdf.h"

#include "platform/program.h"

namespace velmor {

Task<bool> opensAsPdf(std::shared_ptr<const Bytes> bytes) {
  const auto result = co_await runProgram({.command = {"pdfinfo", "-"}, .input = std::move(bytes)});
  co_return result.exitCode == 0 || result.errors.find("Incorrect password") != std::string::npos;
}

}  // namespace velmor
