#include "journeys/journey.h"
#include "support/files_with.h"
#include "support/in_page.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kBox = R"(document.querySelector('[aria-label="Question to research"]'))";

class Drafts : public Journey {
 protected:
  std::string typed() const { return inPage(page(), std::string("return ") + kBox + ".value"); }
};

}  // namespace

TEST_F(Drafts, OutlastTheProgramAndAreNobodyElses) {
  const std::string question = "Can the tenant of the corner house leave early?";
  start();
  signIn("ada@example.test");
  reads("Signed in");
  inPage(page(),
         std::string(kBox) + ".value = '" + question + "'; " + kBox + ".dispatchEvent(new Event('input'))");
  runUntil([&] { return inPage(page(), "return localStorage.length") != "0"; });
  restart();
  reads("Signed in");
  runUntil([&] { return typed() == question; });

  signOut();
  press("Continue with Google");
  sheet().runInPage("Sign in with Google", "document.getElementById('continue').click()");
  reads("Signed in");
  EXPECT_EQ(typed(), "");
  quit();
  EXPECT_EQ(filesWith(question, data.path()), std::vector<std::string>{});
}
