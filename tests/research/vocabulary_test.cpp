/*
 * Checks that action names and session states are matched letter for letter.
 */
#include "research/vocabulary.h"

#include <gtest/gtest.h>

using namespace velmor;

TEST(Vocabulary, TakesNamesOnlyExactly) {
  EXPECT_EQ(ComputerUseAction::named("scc.search")->displayName, "Search SCC Online");
  for (const auto* const wrong : {"", "scc", "SCC.SEARCH", "scc.search "}) {
    EXPECT_FALSE(ComputerUseAction::named(wrong)) << wrong;
  }
  EXPECT_EQ(sessionState({{"state", "needs_2fa"}}), SCCSessionState::needsTwoFactor);
  EXPECT_EQ(sessionState({{"state", "invalid_login"}}), SCCSessionState::invalidLogin);
  // A state in other letters, of another type or missing altogether, even a null reply, gives
  // `unknown` and does not throw.
  for (const Json& reply : {Json{{"state", "NEEDS_2FA"}}, Json{{"state", 2}}, Json::object(), Json()}) {
    EXPECT_EQ(sessionState(reply), SCCSessionState::unknown) << reply;
  }
}
