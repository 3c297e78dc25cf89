/*
 * Builds the list of automations that this program announces by matching its own actions with the
 * catalog of the service. With a readable catalog of version 1, an action is listed only if
 * exactly one entry names it and provider, client, contract version and modes agree. Otherwise
 * each action is listed with all its own modes and without a price, and `catalog_available` is
 * false.
 */
#include "runs/computer_use_capabilities.h"

#include <algorithm>
#include <string>

#include "research/record_fields.h"
#include "research/research_request.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr auto kClient = "macos_desktop";

/// The one entry of the catalog for this action; null when there is none, or more than one.
Json offerFor(const ComputerUseAction& action, const Json& automations) {
  // Null also means that no entry was found yet, which is how a second match is noticed below.
  Json offer;
  for (const auto& entry : automations) {
    if (optionalText(entry, "action_id") != action.id) continue;
    if (!offer.is_null()) return nullptr;
    offer = entry;
  }
  return offer;
}

/// Those that both sides know, in our order.
Json modesIn(const Json& offer) {
  const Json& offered = textsAt(offer, "modes");
  Json modes = Json::array();
  // Going through our list sets the order and drops strangers: "research", "other", "search"
  // becomes "search", "research".
  for (const auto mode : SCCRunPolicy::kModes) {
    if (std::ranges::find(offered, Json(mode)) != offered.end()) modes.push_back(mode);
  }
  return modes;
}

// Having no mode in common counts as a mismatch, so no entry goes out with an empty list of modes.
bool fits(const ComputerUseAction& action, const Json& offer) {
  return optionalText(offer, "provider") == action.provider &&
         optionalText(offer, "execution_client") == kClient &&
         SCCRunPolicy::creditAmount(offer, "contract_version") == 2 && !modesIn(offer).empty();
}

Json capability(const ComputerUseAction& action, bool connected) {
  return {{"action_id", action.id},  {"provider", action.provider},  {"display_name", action.displayName},
          {"contract_version", 2},   {"execution_client", kClient},  {"modes", SCCRunPolicy::kModes},
          {"experience_version", 1}, {"search_controls_version", 1}, {"connected", connected}};
}

Json offeredCapability(const ComputerUseAction& action, const Json& offer, bool connected) {
  Json entry = capability(action, connected);
  entry["modes"] = modesIn(offer);
  const Json& billing = objectAt(offer, "billing");
  const auto credits = SCCRunPolicy::creditAmount(billing, "credits");
  // Without the right action or a readable amount the entry still goes out, only without
  // `billing`.
  if (optionalText(billing, "action") == "RESEARCH" && credits) {
    entry["billing"] = {{"action", "RESEARCH"}, {"credits", *credits}};
  }
  return entry;
}

}  // namespace

Json computerUseCapabilities(const Json& catalog, bool connected) {
  // The key must exist before a constant object is indexed, so `contains` comes before the look at
  // its type. The loop below indexes it only when this holds.
  const bool isKnown = SCCRunPolicy::creditAmount(catalog, "automation_catalog_version") == 1 &&
                       catalog.contains("automations") && catalog["automations"].is_array();
  Json automations = Json::array();
  for (const auto& action : kComputerUseActions) {
    if (!isKnown) {
      automations.push_back(capability(action, connected));
      continue;
    }
    const Json offer = offerFor(action, catalog["automations"]);
    if (fits(action, offer)) automations.push_back(offeredCapability(action, offer, connected));
  }
  return {{"automation_catalog_version", 1},
          {"automations", std::move(automations)},
          {"catalog_available", isKnown}};
}

}  // namespace velmor
