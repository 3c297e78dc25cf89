#pragma once

#include <webkit/webkit.h>

#include <filesystem>
#include <string>

namespace velmor {

/// How web pages reach outside hosts. As it stands: the system's own way, and only certificates that the
/// system trusts.
struct WebRoute {
  std::string proxy;
  /// Folder of certificates, each in a PEM file named after the host that may show it although nobody the
  /// system trusts has signed it.
  std::filesystem::path certificates;

  void applyTo(WebKitNetworkSession* session) const;
};

}  // namespace velmor
