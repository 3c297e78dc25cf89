#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "core/json.h"
#include "core/url.h"

namespace velmor {

/// What the shell, the bridge and the research browser hold about addresses and options. No state; callable
/// from any thread.
namespace DesktopPolicy {

/// What the page is told that this program can do.
inline constexpr auto kCapabilities = std::to_array<std::string_view>(
    {"nativeAuth", "nativeAuthGate", "offlineRead", "offlineCourtMatters", "offlineDownloadGroups",
     "automaticCourtDownloads", "contentManifest", "systemBrowser", "nativeSpeech", "computerUse",
     "nativeAccount", "externalBillingWebsite"});

/// Whether the URL belongs to the web build that we serve to our own page.
bool isLocalOrigin(const std::optional<Url>& url);
/// A page of our own that is not a step of the web build's own sign-in.
bool isAppPage(const Url& url);
/// Whether the system may open the URL for the page.
bool isAllowedExternalURL(const Url& url);
bool isResearchSiteURL(const std::optional<Url>& url);
/// The same, or a blob that a page of the research site made.
bool isResearchSiteOrBlobURL(const std::optional<Url>& url);

/// The file of the web build that a URL of the local origin names. Throws `OfflineError::unauthorized` for
/// another origin or an unreadable path, `UpdateFailure` for an unsafe one.
std::string assetPath(const Url& url);

/// The text under the key, not empty and at most `maxLength` bytes; else `DesktopFailure::invalidInput`.
/// Options that may be missing are read with `optionalText` and `optionalFlag`.
std::string requiredString(const char* key, const Json& options, std::size_t maxLength = 8192);

}  // namespace DesktopPolicy
}  // namespace velmor
