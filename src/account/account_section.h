#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace velmor {

enum class NativeAccountSection {
  account,  // the overview
  profile,
  notifications,
  subscriptions,
  credits,
  privacy,
  deletion,
};

/// By the name that the page, the menu and other windows give it, in exactly that form.
std::optional<NativeAccountSection> accountSectionNamed(std::string_view name);
std::string titleOf(NativeAccountSection section);
/// Of the row that leads there.
std::string iconOf(NativeAccountSection section);

}  // namespace velmor
