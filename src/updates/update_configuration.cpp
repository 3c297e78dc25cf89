/*
 * Turns the JSON of the shipped settings into a checked `UpdateConfiguration`. `load` reads the
 * resource under a size limit and passes its text to `parse`, which builds the record, runs
 * `validate` on it and turns what goes wrong into the kind `configuration`. A record with updates
 * switched off can hold an unusable key, so `keyId` gives nothing for such a key instead of
 * throwing.
 */
#include "updates/update_configuration.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/build_settings.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "platform/content_configuration.h"
#include "platform/files.h"
#include "platform/resources.h"
#include "updates/update_crypto.h"

namespace velmor {
namespace {

constexpr std::size_t kLargestFile = 65'536;
constexpr std::size_t kLongestBridgeVersion = 32;

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::configuration);
}

/// A bucket of the object store: BUCKET.s3.REGION.DOMAIN.
bool isBucket(std::string_view host) {
  // The dot is part of the suffix, so a host that merely ends in the same letters does not pass.
  // Of abc.s3.eu-west-1.DOMAIN, abc.s3.eu-west-1 is left for the pattern.
  const auto domain = "." + std::string(build::kObjectStoreDomain);
  return host.ends_with(domain) &&
         matches(host.substr(0, host.size() - domain.size()),
                 R"([a-z0-9][a-z0-9-]{1,61}[a-z0-9]\.s3\.[a-z]{2}(?:-[a-z]+)+-[0-9])");
}

}  // namespace

UpdateConfiguration UpdateConfiguration::load() {
  try {
    return parse(textOf(readFile(resource("MobileConfiguration.json"), kLargestFile)));
  } catch (const std::system_error&) {
    throw UpdateFailure(UpdateFailure::Kind::configuration);
  }
}

UpdateConfiguration UpdateConfiguration::parse(std::string_view text) {
  try {
    const Json file = parseJson(text);
    auto configuration = fromJson<UpdateConfiguration>(file.at("updates"));
    // The result is dropped. An exception here, as for a missing `apiOrigin`, rejects the whole
    // file.
    ContentHTTPConfiguration{.apiOrigin = file.at("apiOrigin").get<std::string>()}.apiOriginURL();
    configuration.validate();
    return configuration;
  } catch (const std::exception&) {
    throw UpdateFailure(UpdateFailure::Kind::configuration);
  }
}

void UpdateConfiguration::validate() const {
  require(channel == "beta" || channel == "stable");
  require(environment == "production" || environment == "development");
  require(matches(appIdPrefix, "[A-Z0-9]{10}"));
  require(!bridgeVersion.empty() && !isLongerThan(bridgeVersion, kLongestBridgeVersion));
  require(areCapabilities(capabilities));
  // From here on a disabled configuration is not examined, even if it has a key or host.
  if (!enabled) return;
  require(publicKeyPEM && downloadHost && isBucket(*downloadHost));
  UpdateCrypto::publicKey(*publicKeyPEM);
}

std::optional<std::string> UpdateConfiguration::keyId() const {
  if (!publicKeyPEM) return std::nullopt;
  try {
    return UpdateCrypto::keyId(*publicKeyPEM);
  } catch (const UpdateFailure&) {
    return std::nullopt;
  }
}

bool UpdateConfiguration::areCapabilities(const std::vector<std::string>& names) {
  constexpr std::size_t kMost = 32;
  const auto isName = [](const std::string& name) { return matches(name, "[A-Za-z0-9_-]{1,64}"); };
  // The set drops repeated names: a, b, a leaves two of three, and the list is refused. An empty
  // list passes.
  return names.size() <= kMost && std::ranges::all_of(names, isName) &&
         std::set(names.begin(), names.end()).size() == names.size();
}

}  // namespace velmor
