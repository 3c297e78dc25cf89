#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace velmor {

/// The section "updates" of MobileConfiguration.json: whether newer web builds are fetched, whose signature
/// they need, and what this program offers them.
struct UpdateConfiguration {
  bool enabled = false;
  std::string channel;
  std::optional<std::string> publicKeyPEM;
  /// The only host from which archives are fetched.
  std::optional<std::string> downloadHost;
  std::string appIdPrefix;
  std::string environment;
  std::string bridgeVersion;
  std::vector<std::string> capabilities;

  /// From the configuration that ships with the program. Every failure is `UpdateFailure::configuration`.
  static UpdateConfiguration load();
  /// From the text of such a file.
  static UpdateConfiguration parse(std::string_view text);

  /// Throws `configuration` when a value cannot be used. Without `enabled`, key and host may be missing.
  void validate() const;
  /// Names the public key in catalogs and receipts; none without a key that can be used.
  std::optional<std::string> keyId() const;

  /// Whether these can be the names of capabilities: few, plain, and none twice.
  static bool areCapabilities(const std::vector<std::string>& names);
};

}  // namespace velmor
