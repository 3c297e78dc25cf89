#pragma once

#include <optional>
#include <string>

#include "core/failure.h"

namespace velmor {

/// The failure of everything the page can ask for. Only `coded` carries a code that the page compares.
class DesktopFailure : public Failure {
 public:
  enum class Kind { manual, coded, invalidInput, unsupported, cancelled, timeout };

  static DesktopFailure manual(const char* message);
  static DesktopFailure manual(char* message) = delete;  // A library's is none of these.
  /// One that is not written in the code may hold something from outside, which no log is told.
  static DesktopFailure manual(std::string message);
  static DesktopFailure coded(std::string code, std::string message);
  static DesktopFailure invalidInput();
  static DesktopFailure unsupported();
  static DesktopFailure cancelled();
  static DesktopFailure timeout();

  Kind kind() const { return kind_; }
  const std::string& code() const { return code_; }

 private:
  DesktopFailure(Kind kind, std::string text) : Failure(std::move(text)), kind_(kind) {}
  DesktopFailure(Kind kind, std::string text, std::string cause, std::string code = {})
      : Failure(std::move(text), std::move(cause)), kind_(kind), code_(std::move(code)) {}
  Kind kind_;
  std::string code_;
};

}  // namespace velmor
