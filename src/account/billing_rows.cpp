/*
 * Turns the account's state into the rows of the billing and credits sections. Plan first settles
 * what profile and subscription say together: which plan counts, who bills it and when it ends.
 * The card, the hand-off button and the links are then built from those answers, with usage and
 * credits added from plan_usage.cpp. Nothing is kept between calls: what the person does goes out
 * through the callbacks in BillingScreen and shows in the next set of rows.
 */
#include "account/billing_rows.h"

#include <tuple>

#include "core/build_settings.h"
#include "core/text.h"

namespace velmor {
namespace {

using enum Row::Kind;
using Management = AccountSubscription::Management;

/// What the screen says of the plan, worked out from everything that the service tells about it.
class Plan {
 public:
  // Keeps references into the account state, so a Plan must not outlast it. billingRows() makes
  // one for a single pass.
  explicit Plan(const AccountState& account)
      : profile_(account.profile), subscription_(account.subscription) {}

  // None exactly when there is no subscription. The role comes from the profile and is passed as
  // none until that has loaded.
  std::optional<Management> management() const {
    if (!subscription_) return std::nullopt;
    return subscription_->management(profile_ ? profile_->role() : std::nullopt);
  }
  /// Who bills the plan: "organization" also when only the firm can change it.
  std::string billingSource() const {
    if (!subscription_) return "none";
    return management() == Management::organisation ? "organization" : subscription_->effectiveProvider();
  }
  // Either source is enough: a free trial in the profile, or a subscription whose status is
  // "trialing".
  bool isTrial() const { return hasTrial() || (subscription_ && subscription_->status == "trialing"); }
  bool isRetried() const { return subscription_ && subscription_->isAppleBillingRetry(); }
  bool isInGrace() const { return subscription_ && subscription_->isAppleGracePeriod(); }

  /// The key of the plan to be shown.
  std::optional<std::string> key() const {
    // The subscription's current plan counts first, except during a free trial or a payment retry,
    // when the profile decides. With "pro" as the current plan and "free" in the profile, a retry
    // shows "free"; otherwise it is "pro". Each step falls through when its source is missing.
    if (!hasTrial() && !isRetried() && current()) return current()->planKey;
    if (profile_ && profile_->currentPlanKey) return profile_->currentPlanKey;
    if (subscription_) return subscription_->planKey;
    return std::nullopt;
  }
  std::optional<std::string> interval() const { return current() ? current()->interval : std::nullopt; }

  std::string note() const;
  std::string subtitle(const Formats& formats) const;
  /// When the present period is over.
  std::string periodLine(const Formats& formats) const;

 private:
  bool hasTrial() const { return profile_ && profile_->freeTrial; }
  // Points into the subscription, or is null when there is no subscription or it names no current
  // plan.
  const AccountSubscription::Plan* current() const {
    return subscription_ && subscription_->currentPlan ? &*subscription_->currentPlan : nullptr;
  }
  std::optional<std::string> periodEnd() const {
    // The profile's trial end goes before the subscription's. A trial without either date falls
    // through to the rules for ordinary periods.
    if (hasTrial() && profile_->freeTrial->endAt) return profile_->freeTrial->endAt;
    if (isTrial() && subscription_ && subscription_->trialEnd) return subscription_->trialEnd;
    // No date is shown when the payment is being retried or the plan is free, even if the service
    // sent one.
    if (isRetried() || key() == "free" || !subscription_) return std::nullopt;
    const auto& apple = subscription_->appleBilling;
    // Apple's own date goes before the one on the subscription, which serves when Apple's is
    // missing.
    return apple && apple->currentPeriodEnd ? apple->currentPeriodEnd : subscription_->currentPeriodEnd;
  }

