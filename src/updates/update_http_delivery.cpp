/*
 * Fetches signed catalogs, download grants and archive ranges, and delivers stored events.
 * Catalogs, grants and events go through `signedPost`; ranges are fetched straight from the object
 * store with the address in a grant. A grant is checked when it arrives, and its address and
 * expiry again for each range. The answers to ranges and events must fit exactly what was asked,
 * while a catalog is passed on with its signature still unverified.
 */
#include <algorithm>
#include <chrono>
#include <map>
#include <set>
#include <utility>

#include "core/dates.h"
#include "core/decimal_number.h"
#include "core/identifiers.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/update_failure.h"
#include "core/url.h"
#include "updates/update_answer.h"
#include "updates/update_limits.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

using Kind = UpdateFailure::Kind;

constexpr std::int64_t kGrantVersion = 2;
/// Grants last for five minutes at most, and this computer's clock may be as slow as for a catalog.
constexpr auto kFurthestExpiry = 600s;
/// A download in ever smaller pieces would never end, and hold up every later check.
constexpr std::int64_t kMostRanges = 4'096;
constexpr std::size_t kLongestAddress = 8'192, kMostItems = 16, kMostEvents = 20;
constexpr auto kLongestSilence = 30s;
constexpr auto kLongestRange = 5min;

// Most failures here count as `transport`. A caller names another kind where the failure calls for
// a different reaction, such as `expired` for a new grant.
void require(bool holds, Kind otherwise = Kind::transport) {
  if (!holds) throw UpdateFailure(otherwise);
}

bool isWithin(std::int64_t number, std::int64_t least, std::int64_t most) {
  return number >= least && number <= most;
}

/// Whether these are the items of an address that the object store signed for a short while.
bool areSigned(const std::vector<QueryItem>& items) {
  std::map<std::string, std::string> values;
  // `emplace` keeps the first value of a repeated name. Seven items with one name twice leave six
  // values, and the comparison of sizes below refuses them.
  for (const auto& [name, value] : items) values.emplace(name, value.value_or(""));
  // The sizes must be compared first, because `values[...]` adds an empty entry for a missing
  // name. Such an entry then fails its own test.
  return items.size() <= kMostItems && values.size() == items.size() &&
         values["X-Amz-Algorithm"] == "AWS4-HMAC-SHA256" && values["X-Amz-SignedHeaders"] == "host" &&
         isWithin(decimalNumber(values["X-Amz-Expires"]).value_or(0), 1, 300) &&
         isSha256Hex(values["X-Amz-Signature"]) && values["X-Amz-Credential"].ends_with("/s3/aws4_request");
}

/// Throws unless the grant leads to the archive of its release and nowhere else.
std::string downloadAddress(const UpdateDownloadGrant& grant, const UpdateConfiguration& configuration) {
  require(grant.downloadUrl.size() <= kLongestAddress && isSha256Hex(grant.releaseId));
  const auto url = Url::parse(grant.downloadUrl);
  // The host must be present before it is compared: two missing optionals are equal, so an address
  // without a host would match a configuration without one.
  require(url && url->scheme() == "https" && url->host() && url->host() == configuration.downloadHost);
  require(!url->user() && !url->password() && !url->port() && !url->fragment());
  // The release id was found to be plain hexadecimal above, so it cannot add a slash to the path.
  // The path is compared as encoded, and another spelling of the same path is refused.
  require(url->encodedPath() == "/mobile/releases/" + grant.releaseId + "/web.zip" &&
          areSigned(url->queryItems()));
  // Gives the text of the parsed address, so what is fetched is what was checked.
  return url->text();
}

void checkGrant(const UpdateDownloadGrant& grant, const std::string& releaseId, Clock::Date now) {
  require(grant.version == kGrantVersion && grant.releaseId == releaseId && isUuid(grant.downloadId));
  // `chunkBytes` is bounded before it is multiplied. With chunks of 1,000 bytes, an archive may
  // have at most 4,096,000 bytes.
  require(isWithin(grant.archiveBytes, 1, UpdateLimits::kMaximumArchiveBytes) &&
          isWithin(grant.chunkBytes, 1, UpdateLimits::kMaximumChunkBytes) &&
          grant.archiveBytes <= grant.chunkBytes * kMostRanges);
  // A grant of 300 seconds, seen by a clock that is 300 seconds slow, seems to end 600 seconds
  // from now and still passes. One second more is refused, as is an expiry that cannot be read.
  const auto expiry = isoDate(grant.expiresAt);
  require(expiry && *expiry > now && *expiry <= now + kFurthestExpiry);
}

Json asSent(const UpdateEvent& event) {
  Json sent = {{"id", event.id},
               {"type", event.type},
               {"releaseId", event.releaseId},
               {"occurredAt", event.occurredAt},
               {"nativeBuild", decimalNumber(event.nativeBuild).value_or(0)}};
  // Without a reason the field is left out, not sent as null.
  if (event.reason) sent["reason"] = *event.reason;
  return sent;
}

}  // namespace

