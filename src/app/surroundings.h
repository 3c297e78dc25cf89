#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "desktop/web_route.h"
#include "platform/http.h"
#include "platform/network_state.h"
#include "updates/update_configuration.h"

namespace velmor {

/// What differs between the editions of the program. `main` passes it, and nothing outside can change it.
struct Surroundings {
  std::string applicationId;
  std::filesystem::path dataFolder;
  std::filesystem::path transitFolder() const { return dataFolder / "transit"; }
  /// Under which the keyring keeps the edition's secrets.
  std::string keyringLabel;
  HttpRoute http;
  WebRoute web;
  /// Google refuses views inside other programs, also when somebody connects their account with it; the page
  /// that stands in for it does not.
  bool googleInBrowser = true;
  std::function<std::unique_ptr<NetworkState>()> networkState;
  /// Whose newer web builds the program follows; the product asks its configuration.
  std::function<UpdateConfiguration()> updates = UpdateConfiguration::load;
  /// Whether the person can look for them, and export the request to approve this installation.
  bool manualUpdates = false;
  /// Hands an address to the program that the desktop has for it; whether there is one.
  std::function<bool(const std::string& url)> openOutside;
};

}  // namespace velmor