  const std::optional<AccountProfile>& profile_;
  const std::optional<AccountSubscription>& subscription_;
};

std::string Plan::note() const {
  const auto source = billingSource();
  if (source == "stripe") {
    return "Your subscription is managed through Velmor.Law. On the web, open your account menu and choose "
           "Subscription to manage or cancel your plan.";
  }
  if (source == "offline") {
    return "Velmor.Law manages this plan directly. Contact your account representative to make changes.";
  }
  if (source == "organization") {
    return "Your organisation manages this subscription. Contact your administrator to make changes.";
  }
  // Everything but Apple ends here, including "none": a purchase that is still pending has no
  // billing source of its own yet.
  if (source != "apple") {
    const bool isPending = subscription_ && subscription_->appleCheckoutPending.value_or(false);
    return isPending ? "Your Apple purchase is pending. Your plan will update after confirmation." : "";
  }
  // From here on Apple bills the plan. The order matters: a failed payment is told before the plan
  // is looked at, because during a retry key() may already say "free".
  if (isRetried()) {
    return "Your paid Apple plan has expired. Apple is retrying the payment. Check your payment method with "
           "Apple to "
           "restore access.";
  }
  if (isInGrace()) {
    return "Apple couldn’t renew your subscription. You still have access during the grace period. Check "
           "your "
           "payment method with Apple.";
  }
  if (key() == "free") return "";
  // A year from Apple is a single purchase that does not renew, which is also why periodLine()
  // says "Ends" for it.
  return interval() == "year"
             ? "You purchased one year of access through Apple. This plan does not renew automatically."
             : "Apple manages your subscription.";
}

std::string Plan::subtitle(const Formats& formats) const {
  if (isTrial()) return "Free trial";
  // An interval comes from the current plan, so past this line current() is not null.
  if (isRetried() || key() == "free" || !interval()) return "";
  const bool isYearly = interval() == "year";
  if (billingSource() == "stripe" && current()->planKey == key()) {
    // Without a price the text falls back to "Annual" or "Monthly", as it does for plans billed
    // elsewhere.
    if (const auto price = current()->priceText(formats)) return *price + (isYearly ? " / year" : " / month");
  }
  return isYearly ? "Annual" : "Monthly";
}

std::string Plan::periodLine(const Formats& formats) const {
  const auto date = billingDateText(periodEnd(), formats);
  if (!date) return "";
  // Tells an end from a renewal: a trial, a yearly plan or a cancelled one "Ends", while a monthly
  // plan that goes on has "Current period ends". The grace period goes before both.
  const bool ends = isTrial() || interval() == "year" ||
                    (subscription_ && subscription_->cancelAtPeriodEnd.value_or(false));
  return (isInGrace() ? "Grace period ends " : ends ? "Ends " : "Current period ends ") + *date;
}

Row planCard(const BillingScreen& screen, const Plan& plan) {
  Row all{.kind = card, .id = "account-plan", .spacing = 12};
  all.rows.push_back({.kind = heading, .text = "Your plan", .style = "subtitle"});
  if (const auto note = plan.note(); !note.empty()) all.rows.push_back({.text = note});
  const auto key = plan.key();
  // With no plan known, the card stops at the note and a hint to refresh; there is no button,
  // since there would be no plan to unfold.
  if (!key) {
    all.rows.push_back({.text = "Current plan unavailable. Refresh to try again.", .style = "secondary"});
    return all;
  }
  if (plan.billingSource() != "none") all.rows.push_back({.kind = divider});

  Row title{.kind = column,
            .wide = true,
            .spacing = 4,
            .rows = {{.text = readableName(*key), .style = "headline"}}};
  if (const auto subtitle = plan.subtitle(screen.formats); !subtitle.empty()) {
    title.rows.push_back({.text = subtitle, .style = "secondary"});
  }
  all.rows.push_back({.kind = line,
                      .spacing = 12,
                      .rows = {title,
                               {.kind = button,
                                .id = "account-view-plan",
                                .text = screen.showPlan ? "Hide plan" : "View plan",
                                .expanded = screen.showPlan,
                                .onPress = screen.togglePlan}}});
  if (const auto period = plan.periodLine(screen.formats); !period.empty()) {
    all.rows.push_back({.text = period, .style = "subheadline secondary"});
  }
  // The limits are built only while unfolded, inside the same card, so folding them away is just
  // leaving them out of the next set of rows.
  if (screen.showPlan) all.rows.push_back(planDetails(screen));
  return all;
}

/// Where the person can change what they have.
void addHandoff(std::vector<Row>& rows, const BillingScreen& screen, Management management) {
  // The handler copies the callback and the address, because the rows live on after this call
  // while the BillingScreen it was given may not.
  const auto add = [&](const char* label, std::string url) {
    rows.push_back({.kind = button,
                    .id = "account-hand-off",
                    .text = label,
                    .style = "prominent",
                    .enabled = screen.usable && !screen.account.loading,
                    .onPress = [open = screen.handOff, url = std::move(url)] { open(url); }});
  };
  // Credits lead to the website whoever manages the plan, so this is checked first. A plan managed
  // by an organisation matches no branch and gets no button; its note already says whom to
  // contact.
  if (screen.showPacks || management == Management::website) {
    rows.push_back({.text = "Continue in your browser with the same Velmor.Law account.",
                    .style = "subheadline secondary"});
    add(screen.showPacks ? "Add credits on the website" : "Manage plan on the website",
        std::string(build::kServiceOrigin) + "/subscriptions");
  } else if (management == Management::apple) {
    add("Manage subscription with Apple", std::string(build::kSubscriptionsPage));
  } else if (management == Management::unknown) {
    rows.push_back({.text = "Contact support to manage your plan."});
  }
  // Stays under the button until a later try succeeds, since the screen keeps the flag.
  if (screen.handoffError) {
    rows.push_back({.kind = alert,
                    .text = "Couldn’t open the website. Please try again.",
                    .icon = "emblem-important-symbolic"});
  }
}

Row legalLinks(const BillingScreen& screen) {
  // The handler keeps the bare pointer to the path, so only string literals, which last as long as
  // the program, may be passed here.
  const auto page = [&](const char* id, const char* label, const char* path) {
    return Row{.kind = link, .id = id, .text = label, .onPress = [open = screen.openPage, path] {
                 open(std::string(build::kWebsiteOrigin) + path);
               }};
  };
  return {.kind = line,
          .style = "footnote",
          .spacing = 18,
          .rows = {page("account-terms", "Terms of Use", "/legal/service-terms"),
                   page("account-privacy", "Privacy Policy", "/legal/privacy-policy")}};
}

}  // namespace

// Each part appears as soon as its own data is there, so a slow or failed request leaves the
// others on screen. The links come last in every case.
std::vector<Row> billingRows(const BillingScreen& screen) {
  const auto& account = screen.account;
  const Plan plan(account);
  std::vector<Row> all;
  // The spinner stands for a first load with nothing to show. After an error the plan card takes
  // its place, and says that the plan is unavailable if no key is known.
  if (!account.wallet && !account.subscription && !account.error) {
    all.push_back(
        {.kind = line,
         .spacing = 8,
         .rows = {{.wide = true}, {.kind = spinner}, {.text = "Loading account details…"}, {.wide = true}}});
  } else if (!screen.showPacks) {
    all.push_back(planCard(screen, plan));
  }
  if (!screen.showPacks && (account.subscription || account.profile)) all.push_back(planUsage(screen));
  if (account.wallet) all.push_back(creditsCard(screen));
  if (account.subscription && account.profile) {
    // The subscription is present here, so management() has a value to take.
    addHandoff(all, screen, *plan.management());
  } else if (!account.loading && !account.error) {
    // Not shown while loading or after an error, when the person is already being told something
    // else.
    all.push_back({.text = "Refresh to load your billing details.", .style = "secondary"});
  }
  all.push_back(legalLinks(screen));
  return all;
}

}  // namespace velmor
