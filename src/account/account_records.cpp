/*
 * Draws conclusions and sentences from the account records: who manages a plan, what it costs,
 * which credits are the person's own, and what AI permission means for them. The methods read
 * their record and their arguments and change neither, so they can be called in any order. Some
 * build on each other: management() decides from effectiveProvider(), and title() asks
 * isCurrent(). Fields that the service left out lead to a fallback, an empty text or none.
 */
#include "account/account_records.h"

#include <algorithm>
#include <ranges>

#include "core/text.h"

namespace velmor {
namespace {

/// The disclosure whose texts this program shows.
constexpr auto kCurrentDisclosure = "2026-12-16.1";
constexpr std::array kFeatures = {"Vexi™ answers",     "legal research", "drafting",
                                  "document analysis", "translation",    "case summaries"};
constexpr auto kStillPossible = " You can still view saved work and manage your account.";

/// The features that need permission, as part of a sentence.
std::string features(const std::string& last) {
  std::string list = kFeatures.front();
  for (const auto* feature : kFeatures | std::views::drop(1)) {
    // The last feature is recognised by its pointer and joined with the given word, without a
    // comma: features("or") ends in "translation or case summaries".
    list += (feature == kFeatures.back() ? " " + last + " " : ", ") + std::string(feature);
  }
  return list;
}

}  // namespace

std::string AccountProfile::displayName() const {
  // Trimming removes the space left over when one name is missing, and leaves an empty text when
  // both are.
  return trimmed(given_name.value_or("") + " " + family_name.value_or(""));
}

std::optional<std::string> AccountProfile::role() const {
  return organization ? organization->role : std::nullopt;
}

std::optional<std::string> AccountSubscription::Plan::priceText(const Formats& formats) const {
  // A missing amount is treated like a negative one and gives no text. An amount of 0 is a price
  // and is shown.
  if (priceAmountMinor.value_or(-1) < 0 || !priceCurrency) return std::nullopt;
  return formats.money(*priceAmountMinor, *priceCurrency);
}

std::string AccountSubscription::effectiveProvider() const {
  constexpr std::array kActive = {"active", "trialing", "past_due"};
  // The order decides: an Apple record outweighs a named provider, and that outweighs an offline
  // arrangement. The status is looked at only when none of these is there.
  if (appleBilling) return "apple";
  if (billingProvider) return *billingProvider;
  if (offlineBilling && offlineBilling->managed) {
    return offlineBilling->source == "organization" ? "organization" : "offline";
  }
  const bool isActive = std::ranges::find(kActive, status.value_or("")) != kActive.end();
  // With no provider named, a paid plan that is "past_due" gives "stripe", and one with any status
  // outside the list gives "none".
  return isActive && planKey != "free" ? "stripe" : "none";
}

AccountSubscription::Management AccountSubscription::management(
    const std::optional<std::string>& role) const {
  const auto provider = effectiveProvider();
  if (provider == "apple") return Management::apple;
  // A pending checkout comes after running Apple billing but before the firm, so it hides the
  // other ways of managing the plan until it is settled.
  if (appleCheckoutPending.value_or(false)) return Management::pending;
  // In a team plan a person without a role counts as not being the owner. The owner goes on to the
  // tests below.
  if (provider == "organization" || (planKey == "team" && role != "owner")) return Management::organisation;
  if (provider == "offline") return Management::managed;
  return provider == "stripe" || provider == "none" ? Management::website : Management::unknown;
}

std::vector<AccountWallet::Lot> AccountWallet::personalExpiringLots() const {
  // A copy, so the record keeps all its lots. A lot without a scope is dropped like one of another
  // scope.
  auto lots = subscriptionCreditsExpiring.value_or(std::vector<Lot>());
  std::erase_if(lots, [](const Lot& lot) { return lot.scope != "personal" || lot.credits <= 0; });
  return lots;
}

bool AccountAIConsent::isCurrent() const {
  // A matching version isn't enough: at least one provider must be named, and none may be blank.
  return version == kCurrentDisclosure && !providers.empty() && std::ranges::count(providers, "") == 0;
}

std::string AccountAIConsent::title() const {
  // `!allowed` is true only while undecided. After a no, the title is the plain one.
  return !allowed && isCurrent() ? "Allow AI data sharing?" : "AI data sharing";
}

std::optional<AccountAIConsent::Notice> AccountAIConsent::notice() const {
  // Tests for undecided, not for a no; that is told apart below, once a value is known to be
  // there.
  if (!allowed) {
    return Notice{"Most features need your permission",
                  "Without permission, you won’t be able to use " + features("or") + "." + kStillPossible};
  }
  if (*allowed) return std::nullopt;
  return Notice{"Most features are unavailable", "You can’t use " + features("or") + "." + kStillPossible};
}

std::string AccountAIConsent::turnOffWarning() {
  return "Most features will stop working across your devices, including " + features("and") +
         ". Work in progress may stop." + kStillPossible;
}

std::string AccountDeletionOptions::Firm::Member::label() const {
  // The address stands alone when the name is missing or merely repeats it.
  return name.empty() || name == email ? email : name + " (" + email + ")";
}

std::string AccountDeletionOptions::Firm::transferScope() const {
  return role == Role::owner ? "firm ownership, your cases and assignments" : "your cases and assignments";
}

const AccountDeletionOptions::Firm::Member* AccountDeletionOptions::Firm::member(
    const std::string& userId) const {
  // The pointer leads into `members` and is good only until that list changes or goes away.
  const auto found = std::ranges::find(members, userId, &Member::userId);
  return found == members.end() ? nullptr : &*found;
}

}  // namespace velmor
