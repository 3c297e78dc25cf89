/*
 * Saves whole cases and checks what becomes of them when the look-up of their contents fails,
 * hangs, is asked for twice or loses its account. saveCase comes back while the look-up and the
 * downloads still go on, so the tests call settle or runUntil before they judge the result.
 * Failures set in the sandbox stay until they are deleted, unless they carry a number of times. A
 * whole case counts three pinned resources.
 */
#include "offline/offline_journey.h"

using namespace velmor;
using namespace velmor::test;

using State = OfflineJob::State;

namespace {

class SavedCases : public OfflineJourney {
 protected:
  using OfflineJourney::OfflineJourney;
  OfflineDownloadGroup saveCase(const std::string& id = "C-2026-1") {
    return await(offline.saveGroup({.kind = "caseIndex", .id = id}, account()));
  }
  void remove(const OfflineDownloadGroup& group) { await(offline.removeGroup(group.id, account())); }
  OfflineDownloadGroup onlyGroup() { return status().groups.at(0); }
};

/// Nothing happens later.
class CasesOfAMoment : public SavedCases {
 protected:
  // The clock stands still until a test turns it, so a retry planned for later cannot be what
  // completes the case.
  CasesOfAMoment() : SavedCases(Time::turned) {}
};

}  // namespace

TEST_F(SavedCases, AreWholeAndLeaveWhatIsAlsoKeptByItself) {
  save(document("lease"));
  const auto group = saveCase();
  EXPECT_EQ(saveCase().updatedAt, group.updatedAt) << "it runs already";
  settle();
  EXPECT_EQ(onlyGroup().resources.size(), 3U);
  EXPECT_EQ(onlyGroup().excluded.at(0).reason, "Sealed by the court");
  // The oldest order, which comes only to whoever asks for all.
  const ContentResource matter{.kind = "courtMatter", .id = "court_case:112-2026", .caseId = "C-2026-1"};
  EXPECT_NE(read(matter, matter.id + "-order-1").find("The appeal is admitted."), std::string::npos);
  EXPECT_EQ(status().pinnedResources, 3);

  // The appeal is already there as part of the case. This save cannot renew it, yet it has to
  // count as a wish of its own, so that removing the case leaves two of the three: the lease and
  // the appeal.
  fail("*/content-manifests", {{"status", 503}});
  EXPECT_EQ(save(document("appeal")).state, State::interrupted);
  remove(group);
  EXPECT_EQ(status().pinnedResources, 2);
  for (const std::string kept : {"lease", "appeal"}) read(document(kept), kept + "-pdf");
}

TEST_F(SavedCases, GoOnByThemselvesAfterAnInterruption) {
  // One dropped connection; the second look-up has to come without anybody asking.
  fail("*/offline-catalog", {{"drop", true}, {"times", 1}});
  saveCase();
  settle();
  EXPECT_EQ(onlyGroup().error, std::nullopt);
  EXPECT_EQ(status().pinnedResources, 3);
}

TEST_F(SavedCases, TryAgainWhenTheyAreSavedAgain) {
  // Unlike a dropped connection, a 403 is not tried again by itself, so it takes a new save to
  // start another look-up.
  fail("*/offline-catalog", {{"status", 403}});
  saveCase();
  settle();
  EXPECT_EQ(onlyGroup().error,
            "Case discovery could not finish. This content is no longer authorized for the current account.");
  sandbox.ask("DELETE", "/failures");
  saveCase();
  settle();
  EXPECT_EQ(onlyGroup().error, std::nullopt);
  EXPECT_EQ(status().pinnedResources, 3);
  EXPECT_THROW(await(offline.saveGroup(document("lease"), account())), OfflineError);
}

TEST_F(SavedCases, StayListedForWhoeverAsksAgainWithoutANetwork) {
  saveCase();
  settle();
  const auto known = onlyGroup();
  fail("*/offline-catalog", {{"drop", true}});
  // The answer has to hold the resources known from before, whatever becomes of the new look-up.
  // After its failure they stay as well.
  EXPECT_EQ(saveCase().resources, known.resources);
  runUntil([&] { return onlyGroup().error.has_value(); });
  EXPECT_EQ(onlyGroup().resources, known.resources);
  EXPECT_EQ(onlyGroup().excluded.size(), 1U);
}

