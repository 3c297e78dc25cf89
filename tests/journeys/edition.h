#pragma once

#include <utility>

#include "app/surroundings.h"

namespace velmor::test {

/// The edition of the program that journeys use, for its data folder and its way to the sandbox.
inline Surroundings edition(std::filesystem::path dataFolder, HttpRoute http) {
  return {.applicationId = "law.velmor.desktop.journey",
          .dataFolder = std::move(dataFolder),
          .keyringLabel = "Velmor.Law journey",
          .http = std::move(http),
          .googleInBrowser = false,
          .networkState = [] { return std::make_unique<NetworkState>(); },
          .openOutside = [](const std::string&) { return false; }};
}

}  // namespace velmor::test
