/*
 * Judges addresses by scheme, host, port and user, and reads required options. The checks that
 * answer yes or no build on `isLocalOrigin` and `isResearchSiteURL`, which refuse a missing URL, a
 * port or a user name. `assetPath` and `requiredString` throw instead, so their callers get a
 * usable value or none.
 */
#include "core/desktop_policy.h"

#include <algorithm>
#include <filesystem>

#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "core/update_path.h"

namespace velmor {
namespace {

constexpr auto kAuthenticationRoutes =
    std::to_array<std::string_view>({"/signin", "/signup", "/callback", "/verify", "/forgot-password",
                                     "/calendar-callback", "/gdrive-callback"});

bool hasUser(const Url& url) { return url.user() || url.password(); }

}  // namespace

bool DesktopPolicy::isLocalOrigin(const std::optional<Url>& url) {
  return url && url->scheme() == "capacitor" && url->host() == "localhost" && !url->port() && !hasUser(*url);
}

bool DesktopPolicy::isAppPage(const Url& url) {
  const auto decoded = url.path();
  if (!isLocalOrigin(url) || !decoded) return false;
  // Normalised before comparing, so "/x/../SignIn" is recognised as "/signin".
  const auto path = asciiLowerCased(std::filesystem::path(*decoded).lexically_normal().string());
  return std::ranges::none_of(kAuthenticationRoutes, [&](std::string_view route) {
    // The added slash keeps to whole segments: "/signin/step" matches, "/signing" does not.
    return path == route || path.starts_with(std::string(route) + "/");
  });
}

bool DesktopPolicy::isAllowedExternalURL(const Url& url) {
  return (url.scheme() == "https" || url.scheme() == "mailto" || url.scheme() == "tel") && !hasUser(url);
}

bool DesktopPolicy::isResearchSiteURL(const std::optional<Url>& url) {
  return url && url->scheme() == "https" && url->host() &&
         asciiLowerCased(*url->host()) == build::kResearchHost && !url->port() && !hasUser(*url);
}

bool DesktopPolicy::isResearchSiteOrBlobURL(const std::optional<Url>& url) {
  constexpr std::string_view kBlob = "blob:";
  if (!url || !url->text().starts_with(kBlob)) return isResearchSiteURL(url);
  return isResearchSiteURL(Url::parse(url->text().substr(kBlob.size())));
}

std::string DesktopPolicy::assetPath(const Url& url) {
  const auto path = url.path();
  // The length is given because the second character sought is a zero byte, which would otherwise
  // end the literal.
  if (!isLocalOrigin(url) || !path || path->find_first_of(std::string_view("\\\0", 2)) != std::string::npos) {
    throw OfflineError::unauthorized();
  }
  const auto start = path->find_first_not_of('/');
  // An empty path or one of slashes alone means the start page.
  if (start == std::string::npos) return "index.html";
  auto file = path->substr(start);
  // Runs after the leading slashes are gone, on the very text that is returned; it throws for a
  // path it refuses.
  UpdatePath::validate(file);
  return file;
}

std::string DesktopPolicy::requiredString(const char* key, const Json& options, std::size_t maxLength) {
  auto text = optionalText(options, key);
  if (!text || text->empty() || text->size() > maxLength) throw DesktopFailure::invalidInput();
  return *std::move(text);
}

}  // namespace velmor
