#pragma once

#include <functional>
#include <string>
#include <vector>

#include "account/account_model.h"
#include "core/formats.h"
#include "desktop/row.h"

namespace velmor {

/// The billing screens: what an account's plan is, what it allows and what is left of it.
struct BillingScreen {
  const AccountState& account;
  const Formats& formats;
  /// The credits alone, and where to buy more.
  bool showPacks = false;
  /// The plan's limits are listed under it.
  bool showPlan = false;
  /// The last page could not be opened.
  bool handoffError = false;
  /// The session and the account still allow a change.
  bool usable = true;

  std::function<void()> openCredits;
  std::function<void()> togglePlan;
  /// For a page where the plan can be changed.
  std::function<void(const std::string& url)> handOff;
  std::function<void(const std::string& url)> openPage;
};

std::vector<Row> billingRows(const BillingScreen& screen);

// Its parts, in plan_usage.cpp.
Row creditsCard(const BillingScreen& screen);
Row planUsage(const BillingScreen& screen);
Row planDetails(const BillingScreen& screen);
/// A date of the service for a person; none when it is none.
std::optional<std::string> billingDateText(const std::optional<std::string>& date, const Formats& formats,
                                           bool includeTime = false);

}  // namespace velmor
