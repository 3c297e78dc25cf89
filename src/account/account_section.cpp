/*
 * Translates between the sections, the names other code uses for them, and their titles and icons.
 * One table answers all three questions, with a section's number as its index.
 */
#include "account/account_section.h"

#include <algorithm>
#include <array>

namespace velmor {
namespace {

struct Entry {
  std::string_view name;
  const char* title;
  const char* icon;
};

// The order must match the enum: "credits" is at index 4, and NativeAccountSection::credits is 4.
// A section added in one place alone would shift the titles of those after it.
constexpr std::array<Entry, 7> kSections = {{
    {"account", "Account", ""},
    {"profile", "Profile", "avatar-default-symbolic"},
    {"notifications", "Notifications", "preferences-system-notifications-symbolic"},
    {"subscriptions", "Usage & billing", "AccountUsage-symbolic"},
    {"credits", "AI credits", "AccountCredits-symbolic"},
    {"privacy", "AI data sharing", "preferences-system-privacy-symbolic"},
    {"deletion", "Delete account", "user-trash-symbolic"},
}};

const Entry& entryOf(NativeAccountSection section) { return kSections[static_cast<std::size_t>(section)]; }

}  // namespace

// The comparison is exact, so "Credits" finds nothing and gives none.
std::optional<NativeAccountSection> accountSectionNamed(std::string_view name) {
  const auto* found = std::ranges::find(kSections, name, &Entry::name);
  if (found == kSections.end()) return std::nullopt;
  return static_cast<NativeAccountSection>(found - kSections.begin());
}

std::string titleOf(NativeAccountSection section) { return entryOf(section).title; }
std::string iconOf(NativeAccountSection section) { return entryOf(section).icon; }

}  // namespace velmor
