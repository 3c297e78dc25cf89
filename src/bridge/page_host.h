#pragma once

#include <string>

#include "core/shared.h"

namespace velmor {

/// What the page's requests need of the program around it.
class PageHost : public Shared<PageHost> {
 public:
  virtual ~PageHost() = default;
  /// Whether the program is in front.
  virtual bool isActive() const = 0;
  /// Hands an address to the program that the desktop has for it; whether there is one.
  virtual bool openOutside(const std::string& url) = 0;
};

}  // namespace velmor
