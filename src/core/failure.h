#pragma once

#include <exception>
#include <string>
#include <utility>

#include "core/cause.h"

namespace velmor {

/// A failure whose text a user may see. Each area has one type of its own.
class Failure : public std::exception, public Traceable {
 public:
  explicit Failure(std::string text) : text_(std::move(text)), cause_(text_) {}
  /// For a text that holds something from outside.
  Failure(std::string text, std::string cause) : text_(std::move(text)), cause_(std::move(cause)) {}
  const std::string& text() const { return text_; }
  const char* what() const noexcept override { return text_.c_str(); }
  std::string cause() const override { return cause_; }

 private:
  std::string text_, cause_;
};

/// The text of any failure for a person to read; `otherwise` for one that has no text of ours.
std::string userText(const std::exception_ptr& failure, const std::string& otherwise);

}  // namespace velmor