TEST_F(CasesOfAMoment, AreLookedUpAtOnceForWhoeverAsksAgain) {
  for (const int refusal : {500, 503}) {
    fail("*/offline-catalog", {{"status", refusal}});
    saveCase();
    runUntil([&] { return onlyGroup().error.has_value(); });
    EXPECT_TRUE(onlyGroup().discovering);
    sandbox.ask("DELETE", "/failures");
    saveCase();
    settle();
    EXPECT_EQ(status().pinnedResources, 3);
    // Otherwise the second round would find the case whole and prove nothing.
    remove(onlyGroup());
  }
}

TEST_F(CasesOfAMoment, AreLookedUpAnewForWhoeverAsksInASilence) {
  fail("*/offline-catalog", {{"silence", true}});
  saveCase();
  awaitRequest("offline-catalog");
  sandbox.ask("DELETE", "/failures");
  // Ten seconds without an answer have to be enough for the next save to look anew instead of
  // waiting for the silent request.
  clock.turn(std::chrono::seconds(10));
  saveCase();
  settle();
  EXPECT_EQ(status().pinnedResources, 3);
}

TEST_F(SavedCases, DoNotComeBackOnceRemoved) {
  fail("*/offline-catalog", {{"held", true}});
  const auto group = saveCase();
  awaitRequest("offline-catalog");
  // Both are started before either is awaited, so the save arrives while the removal is under way.
  // It has to win, because it was asked for last.
  const auto removal = test::start(offline.removeGroup(group.id, account()));
  const auto again = test::start(offline.saveGroup(group.resource, account()));
  await(removal);
  await(again);
  sandbox.ask("DELETE", "/failures");
  settle();
  EXPECT_EQ(onlyGroup().resources.size(), 3U);
  remove(group);
  settle();
  EXPECT_TRUE(status().groups.empty());
  EXPECT_EQ(status().pinnedResources, 0);
}

TEST_F(SavedCases, StayWithTheirOwner) {
  sandbox.ask("POST", "/users",
              {{"email", "nora@firm.test"}, {"password", "Sandbox-Pass-1"}, {"name", "Nora"}});
  // A lease so long that the switch meets its sealing.
  constexpr auto kLong = 30'000'000;
  const Json lease = {{"version", 1},
                      {"ownerId", account().ownerId},
                      {"assets",
                       {{{"id", "a"},
                         {"role", "original"},
                         {"url", "https://assets.velmor.test/assets/lease/long"},
                         {"mimeType", "application/octet-stream"},
                         {"sizeBytes", kLong}}}},
                      {"resource",
                       {{"kind", "caseDocument"},
                        {"id", "lease"},
                        {"caseId", "C-2026-1"},
                        {"revision", "long"},
                        {"processingStatus", "ready"},
                        {"requiredArtifactCounts", {{"original", 1}}}}}};
  // Points at which the account goes away: during the look-up, during a download, and while a
  // received file is being sealed.
  const std::function<void()> moments[] = {
      [&] {
        fail("*/offline-catalog", {{"held", true}});
        saveCase();
        awaitRequest("offline-catalog");
      },
      [&] {
        fail("*/assets/*", {{"held", true}});
        saveCase();
        awaitRequest("/assets/");
      },
      [&] {
        fail("*/content-manifests", {{"status", 200}, {"body", lease}, {"times", 1}});
        fail("*/lease/long", {{"bytes", kLong}});
        await(offline.save(document("lease"), "manual", false, account()));
        awaitRequest("/lease/long");  // No other document got its manifest.
        saveCase();
        runUntil([this] { return filesIn("staging") > 0; });
      },
  };
  for (const auto& reach : moments) {
    reach();
    await(signOut());
    // Held answers are let go after the sign-out, when they must not bring anything into the next
    // account.
    sandbox.ask("DELETE", "/failures");
    enter("nora@firm.test");
    await(offline.initialize());
    await(offline.reconcileAccount());
    EXPECT_EQ(filesIn("staging"), 0U);
    EXPECT_TRUE(std::filesystem::is_empty(transit));
    EXPECT_TRUE(status().jobs.empty() && status().groups.empty());

    await(signOut());
    enter("ada@example.test");
    await(offline.initialize());
    // Nobody saves the case again here; it has to finish by itself for its owner.
    settle();
    EXPECT_EQ(status().pinnedResources, 3);
    EXPECT_EQ(onlyGroup().error, std::nullopt);
    remove(onlyGroup());
  }
}
