#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/url.h"

namespace velmor {

/// Where the service's API lives and which hosts may serve its content. The texts are kept as the file has
/// them and are checked whenever an address is made from them. Failures are `OfflineError`.
struct ContentHTTPConfiguration {
  std::string apiOrigin;
  /// Exact names, or "*." and a domain for every host below it.
  std::vector<std::string> assetHosts;
  std::optional<std::string> authDomain;

  /// From the configuration that ships with the program.
  static ContentHTTPConfiguration load();
  static ContentHTTPConfiguration parse(std::string_view text);

  /// Throws `configuration` unless the origin is https and nothing but an origin.
  Url apiOriginURL() const;
  /// The address of a path there, which begins with "/".
  std::string apiAddress(std::string_view path) const;
  /// The link if one of the hosts may serve it; throws `invalidAsset` for any other.
  Url approvedAssetURL(const std::string& link) const;
  /// In lower case. Throws `configuration` when it is more or less than a host name.
  std::optional<std::string> authenticationDomain() const;
};

}  // namespace velmor
