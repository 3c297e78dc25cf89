/*
 * Pairs each kind of offline failure with a finished sentence and turns a kind into a fixed code
 * string. The constructors are private, so other code gets its errors from these factories. The
 * text goes on to the `Failure` base, while the kind stays here for `kind()` and `code()`.
 */
#include "core/offline_error.h"

namespace velmor {
namespace {

constexpr auto kIncomplete = "The content manifest is incomplete: ";
constexpr auto kInvalid = "The content asset is invalid: ";

}  // namespace

OfflineError OfflineError::invalidManifest(const char* detail) {
  return {Kind::invalidManifest, std::string(kIncomplete) + detail};
}
OfflineError OfflineError::invalidAsset(const char* detail) {
  return {Kind::invalidAsset, std::string(kInvalid) + detail};
}
// For the detail "x" the text ends in "x", but the cause passed beside it stops at the prefix. A
// string literal, or `detail.c_str()`, would pick the `const char*` overload, which passes no
// separate cause.
OfflineError OfflineError::invalidManifest(const std::string& detail) {
  return {Kind::invalidManifest, kIncomplete + detail, kIncomplete};
}
OfflineError OfflineError::invalidAsset(const std::string& detail) {
  return {Kind::invalidAsset, kInvalid + detail, kInvalid};
}
OfflineError OfflineError::configuration(const std::string& detail) {
  return {Kind::configuration, "Native content configuration is invalid: " + detail};
}
OfflineError OfflineError::locked() { return {Kind::locked, "Sign in to unlock your saved content."}; }
OfflineError OfflineError::accountChanged() {
  return {Kind::accountChanged, "The account changed while this operation was running."};
}
OfflineError OfflineError::notFound() {
  return {Kind::notFound, "This content is not saved on this device."};
}
OfflineError OfflineError::capacity() {
  return {Kind::capacity, "Your storage limit is reached. Remove a saved item or increase the limit."};
}
// Shares `Kind::capacity`, so `code()` gives STORAGE_CAPACITY here too and only the text differs.
OfflineError OfflineError::diskFull() {
  return {Kind::capacity,
          "There is not enough space on this computer's disk. Delete files that you no longer need."};
}
OfflineError OfflineError::cancelled() { return {Kind::cancelled, "The download was cancelled."}; }
OfflineError OfflineError::corrupted() {
  return {Kind::corrupted, "Saved content failed its integrity check. Download it again."};
}
OfflineError OfflineError::unauthorized() {
  return {Kind::unauthorized, "This content is no longer authorized for the current account."};
}

// A bad asset and a bad manifest share one code; `kind()` tells them apart.
const char* OfflineError::code() const {
  switch (kind_) {
    case Kind::invalidManifest:
    case Kind::invalidAsset:
      return "INVALID_MANIFEST";
    case Kind::configuration:
      return "CONFIGURATION";
    case Kind::locked:
      return "OFFLINE_LOCKED";
    case Kind::accountChanged:
      return "ACCOUNT_CHANGED";
    case Kind::notFound:
      return "NOT_SAVED";
    case Kind::capacity:
      return "STORAGE_CAPACITY";
    case Kind::cancelled:
      return "DOWNLOAD_CANCELLED";
    case Kind::corrupted:
      return "CONTENT_CORRUPTED";
    case Kind::unauthorized:
      return "UNAUTHORIZED";
  }
  // The switch has no default, so a new kind needs its own case: getting here is undefined
  // behaviour.
  __builtin_unreachable();
}

}  // namespace velmor
