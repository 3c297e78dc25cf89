/*
 * Builds the parts of the updater and wires them to each other and to the session. A configuration
 * that is off, or whose reading fails with `UpdateFailure`, becomes none: `http_` then gets a
 * default one, and `updates` gets no delivery.
 */
#include "updates/update_services.h"

#include "core/update_failure.h"
#include "updates/update_log.h"

namespace velmor {
namespace {

/// None when updates are off. Whoever configured them wrongly finds the reason in the log.
std::optional<UpdateConfiguration> enabled(const std::function<UpdateConfiguration()>& read) {
  try {
    auto configuration = read();
    return configuration.enabled ? std::optional(std::move(configuration)) : std::nullopt;
  } catch (const UpdateFailure&) {
    // Only `UpdateFailure` counts as updates being off. Other exceptions leave the constructor.
    logUnusableConfiguration();
    return std::nullopt;
  }
}

}  // namespace

// Members are built in the order of their declaration, whatever this list says. `delivery` uses
// nearly all of them, so `updates` has to stay last. The callbacks copy `needs.authorization`, as
// `needs` itself is only a reference.
UpdateServices::UpdateServices(const Needs& needs)
    : promptingItems_(needs.keyringLabel, UpdateKeychain::kService),
      items_(promptingItems_.quiet()),
      transport_(needs.http, needs.transitFolder),
      configuration_(enabled(needs.configuration)),
      http_(configuration_.value_or(UpdateConfiguration()),
            {.installation = installation_,
             .transport = transport_,
             .removalContexts = removalContexts_,
             .authorization = [read = needs.authorization]() -> Task<UpdateAuthorization> {
               co_return co_await read(false);
             },
             .refreshAuthorization = [read = needs.authorization]() -> Task<UpdateAuthorization> {
               co_return co_await read(true);
             },
             // The session finds out by itself once it is renewed.
             .confirmedRevocation = [read = needs.authorization](std::int64_t) -> Task<> {
               co_await outcome(read(true));
             },
             .clock = needs.clock}),
      ledger_(needs.folder, keychain_, needs.clock),
      updates(resource("NativeBuildRecord.json"), delivery(needs)) {}

std::optional<NativeUpdates::Delivery> UpdateServices::delivery(const Needs& needs) {
  if (!configuration_) return std::nullopt;
  // `unlockKeyring` captures `this`, so it must not be called once this object is gone.
  return NativeUpdates::Delivery{.configuration = *configuration_,
                                 .http = http_,
                                 .ledger = ledger_,
                                 .installation = installation_,
                                 .removalContexts = removalContexts_,
                                 .keychain = keychain_,
                                 .unlockKeyring = [this]() -> Task<> { co_await unlockKeyring(); },
                                 .fence = needs.fence,
                                 .runtime = needs.runtime,
                                 .clock = needs.clock};
}

Task<> UpdateServices::unlockKeyring() {
  // The prompt has to be allowed before the load that may bring it up. The loaded key itself is
  // not used here; the load is made for its effect on the keyring.
  OfflineKeychain::allowPrompt();
  co_await outcome(promptingItems_.load("receipt-key"));
}

Task<Json> UpdateServices::enrollmentRecord() {
  // The installation reaches the keyring through the quiet `items_`, so the unlocking comes first,
  // through `promptingItems_`.
  co_await unlockKeyring();
  co_return co_await installation_.enrollmentRecord();
}

}  // namespace velmor
