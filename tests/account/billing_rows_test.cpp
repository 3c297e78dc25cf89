/*
 * Feeds account JSON through billingRows and compares the resulting rows, as plain text, with what
 * a reader should see. A table entry becomes an AccountState, is formatted for the entry's locale
 * and mode, and comes back from shown() as lines of text. The test walks the table and appends the
 * two legal links that close every expected text. Entries share nothing but the time zone of the
 * process, which has to be set before the first one is formatted because the expected days depend
 * on it.
 */
#include "account/billing_rows.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "core/record_json.h"
#include "support/plain_spaces.h"
#include "support/rows.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// What the service tells of an account, and what a person in that country reads.
struct Case {
  const char* locale;
  const char* mode;  // "plan", "details" with the plan's limits, or "credits"
  // JSON with up to five members that shown() reads: profile, plan, wallet, loading and error.
  // What is left out matters as much as what is there: a plan without any userLimit yields "Plan
  // details unavailable.", and a currentPeriodEnd of "soon" yields no line for the period instead
  // of an error.
  const char* account;
  // Starts with a line break because the raw string opens on the line above its first row. The
  // legal links are left out here, so an entry without rows of its own is a single line break.
  std::string expected;
};

// Record occurs only in the return type, so it cannot be deduced and the caller has to name it.
template <class Record>
std::optional<Record> recordIn(const Json& account, const char* name) {
  // A missing member has to stay nullopt. A default record in its place would make details that
  // have not arrived look like details that are empty, and the first four entries depend on that
  // difference.
  return account.contains(name) ? std::optional(fromJson<Record>(account.at(name))) : std::nullopt;
}

std::string shown(const Case& one) {
  const Json account = parseJson(one.account);
  // The JSON member "plan" fills the subscription. The profile may name a plan too, and then its
  // currentPlanKey wins: "pro" over a subscription to "free" shows Pro, and "free" over "pro"
  // shows Free, without the monthly interval that belongs to pro.
  const AccountState state{.profile = recordIn<AccountProfile>(account, "profile"),
                           .subscription = recordIn<AccountSubscription>(account, "plan"),
                           .wallet = recordIn<AccountWallet>(account, "wallet"),
                           .loading = account.value("loading", false),
                           .error = optionalText(account, "error")};
  // One locale fills all three places, so numbers, prices and dates agree within an entry. Prices
  // come in minor units: 4990000 inr reads ₹49,900 in en_IN, and 49950 EUR reads 499,50 € in
  // de_DE. Grouping follows the locale as well, 1,25,000 in India and 1.000 in Germany, while the
  // wording stays English.
  const Formats formats({one.locale, one.locale, one.locale});
  const std::string mode = one.mode;
  // Mode "plan" sets neither flag, as would a misspelt mode. With showPlan the limits also appear
  // beneath the plan and its button reads "Hide plan" instead of "View plan"; with showPacks the
  // rows are about credits and leave the plan out.
  const auto rows = billingRows(
      {.account = state, .formats = formats, .showPacks = mode == "credits", .showPlan = mode == "details"});
  // Locale data puts no-break spaces into texts such as "499,50 €". Plain ones let the table be
  // typed and compared by eye.
  return withPlainSpaces(textOf(rows));
}

// In the German entry with a wallet, the personal credits add up to 400 + 200 = 600 of 1000, hence
// 60 %. The 9 without a scope are not counted, and the 200 with an unreadable date count as
// remaining but not as expiring. Twelve uploads out of 10 stop at 100 %, and 1288490189 of
// 10737418240 bytes make 12 %. In the entry after it, 9223372036854775807 + 400 exceeds a signed
// 64-bit integer, so the remaining credits are left out while the 400 that expire are still
// announced.
const Case kCases[] = {
    {"en_US", "plan", R"({"loading": true})",
     R"(
Loading account details…
)"},
    {"en_US", "credits", R"({})",
     R"(
Loading account details…
Refresh to load your billing details.
)"},
    {"en_US", "plan", R"({"error": "No."})",
     R"(
Your plan
Current plan unavailable. Refresh to try again.
)"},
    {"en_US", "credits", R"({"error": "No."})",
     R"(
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "free", "status": "active", "currentPeriodEnd": "2026-03-14T19:00:00Z"}})",
     R"(
Your plan
Free
[View plan]
Plan limits
Plan details unavailable.
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"en_IN", "details",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro_plus", "status": "active", "cancelAtPeriodEnd": false, "currentPeriodEnd": "2026-03-14T19:00:00.25Z",
      "currentPlan": {"planKey": "pro_plus", "interval": "year", "priceAmountMinor": 4990000, "priceCurrency": "inr"},
      "userLimit": {"monthlyCreditsGrant": 125000, "monthlyUploadLimit": 0, "fileUploadLimitMb": 25.5, "totalStorageLimitGb": 10, "batchUploadLimit": 20}}})",
     R"(
