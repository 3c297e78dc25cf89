/*
 * Checks input against fixed limits and patterns and throws at the first rule broken. What a
 * person typed fails through `require`, which names the field but never repeats the value; a bad
 * attribute list fails as a configuration error instead.
 */
#include "identity/input_policy.h"

#include <algorithm>
#include <set>

#include "core/auth_failure.h"
#include "core/json.h"
#include "core/text.h"

namespace velmor {
namespace {

// Lengths are compared with `characterCount`, not with the byte size of the string.
constexpr std::size_t kLongestAddress = 320;
constexpr std::size_t kLongestPassword = 256;
constexpr std::size_t kMostAttributes = 16;

void require(bool valid, const char* field) {
  if (!valid) throw NativeAuthFailure::invalidInput(field);
}

std::vector<std::string> attributeNames(const std::string& list) {
  try {
    // Valid JSON of another shape, such as [1], throws a `Json::exception` here as well.
    return parseJson(list).get<std::vector<std::string>>();
  } catch (const Json::exception&) {
    throw NativeAuthFailure::configurationMissing();
  }
}

}  // namespace

void NativeAuthInputPolicy::validateEmail(const std::string& email) {
  require(characterCount(email) <= kLongestAddress && matches(email, R"([^\s@]+@[^\s@]+\.[^\s@]+)"),
          "email address");
}

void NativeAuthInputPolicy::validatePassword(const std::string& password) {
  require(!password.empty() && characterCount(password) <= kLongestPassword, "password");
}

void NativeAuthInputPolicy::validateCode(const std::string& code) {
  require(matches(code, "[0-9]{6,8}"), "verification code");
}

std::optional<std::string> NativeAuthInputPolicy::loginHint(const std::optional<std::string>& hint,
                                                            NativeSignInProvider provider) {
  // Apple's hint is dropped before the check, so even a malformed one raises no error.
  if (!hint || provider == NativeSignInProvider::apple) return std::nullopt;
  require(characterCount(*hint) <= kLongestAddress && !containsControlCharacters(*hint), "login hint");
  return hint;
}

std::vector<std::string> NativeAuthInputPolicy::requiredAttributes(const std::optional<std::string>& list) {
  if (!list) return {};
  auto names = attributeNames(*list);
  for (auto& name : names) {
    constexpr std::string_view kPrefix = "userAttributes.";
    // Stripped before the check for duplicates, so "email" beside "userAttributes.email" is
    // refused as one name given twice.
    if (name.starts_with(kPrefix)) name.erase(0, kPrefix.size());
  }
  // A set drops repeats, so a smaller size betrays a duplicate. An empty list passes.
  const bool sound = names.size() <= kMostAttributes &&
                     std::set(names.begin(), names.end()).size() == names.size() &&
                     std::ranges::all_of(names, [](const std::string& name) {
                       return matches(name, "(?:custom:)?[A-Za-z][A-Za-z0-9_]{0,63}");
                     });
  if (!sound) throw NativeAuthFailure::configurationMissing();
  return names;
}

}  // namespace velmor