Task<SignedUpdateCatalog> UpdateHTTP::checkCatalog(UpdateAuthorization authorization, std::string nativeBuild,
                                                   std::optional<std::string> activeRelease) {
  // A build that is no number becomes 0 and fails below as `configuration`, before anything is
  // sent.
  const auto build = decimalNumber(nativeBuild).value_or(0);
  require(build > 0 && (!activeRelease || isSha256Hex(*activeRelease)), Kind::configuration);
  Json fields = {{"channel", configuration_.channel},
                 {"nativeBuild", build},
                 {"bridgeVersion", configuration_.bridgeVersion},
                 {"capabilities", configuration_.capabilities}};
  if (activeRelease) fields["activeReleaseId"] = *activeRelease;
  co_return fromJson<SignedUpdateCatalog>(co_await signedPost(
      "check", {.operation = "check", .maximumBytes = UpdateLimits::kMaximumMetadataBytes}, std::move(fields),
      std::move(authorization)));
}

Task<UpdateDownloadGrant> UpdateHTTP::requestGrant(std::string releaseId, UpdateAuthorization authorization) {
  auto grant = fromJson<UpdateDownloadGrant>(co_await signedPost(
      "grant", {.operation = "grants", .maximumBytes = UpdateLimits::kMaximumMetadataBytes},
      {{"releaseId", releaseId}}, std::move(authorization)));
  // The service must answer for the release that was asked for; a grant for another one is refused
  // even if it is valid in itself.
  checkGrant(grant, releaseId, with_.clock.date());
  // The address is dropped. The call is made for its checks, so that a grant with a wrong address
  // fails here and not at the first range.
  downloadAddress(grant, configuration_);
  co_return grant;
}

Task<Bytes> UpdateHTTP::downloadRange(UpdateDownloadGrant grant, std::int64_t offset, std::int64_t length,
                                      UpdateAuthorization authorization) {
  co_await requireAuthorization(authorization);
  // With an archive of 1,000 bytes and a length of 400, the offset may be 0 to 600. A length
  // beyond the archive makes the upper bound negative, so no offset passes. The general chunk
  // limit applies even if the grant names a larger one.
  require(isWithin(length, 1, std::min(grant.chunkBytes, UpdateLimits::kMaximumChunkBytes)) &&
          isWithin(offset, 0, grant.archiveBytes - length));
  const auto expiry = isoDate(grant.expiresAt);
  require(expiry && *expiry > with_.clock.date(), Kind::expired);

  // The last byte of a range is included, hence the minus one: offset 1,000 and length 500 give
  // 1000-1499.
  const auto range = std::to_string(offset) + "-" + std::to_string(offset + length - 1);
  // Without the session's token: the address alone opens the store.
  auto answer = co_await fetch(
      {.url = downloadAddress(grant, configuration_),
       .headers = {{"Range", "bytes=" + range}, {"Accept", "application/zip"}, {"Cache-Control", "no-store"}},
       .timeLimit = kLongestSilence},
      length, kLongestRange);
  co_await requireAuthorization(authorization);
  const auto& response = answer.response;
  // The store answers 403 when it no longer accepts the signed address. As `expired`, this tells
  // the caller to ask for another grant.
  require(response.status != 403, Kind::expired);
  // A 200 would mean that the store ignored the range and sent the archive from its start, so only
  // 206 is accepted.
  require(response.status == 206 &&
          (response.mimeType() == "application/zip" || response.mimeType() == "application/octet-stream"));
  // The header must repeat the range and the full size, as in bytes 1000-1499/5000. The body is
  // counted as well, since the header does not show that all of it arrived.
  require(response.header("Content-Range") == "bytes " + range + "/" + std::to_string(grant.archiveBytes) &&
          static_cast<std::int64_t>(answer.body.size()) == length);
  co_return std::move(answer.body);
}

Task<std::set<std::string>> UpdateHTTP::sendEvents(std::vector<UpdateEvent> events,
                                                   UpdateAuthorization authorization) {
  const auto identity = co_await with_.installation.identity();
  const auto isOurs = [&](const UpdateEvent& event) {
    return event.ownerId == authorization.ownerId && event.installationId == identity.installationId;
  };
  // Tested before anything is sent, so one event of another owner or installation stops the whole
  // batch. An empty batch passes and is still posted.
  require(events.size() <= kMostEvents && std::ranges::all_of(events, isOurs), Kind::accountChanged);

  Json sent = Json::array();
  std::set<std::string> ids;
  for (const UpdateEvent& event : events) {
    sent.push_back(asSent(event));
    ids.insert(event.id);
  }
  const Json answer = co_await signedPost(
      "events", {.operation = "events", .maximumBytes = UpdateLimits::kMaximumMetadataBytes},
      {{"events", std::move(sent)}}, std::move(authorization));
  auto accepted = fromJson<std::set<std::string>>(answer.at("acceptedIds"));
  // `includes` needs both sides sorted, which sets are. The service may take fewer events than
  // were sent, but an id that was not sent makes the whole answer invalid.
  require(std::ranges::includes(ids, accepted));
  co_return accepted;
}

}  // namespace velmor
