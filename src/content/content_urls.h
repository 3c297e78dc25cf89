#pragma once

#include <map>
#include <string>

#include "core/clock.h"
#include "core/notifications.h"
#include "vault/readable_asset.h"

namespace velmor {

/// Hands out addresses under which the page reads stored assets without learning where they lie. An address
/// is good for 12 hours, any number of times, and at most until its account ends. Main loop only.
class ContentURLRegistry {
 public:
  static constexpr auto kScheme = "velmor-content";

  explicit ContentURLRegistry(const MobileAccountCoordinator& accounts, Clock& clock = Clock::system());

  /// A new address each time. Throws `OfflineError::accountChanged`.
  std::string url(const OfflineReadableAsset& asset);
  /// Throws `OfflineError::unauthorized` for anything but a good address, and `accountChanged`.
  OfflineReadableAsset asset(const std::string& url) const;

 private:
  struct Ticket {
    OfflineReadableAsset asset;
    Clock::Instant issuedAt;
  };
  bool isFresh(const Ticket& ticket) const;
  void dropOthers();
  void makeRoom();

  const MobileAccountCoordinator& accounts_;
  Clock& clock_;
  std::map<std::string, Ticket> tickets_;
  Observer accountChange_;
};

}  // namespace velmor
