// What an account has, what its plan allows, and how much of that is used.
#include <algorithm>
#include <numeric>

#include "account/account_rows.h"
#include "account/billing_rows.h"
#include "core/dates.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr auto kQuiet = "subheadline secondary";

// The subscription's limits win as a whole over the profile's. A single value missing from them is
// not filled in from the profile.
std::optional<AccountLimits> planLimits(const AccountState& account) {
  if (account.subscription && account.subscription->userLimit) return account.subscription->userLimit;
  return account.profile ? account.profile->userLimit : std::nullopt;
}

// Gives an empty list without a wallet, so callers can loop without asking first.
std::vector<AccountWallet::Lot> personalLots(const AccountState& account) {
  return account.wallet ? account.wallet->personalExpiringLots() : std::vector<AccountWallet::Lot>();
}

// The bar is held between 0 and 1 while the text keeps the true figures: 120 used of 100 reads
// "120 / 100" beside a full bar.
Row usageRow(const std::string& title, const std::string& used, const std::string& limit, double fraction) {
  return {.kind = column,
          .id = title,
          .spacing = 6,
          .rows = {{.text = title, .style = "headline"},
                   {.text = used + " / " + limit, .style = "secondary digits"},
                   {.kind = progress, .label = title, .fraction = std::clamp(fraction, 0.0, 1.0)}}};
}

// `whole` must not be zero; the callers here check that first. Both are converted before dividing,
// as 1 / 4 in whole numbers would give 0 instead of 0.25.
double shareOf(std::int64_t part, std::int64_t whole) {
  return static_cast<double>(part) / static_cast<double>(whole);
}

/// The plan's credits of this month, if the service tells enough to say what is left of them.
void addPlanCredits(std::vector<Row>& rows, const BillingScreen& screen) {
  const auto& [account, formats] = std::tie(screen.account, screen.formats);
  const auto limits = planLimits(account);
  const auto grant = limits ? limits->monthlyCreditsGrant.value_or(0) : 0;
  const bool isMonthly = account.subscription && account.subscription->currentPlan &&
                         account.subscription->currentPlan->interval == "month";
  // The grant is per month, so it can only be compared with the lots when the plan is billed by
  // the month.
  if (grant < 1 || !isMonthly || !account.wallet || !account.wallet->subscriptionCreditsExpiring) return;
  std::int64_t left = 0;
  // With a grant of 1000, lots of 600 and 300 give 900 left and a bar at 0.9. Lots of 600 and 500
  // stop at the second, since 500 is more than the remaining 400, and no row appears at all. No
  // lots means 0 left, which is shown.
  for (const auto& lot : personalLots(account)) {
    // Also where a sum would be too large to count.
    if (lot.credits > grant - left) return;
    left += lot.credits;
  }
  rows.push_back(
      usageRow("Plan credits remaining", formats.number(left), formats.number(grant), shareOf(left, grant)));
}

void addConsumption(std::vector<Row>& rows, const BillingScreen& screen,
                    const AccountProfile::Consumption& used) {
  const auto limits = planLimits(screen.account);
  // The account's own limit comes before the plan's. A limit of 0 counts as present, so it does
  // not fall back to the plan; the check below then leaves the row out.
  const auto uploads = used.monthlyUploadLimit ? used.monthlyUploadLimit
                       : limits                ? limits->monthlyUploadLimit
                                               : std::nullopt;
  const auto& formats = screen.formats;
  if (used.monthlyUploadCount && uploads.value_or(0) > 0) {
    rows.push_back(usageRow("Uploads this month", formats.number(*used.monthlyUploadCount),
                            formats.number(*uploads), shareOf(*used.monthlyUploadCount, *uploads)));
  }
  // Both figures must be known, and the limit at least 1, because it becomes the divisor in
  // shareOf().
  if (used.storageUsedBytes && used.storageLimitBytes.value_or(0) >= 1) {
    rows.push_back(usageRow("Storage used", formats.bytes(*used.storageUsedBytes),
                            formats.bytes(*used.storageLimitBytes),
                            shareOf(*used.storageUsedBytes, *used.storageLimitBytes)));
  }
}

}  // namespace

// Gives nothing for a date that is missing or can't be read, which the callers here take as a sign
// to leave out the whole line.
std::optional<std::string> billingDateText(const std::optional<std::string>& date, const Formats& formats,
                                           bool includeTime) {
  const auto moment = isoDate(date.value_or(""));
  if (!moment) return std::nullopt;
  return includeTime ? formats.dateAndTime(*moment) : formats.date(*moment);
}

