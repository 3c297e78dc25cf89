#pragma once

#include <webkit/webkit.h>

#include <functional>
#include <string>

namespace velmor {

/// How web pages of outside hosts are reached. The product leaves both empty: the system's own way, and
/// only certificates that the system trusts.
struct WebRoute {
  std::string proxy;
  /// The one certificate, as PEM, that a host may show although nobody the system trusts has signed it;
  /// empty for none.
  std::function<std::string(const std::string& host)> certificate;

  void applyTo(WebKitNetworkSession* session) const;
  /// To be called before the session first loads from the URL's host.
  void admit(WebKitNetworkSession* session, const std::string& url) const;
};

}  // namespace velmor
