/*
 * Builds a request to delete a device's push installation and sends it without reporting how it
 * went. `context` decides whether there is anything to send; `remove` waits for the attempt but
 * drops its outcome, failures included.
 */
#include "auth/push_removal.h"

#include <utility>

#include "core/identifiers.h"
#include "core/text.h"
#include "platform/content_configuration.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

constexpr std::uint64_t kLargestAnswer = 65'536;

Task<> deleteInstallation(NativePushRemovalContext context, HttpClient http) {
  const auto path = "/mobile/v1/installations/" + context.installationId;
  co_await http.send({.method = "DELETE",
                      .url = ContentHTTPConfiguration::load().apiAddress(path),
                      .headers = {{"Authorization", "Bearer " + context.authorization.idToken},
                                  {"Cache-Control", "no-store"}},
                      .timeLimit = 5s},
                     kLargestAnswer);
}

}  // namespace

std::optional<NativePushRemovalContext> NativePushRemoval::context(
    const std::optional<std::string>& installationId,
    const std::optional<NativePushRemovalAuthorization>& authorization, const std::string& ownerId,
    std::int64_t generation) {
  // The id becomes part of the request path, so anything but a UUID stops here.
  if (!installationId || !isUuid(*installationId) || !authorization) return std::nullopt;
  // The token must come from the very session that ends: one verified in generation 4 is refused
  // for generation 5, even for the same owner.
  if (authorization->ownerId != ownerId || authorization->generation != generation) return std::nullopt;
  return NativePushRemovalContext{asciiLowerCased(*installationId), *authorization};
}

Task<> NativePushRemoval::remove(NativePushRemovalContext context, HttpClient http) {
  (void)co_await outcome(deleteInstallation(std::move(context), std::move(http)));
}

}  // namespace velmor
