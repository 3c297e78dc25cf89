#pragma once

#include <string>

#include "core/failure.h"

namespace velmor {

/// A refusal of the identity provider, by the provider's name for it. A person without an account reads
/// the same text as one with a wrong password.
class NativeAuthUIError : public Failure {
 public:
  explicit NativeAuthUIError(std::string code);
  const std::string& code() const { return code_; }

 private:
  std::string code_;
};

}  // namespace velmor
