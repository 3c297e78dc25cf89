/*
 * Makes the screens behind the account sections: each factory takes the context that the sections
 * share and returns a new screen, which the caller alone owns and uses through the AccountScreen
 * interface.
 */
#pragma once

#include <memory>

#include "account/account_screen.h"

namespace velmor {

std::unique_ptr<AccountScreen> overviewScreen(const AccountScreen::Context& context);
std::unique_ptr<AccountScreen> profileScreen(const AccountScreen::Context& context);
std::unique_ptr<AccountScreen> notificationScreen(const AccountScreen::Context& context);
/// The plan and its usage, or the credits.
std::unique_ptr<AccountScreen> billingScreen(const AccountScreen::Context& context, bool showPacks);
std::unique_ptr<AccountScreen> privacyScreen(const AccountScreen::Context& context);
std::unique_ptr<AccountScreen> deletionScreen(const AccountScreen::Context& context);

}  // namespace velmor
