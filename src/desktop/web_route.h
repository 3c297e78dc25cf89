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

  /// From then on the session also leaves the connections that the computer has lost.
  void applyTo(WebKitNetworkSession* session) const;

  /// To be called before anything else of the process runs: over HTTP/2 the library never leaves a
  /// connection.
  static void speakHttp11();
};

}  // namespace velmor