// Needs a wallet: the caller must make sure that `screen.account.wallet` is set. Amounts that are
// missing or below 1 add no line.
Row creditsCard(const BillingScreen& screen) {
  const auto& wallet = *screen.account.wallet;
  const auto& formats = screen.formats;
  Row all{.kind = card, .id = "account-credits", .spacing = 12};
  all.rows = {{.text = "Available credits", .style = "headline"},
              {.text = formats.number(wallet.totalAvailable), .style = "large-title digits"}};
  if (wallet.organizationBalance.value_or(0) >= 1) {
    all.rows.push_back(
        {.text = "Includes " + formats.number(*wallet.organizationBalance) + " organisation credits."});
  }
  if (wallet.reservedCredits.value_or(0) >= 1) {
    all.rows.push_back({.text = formats.number(*wallet.reservedCredits) + " reserved for work in progress.",
                        .style = "secondary"});
  }
  if (wallet.aiOnlyCredits.value_or(0) >= 1) {
    all.rows.push_back({.kind = divider});
    all.rows.push_back(
        {.text = formats.number(*wallet.aiOnlyCredits) + " of your credits are for generative AI only.",
         .style = "subheadline headline"});
    // Packs are listed only beneath the line about AI credits, so they stay hidden when that
    // amount is missing or zero. value_or() makes a copy here, which lives as long as the loop.
    for (const auto& pack : wallet.appleCreditPacks.value_or(std::vector<AccountWallet::Lot>())) {
      const auto end = billingDateText(pack.expiresAt, formats, true);
      if (!end) continue;
      all.rows.push_back(
          {.text = formats.number(pack.credits) + " Apple credits expire " + *end, .style = "subheadline"});
    }
  }
  // A screen that already shows the packs needs no button leading to them.
  if (!screen.showPacks) {
    all.rows.push_back({.kind = button,
                        .id = account_rows::wayTo(NativeAccountSection::credits),
                        .text = "View credits",
                        .icon = "AccountCredits-symbolic",
                        .onPress = screen.openCredits});
  }
  return all;
}

// Combines what is left of the monthly credits, the expiry of each lot and the consumption. Each
// part drops out by itself when its figures are missing, so the card may hold little more than its
// heading.
Row planUsage(const BillingScreen& screen) {
  const auto& profile = screen.account.profile;
  const auto lots = personalLots(screen.account);
  Row all{.kind = card, .id = "account-usage", .spacing = 14};
  all.rows.push_back({.kind = heading, .text = "Plan limits", .style = "subtitle"});
  addPlanCredits(all.rows, screen);
  for (const auto& lot : lots) {
    const auto end = billingDateText(lot.expiresAt, screen.formats);
    if (!end) continue;
    all.rows.push_back(
        {.text = screen.formats.number(lot.credits) + " plan credits expire " + *end, .style = kQuiet});
  }
  if (profile && profile->consumptionDetails) {
    // Consumption rows carry their limits with them. The bare limits of planDetails() step in only
    // when there are neither consumption details nor lots.
    addConsumption(all.rows, screen, *profile->consumptionDetails);
  } else if (lots.empty()) {
    all.rows.push_back(planDetails(screen));
  }
  return all;
}

// Lists the limits alone, with no usage beside them. Where no limits are known at all, a single
// line says so.
Row planDetails(const BillingScreen& screen) {
  const auto limits = planLimits(screen.account);
  if (!limits) return {.text = "Plan details unavailable.", .style = "secondary"};
  Row all{.kind = column, .id = "account-plan-details", .style = "subheadline", .spacing = 8};
  // Tests whether a limit is present, not whether it is above zero: a limit of 0 uploads is shown
  // as "0 uploads per month", while an unknown one is left out.
  const auto add = [&](const auto& limit, const char* what) {
    if (limit) all.rows.push_back({.text = screen.formats.number(*limit) + what});
  };
  add(limits->monthlyCreditsGrant, " monthly credits");
  add(limits->monthlyUploadLimit, " uploads per month");
  add(limits->fileUploadLimitMb, " MB per file");
  add(limits->totalStorageLimitGb, " GB storage");
  add(limits->batchUploadLimit, " files per batch");
  return all;
}

}  // namespace velmor
