#include "content/content_urls.h"

#include <algorithm>
#include <chrono>

#include "core/identifiers.h"
#include "core/offline_error.h"
#include "core/outcome.h"
#include "core/text.h"

namespace velmor {
namespace {

constexpr std::chrono::hours kLifetime{12};
constexpr std::size_t kMostTickets = 10'000;

std::string addressOf(const std::string& ticket) {
  return std::string(ContentURLRegistry::kScheme) + "://asset/" + ticket;
}

}  // namespace

ContentURLRegistry::ContentURLRegistry(const MobileAccountCoordinator& accounts, Clock& clock)
    : accounts_(accounts), clock_(clock) {
  // The next account may have addresses by then.
  accountChange_ = observe<MobileAccountChanged>([this](const auto&) { dropOthers(); });
}

bool ContentURLRegistry::isFresh(const Ticket& ticket) const {
  return clock_.now() - ticket.issuedAt < kLifetime;
}

void ContentURLRegistry::dropOthers() {
  std::erase_if(tickets_, [this](const auto& entry) {
    return !attempt([&] { accounts_.ensureCurrent(entry.second.asset.account); });
  });
}

std::string ContentURLRegistry::url(const OfflineReadableAsset& asset) {
  accounts_.ensureCurrent(asset.account);
  if (tickets_.size() >= kMostTickets) makeRoom();
  const auto url = addressOf(asciiLowerCased(newUuid()));
  tickets_.emplace(url, Ticket{asset, clock_.now()});
  return url;
}

void ContentURLRegistry::makeRoom() {
  std::erase_if(tickets_, [this](const auto& entry) { return !isFresh(entry.second); });
  if (tickets_.size() < kMostTickets) return;
  tickets_.erase(
      std::ranges::min_element(tickets_, {}, [](const auto& entry) { return entry.second.issuedAt; }));
}

OfflineReadableAsset ContentURLRegistry::asset(const std::string& url) const {
  // Whole addresses are compared, so nothing can be added to one.
  const auto ticket = tickets_.find(url);
  if (ticket == tickets_.end() || !isFresh(ticket->second)) throw OfflineError::unauthorized();
  accounts_.ensureCurrent(ticket->second.asset.account);
  return ticket->second.asset;
}

}  // namespace velmor
