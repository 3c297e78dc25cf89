#pragma once

#include <exception>
#include <string>
#include <utility>

namespace velmor {

/// A failure whose text a user may see. Each area has one type of its own.
class Failure : public std::exception {
 public:
  explicit Failure(std::string text) : text_(std::move(text)) {}
  const std::string& text() const { return text_; }
  const char* what() const noexcept override { return text_.c_str(); }

 private:
  std::string text_;
};

/// The text of any failure for a person to read; `otherwise` for one that has no text of ours.
std::string userText(const std::exception_ptr& failure, const std::string& otherwise);

}  // namespace velmor
