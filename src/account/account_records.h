#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/formats.h"

/// What the account API tells of an account. The fields bear the names they travel under. Dates stay texts.
namespace velmor {

/// What a plan allows.
struct AccountLimits {
  std::optional<std::int64_t> monthlyCreditsGrant;
  std::optional<std::int64_t> monthlyUploadLimit;
  std::optional<double> fileUploadLimitMb;
  std::optional<double> totalStorageLimitGb;
  std::optional<std::int64_t> batchUploadLimit;
};

struct AccountProfile {
  struct Organization {
    std::string name;
    std::optional<std::string> role;
  };
  struct Consumption {
    std::optional<std::int64_t> storageUsedBytes;
    std::optional<std::int64_t> storageLimitBytes;
    std::optional<std::int64_t> monthlyUploadCount;
    std::optional<std::int64_t> monthlyUploadLimit;
  };
  struct Trial {
    std::optional<std::string> endAt;
  };

  std::string email;
  std::optional<std::string> given_name;   // NOLINT(readability-identifier-naming)
  std::optional<std::string> family_name;  // NOLINT(readability-identifier-naming)
  std::optional<std::string> phone;
  std::optional<bool> phone_verified;  // NOLINT(readability-identifier-naming)
  std::optional<Organization> organization;
  std::optional<std::string> currentPlanKey;
  std::optional<AccountLimits> userLimit;
  std::optional<Consumption> consumptionDetails;
  std::optional<Trial> freeTrial;

  /// Empty when the service knows no name.
  std::string displayName() const;
  std::optional<std::string> role() const;
};

struct AccountSubscription {
  struct Plan {
    std::string planKey;
    std::optional<std::string> interval;
    std::optional<std::int64_t> priceAmountMinor;
    std::optional<std::string> priceCurrency;

    std::optional<std::string> priceText(const Formats& formats) const;
  };
  struct OfflineBilling {
    bool managed = false;
    std::string source;
  };
  struct AppleBilling {
    std::string status;
    std::optional<std::string> currentPeriodEnd;
  };

  std::string planKey;
  std::optional<Plan> currentPlan;
  std::optional<std::string> status;
  std::optional<std::string> currentPeriodEnd;
  std::optional<bool> cancelAtPeriodEnd;
  std::optional<std::string> trialEnd;
  std::optional<OfflineBilling> offlineBilling;
  std::optional<AccountLimits> userLimit;
  std::optional<AppleBilling> appleBilling;
  std::optional<std::string> billingProvider;
  std::optional<bool> appleCheckoutPending;

  /// Who manages the plan, and so where it can be changed.
  enum class Management {
    apple,
    pending,       // bought through Apple, but not confirmed yet
    organisation,  // the person's firm
    managed,       // by arrangement with the service
    website,
    unknown,
  };
  /// `role` is the person's in their firm.
  Management management(const std::optional<std::string>& role) const;
  /// "apple", "organization", "offline", "stripe", "none", or what the service says besides.
  std::string effectiveProvider() const;
  bool isAppleBillingRetry() const { return appleBilling && appleBilling->status == "retry"; }
  bool isAppleGracePeriod() const { return appleBilling && appleBilling->status == "grace"; }
};

struct AccountWallet {
  /// Credits that expire together.
  struct Lot {
    std::int64_t credits = 0;
    std::string expiresAt;
    std::optional<std::string> scope;
  };

  std::int64_t totalAvailable = 0;
  std::optional<std::int64_t> organizationBalance;
  std::optional<std::int64_t> reservedCredits;
  std::optional<std::int64_t> aiOnlyCredits;
  std::optional<std::vector<Lot>> appleCreditPacks;
  std::optional<std::vector<Lot>> subscriptionCreditsExpiring;

  /// The person's own credits of their plan.
  std::vector<Lot> personalExpiringLots() const;
};

struct AccountPreferences {
  bool digestEmail = false;
  bool digestActivity = false;
  bool digestWebPush = false;
  bool agentWebPush = false;
};

/// Whether personal data may go to outside AI providers, and the disclosure that the answer belongs to.
struct AccountAIConsent {
  std::string version;
  std::vector<std::string> providers;
  std::optional<bool> allowed;  // none while undecided

  struct Notice {
    std::string headline, message;
  };

  /// Whether this program knows the disclosure. Nobody can allow what they were not told.
  bool isCurrent() const;
  std::string title() const;
  /// What is missing without permission; none with it.
  std::optional<Notice> notice() const;
  /// To be read before permission is taken back.
  static std::string turnOffWarning();
};

/// A code was sent, with which the account can be closed.
struct AccountClosureChallenge {
  std::string challengeId;
  std::string maskedEmail;
  std::string expiresAt;
};

/// Who could take over what the person does in their firms.
struct AccountDeletionOptions {
  struct Firm {
    enum class Role { owner, member };
    struct Member {
      std::string userId;
      std::string name;
      std::string email;

      std::string label() const;
    };

    std::string organizationId;
    std::string name;
    Role role = Role::member;
    std::vector<Member> members;

    std::string transferScope() const;
    const Member* member(const std::string& userId) const;
  };

  std::vector<Firm> firms;
};
constexpr auto namesOf(AccountDeletionOptions::Firm::Role) {
  return std::to_array<std::string_view>({"owner", "member"});
}

}  // namespace velmor
