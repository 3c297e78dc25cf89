/*
 * Reads the service's configuration and makes checked addresses from it. `parse` checks only the
 * authentication domain; the API origin and the asset hosts are judged when an address is asked
 * for. `isPlain` is the common test for the origin and for asset links, and host names are
 * compared in lower case.
 */
#include "platform/content_configuration.h"

#include <algorithm>

#include "core/bytes.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "core/text.h"
#include "platform/files.h"
#include "platform/resources.h"

namespace velmor {
namespace {

constexpr std::size_t kLargest = 65'536;

/// An https address that names no person, no other port and no place within the page.
bool isPlain(const Url& url) {
  // A missing port counts as 443, so writing the default port out changes nothing.
  return url.scheme() == "https" && !url.host().value_or("").empty() && !url.user() && !url.password() &&
         !url.fragment() && url.port().value_or(443) == 443;
}

// `host` must be in lower case already. The entry "*.b.c" leaves ".b.c" to compare: "a.b.c"
// passes, while "b.c" is too short and "xb.c" lacks the dot.
bool accepts(const std::string& entry, const std::string& host) {
  const auto pattern = asciiLowerCased(entry);
  if (!pattern.starts_with("*.")) return host == pattern;
  const auto domain = std::string_view(pattern).substr(1);
  return host.size() > domain.size() && host.ends_with(domain);
}

}  // namespace

ContentHTTPConfiguration ContentHTTPConfiguration::load() {
  const auto file = resource("MobileConfiguration.json");
  if (!exists(file)) throw OfflineError::configuration("MobileConfiguration.json is missing.");
  return parse(textOf(readFile(file, kLargest)));
}

ContentHTTPConfiguration ContentHTTPConfiguration::parse(std::string_view text) {
  auto configuration = fromJson<ContentHTTPConfiguration>(parseJson(text));
  // A malformed domain throws inside the call, a missing one here, so neither gets past loading.
  if (!configuration.authenticationDomain()) throw OfflineError::configuration("authDomain is missing.");
  return configuration;
}

Url ContentHTTPConfiguration::apiOriginURL() const {
  const auto url = Url::parse(apiOrigin);
  const bool isOrigin = url && isPlain(*url) && !url->encodedQuery() &&
                        (url->encodedPath().empty() || url->encodedPath() == "/");
  if (!isOrigin) throw OfflineError::configuration("apiOrigin must be a bare HTTPS origin.");
  return *url;
}

std::string ContentHTTPConfiguration::apiAddress(std::string_view path) const {
  // `apiOriginURL` admits no query or fragment, so the path, empty or "/", is the end of the text.
  // Cutting it off keeps the slash from appearing twice.
  const auto origin = apiOriginURL();
  // It may end with the "/" that begins the path.
  return origin.text().substr(0, origin.text().size() - origin.encodedPath().size()).append(path);
}

Url ContentHTTPConfiguration::approvedAssetURL(const std::string& link) const {
  const auto authentication = authenticationDomain();
  const auto url = Url::parse(link);
  if (url && isPlain(*url)) {
    const auto host = asciiLowerCased(*url->host());
    const auto accepted = [&](const std::string& entry) { return accepts(entry, host); };
    // The authentication host is refused even where a wildcard entry covers it. `isPlain` has made
    // sure that there is a host to read.
    if (host != authentication && std::ranges::any_of(assetHosts, accepted)) return *url;
  }
  throw OfflineError::invalidAsset("The asset URL is outside the approved HTTPS hosts.");
}

std::optional<std::string> ContentHTTPConfiguration::authenticationDomain() const {
  if (!authDomain) return std::nullopt;
  // Were there anything beside the host, the host would not be the whole text.
  const auto url = Url::parse("https://" + *authDomain);
  auto domain = asciiLowerCased(*authDomain);
  // With "a.b:8443" the host is "a.b", which differs from the whole text, so the port is noticed.
  // The same comparison catches a path or a user name.
  if (!url || domain.empty() || asciiLowerCased(url->host().value_or("")) != domain) {
    throw OfflineError::configuration("authDomain must be a bare authentication domain.");
  }
  return domain;
}

}  // namespace velmor
