/*
 * Draws the account's start page as one card: who is signed in, then a link to each of five
 * sections. It reads the profile from the model at each rows() call and leaves the links to
 * account_rows::navigation().
 */
#include "account/account_rows.h"
#include "account/account_screens.h"

namespace velmor {
namespace {

using enum Row::Kind;

// Without a display name, the email address stands alone beside the portrait.
Row identity(const AccountProfile& profile) {
  Row names{.kind = column, .wide = true, .spacing = 4};
  const auto name = profile.displayName();
  if (!name.empty()) names.rows.push_back({.text = name, .style = "headline"});
  names.rows.push_back({.text = profile.email, .style = "secondary", .selectable = true});
  return {.kind = line,
          .style = "identity",
          .spacing = 12,
          .rows = {{.icon = "avatar-default-symbolic", .style = "portrait accent"}, names}};
}

/// Who the account belongs to, and the way to everything else.
class OverviewScreen : public AccountScreen {
 public:
  explicit OverviewScreen(Context context) : context_(std::move(context)) {}

  std::vector<Row> rows() override {
    using enum NativeAccountSection;
    Row all{.kind = card, .spacing = 6};
    // The links below don't depend on the profile, so they are there even before it is known.
    if (const auto& profile = context_.model->state().profile) all.rows.push_back(identity(*profile));
    for (const auto section :
         {NativeAccountSection::profile, subscriptions, credits, notifications, deletion}) {
      // Dividers go between sections, so five sections get four.
      if (section != NativeAccountSection::profile) all.rows.push_back({.kind = divider});
      all.rows.push_back(account_rows::navigation(section, context_));
    }
    return {all};
  }

 private:
  Context context_;
};

}  // namespace

std::unique_ptr<AccountScreen> overviewScreen(const AccountScreen::Context& context) {
  return std::make_unique<OverviewScreen>(context);
}

}  // namespace velmor
