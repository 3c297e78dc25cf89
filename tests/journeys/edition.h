/*
 * Turns the sandbox.json of a running sandbox into the surroundings of a program that talks only
 * through the sandbox's proxy and trusts its certificates. Journey calls it for each launch and
 * then replaces the network state, the opening of outside addresses and the choice of browser for
 * Google.
 */
#pragma once

#include <utility>

#include "app/surroundings.h"
#include "core/record_json.h"
#include "platform/files.h"

namespace velmor::test {

/// The edition of the program that journeys use, for its data folder and that of the running sandbox.
inline Surroundings edition(std::filesystem::path dataFolder, const std::filesystem::path& sandbox) {
  // The sandbox must have written its file by now, and a missing entry makes at() throw. The
  // section for updates is copied into its lambda, because this object ends with the function.
  const auto places = parseJson(textOf(readFile(sandbox / "sandbox.json", 1 << 20)));
  const auto proxy = places.at("proxy").get<std::string>();
  return {.applicationId = "law.velmor.desktop.journey",
          .dataFolder = std::move(dataFolder),
          .keyringLabel = "Velmor.Law journey",
          .http = {.proxy = proxy, .authorities = places.at("authority").get<std::string>()},
          .web = {.proxy = proxy, .certificates = places.at("certificates").get<std::string>()},
          .googleInBrowser = false,
          .networkState = [] { return std::make_unique<NetworkState>(); },
          .updates = [section = places.at("updates")] { return fromJson<UpdateConfiguration>(section); },
          .manualUpdates = true,
          .openOutside = [](const std::string&) { return false; }};
}

}  // namespace velmor::test
