/*
 * Picks the screen that belongs to a section and hands it the context. Subscriptions and credits
 * share the billing screen, told apart by a flag.
 */
#include "account/account_screen.h"

#include "account/account_screens.h"

namespace velmor {

std::unique_ptr<AccountScreen> AccountScreen::of(NativeAccountSection section, const Context& context) {
  switch (section) {
    case NativeAccountSection::account:
      return overviewScreen(context);
    case NativeAccountSection::profile:
      return profileScreen(context);
    case NativeAccountSection::notifications:
      return notificationScreen(context);
    case NativeAccountSection::subscriptions:
      return billingScreen(context, false);
    case NativeAccountSection::credits:
      return billingScreen(context, true);
    case NativeAccountSection::privacy:
      return privacyScreen(context);
    case NativeAccountSection::deletion:
      return deletionScreen(context);
  }
  // Each case returns, so this is never reached with a listed section. A new section needs its own
  // case above, or behaviour is undefined.
  __builtin_unreachable();
}

}  // namespace velmor