Your plan
Your subscription is managed through Velmor.Law. On the web, open your account menu and choose Subscription to manage or cancel your plan.
--
Pro Plus
₹49,900 / year
[Hide plan]
Ends 15 Mar 2026
1,25,000 monthly credits
0 uploads per month
25.5 MB per file
10 GB storage
20 files per batch
Plan limits
1,25,000 monthly credits
0 uploads per month
25.5 MB per file
10 GB storage
20 files per batch
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"de_DE", "plan",
     R"({"loading": true, "profile": {"email": "a"}, "plan": {"planKey": "pro", "billingProvider": "stripe", "currentPeriodEnd": "2026-03-14T19:00:00Z",
      "currentPlan": {"planKey": "pro", "interval": "month", "priceAmountMinor": 49950, "priceCurrency": "EUR"}, "userLimit": {"fileUploadLimitMb": 25.5}}})",
     R"(
Your plan
Your subscription is managed through Velmor.Law. On the web, open your account menu and choose Subscription to manage or cancel your plan.
--
Pro
499,50 € / month
[View plan]
Current period ends 15. März 2026
Plan limits
25,5 MB per file
Continue in your browser with the same Velmor.Law account.
(Manage plan on the website)
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a", "organization": {"name": "F", "role": "member"}}, "plan": {"planKey": "team", "status": "active"}})",
     R"(
Your plan
Your organisation manages this subscription. Contact your administrator to make changes.
--
Team
[View plan]
Plan limits
Plan details unavailable.
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a", "organization": {"name": "F", "role": "owner"}}, "plan": {"planKey": "team", "status": "active", "cancelAtPeriodEnd": true, "currentPeriodEnd": "2026-03-14T19:00:00Z", "currentPlan": {"planKey": "team", "interval": "month"}}})",
     R"(
Your plan
Your subscription is managed through Velmor.Law. On the web, open your account menu and choose Subscription to manage or cancel your plan.
--
Team
Monthly
[View plan]
Ends Mar 15, 2026
Plan limits
Plan details unavailable.
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro", "offlineBilling": {"managed": true, "source": "contract"}}})",
     R"(
Your plan
Velmor.Law manages this plan directly. Contact your account representative to make changes.
--
Pro
[View plan]
Plan limits
Plan details unavailable.
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro", "billingProvider": "Stripe"}})",
     R"(
Your plan
--
Pro
[View plan]
Plan limits
Plan details unavailable.
Contact support to manage your plan.
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "free", "appleCheckoutPending": true}})",
     R"(
Your plan
Your Apple purchase is pending. Your plan will update after confirmation.
Free
[View plan]
Plan limits
Plan details unavailable.
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a", "currentPlanKey": "free"}, "plan": {"planKey": "pro", "appleBilling": {"status": "retry"}, "currentPlan": {"planKey": "pro", "interval": "month"}, "currentPeriodEnd": "2026-03-14T19:00:00Z"}})",
     R"(
Your plan
Your paid Apple plan has expired. Apple is retrying the payment. Check your payment method with Apple to restore access.
--
Free
[View plan]
Plan limits
Plan details unavailable.
[Manage subscription with Apple]
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro", "appleBilling": {"status": "grace", "currentPeriodEnd": "2026-03-20T19:00:00Z"}, "currentPlan": {"planKey": "pro", "interval": "month"}, "currentPeriodEnd": "2026-03-14T19:00:00Z"}})",
     R"(
Your plan
Apple couldn’t renew your subscription. You still have access during the grace period. Check your payment method with Apple.
--
Pro
Monthly
[View plan]
Grace period ends Mar 21, 2026
Plan limits
Plan details unavailable.
[Manage subscription with Apple]
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro", "appleBilling": {"status": "active"}, "currentPlan": {"planKey": "pro", "interval": "year", "priceAmountMinor": 100, "priceCurrency": "USD"}, "currentPeriodEnd": "soon"}})",
     R"(
Your plan
You purchased one year of access through Apple. This plan does not renew automatically.
--
Pro
Annual
[View plan]
Plan limits
Plan details unavailable.
[Manage subscription with Apple]
)"},
    {"en_US", "credits",
     R"({"profile": {"email": "a"}, "plan": {"planKey": "pro", "appleBilling": {"status": "active"}}})",
     R"(
Continue in your browser with the same Velmor.Law account.
[Add credits on the website]
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a", "currentPlanKey": "pro", "freeTrial": {"endAt": "2026-03-14T19:00:00.000Z"}}, "plan": {"planKey": "free", "currentPlan": {"planKey": "basic"}}})",
     R"(
Your plan
Pro
Free trial
[View plan]
Ends Mar 15, 2026
Plan limits
Plan details unavailable.
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"en_IN", "credits",
     R"({"wallet": {"totalAvailable": 1250000, "organizationBalance": 1, "reservedCredits": 1, "aiOnlyCredits": 300,
      "appleCreditPacks": [{"credits": 100, "expiresAt": "2026-03-14T19:00:00Z"}, {"credits": 200, "expiresAt": "later"}]}})",
     R"(
Available credits
12,50,000
Includes 1 organisation credits.
1 reserved for work in progress.
--
300 of your credits are for generative AI only.
100 Apple credits expire 15 Mar 2026, 12:30 am
Refresh to load your billing details.
)"},
    {"de_DE", "plan",
     R"({"profile": {"email": "a", "userLimit": {"monthlyCreditsGrant": 1000, "monthlyUploadLimit": 10},
      "consumptionDetails": {"monthlyUploadCount": 12, "storageUsedBytes": 1288490189, "storageLimitBytes": 10737418240}},
      "plan": {"planKey": "pro", "currentPlan": {"planKey": "pro", "interval": "month"}},
      "wallet": {"totalAvailable": 1, "subscriptionCreditsExpiring": [{"credits": 400, "expiresAt": "2026-03-14T19:00:00Z", "scope": "personal"},
      {"credits": 200, "expiresAt": "later", "scope": "personal"}, {"credits": 9, "expiresAt": "2026-03-14T19:00:00Z"}, {"credits": 0, "expiresAt": "2026-03-14T19:00:00Z", "scope": "personal"}]}})",
     R"(
Your plan
Pro
Monthly
[View plan]
Plan limits
Plan credits remaining
600 / 1.000
60 %
400 plan credits expire 15. März 2026
Uploads this month
12 / 10
100 %
Storage used
1,29 GB / 10,74 GB
12 %
Available credits
1
[View credits]
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"en_US", "plan", R"({"profile": {"email": "a", "userLimit": {"monthlyCreditsGrant": 1000}},
      "plan": {"planKey": "pro", "currentPlan": {"planKey": "pro", "interval": "month"}},
      "wallet": {"totalAvailable": 1, "subscriptionCreditsExpiring": [{"credits": 9223372036854775807, "expiresAt": "x", "scope": "personal"}, {"credits": 400, "expiresAt": "2026-03-14T19:00:00Z", "scope": "personal"}]}})",
     R"(
Your plan
Pro
Monthly
[View plan]
Plan limits
400 plan credits expire Mar 15, 2026
Available credits
1
[View credits]
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
    {"en_US", "plan",
     R"({"profile": {"email": "a", "userLimit": {"monthlyCreditsGrant": 1000}, "consumptionDetails": {"monthlyUploadCount": 3, "monthlyUploadLimit": 0}},
      "plan": {"planKey": "pro", "currentPlan": {"planKey": "pro", "interval": "month"}},
      "wallet": {"totalAvailable": 1, "subscriptionCreditsExpiring": []}})",
     R"(
Your plan
Pro
Monthly
[View plan]
Plan limits
Plan credits remaining
0 / 1,000
0 %
Available credits
1
[View credits]
Continue in your browser with the same Velmor.Law account.
[Manage plan on the website]
)"},
};

}  // namespace

// Who can change a plan decides the last rows. A member of an organisation and a plan with managed
// offline billing get no button for it, an owner gets the website, and an Apple plan leads to
// Apple. The provider's name is matched with its case: "stripe" leads to the website, "Stripe" to
// support. In the grace period Apple's own end date counts, so Mar 21 is shown and not Mar 15.
TEST(BillingRows, SayWhatThePlanIsWhatIsLeftAndWhoCanChangeIt) {
  // Kolkata is 5:30 ahead of UTC, so 19:00Z on 14 March is 12:30 am on the 15th there. Dates
  // formatted in UTC would show the 14th and fail.
  setenv("TZ", "Asia/Kolkata", 1);
  for (const auto& one : kCases) {
    // EXPECT_EQ carries on after a mismatch, so one run reports all entries that differ, each with
    // its JSON. The leading line break matches the one that opens the raw strings.
    EXPECT_EQ("\n" + shown(one), one.expected + "[Terms of Use]\n[Privacy Policy]\n") << one.account;
  }
}
