#include "vault/references.h"

#include "core/notifications.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

using State = OfflineJob::State;
using Ids = std::vector<std::string>;

namespace {

ContentResource conversation(std::string id) { return {.kind = "conversation", .id = std::move(id)}; }

class VaultReferences : public VaultTest {
 protected:
  /// What is saved, and who keeps it, such as "J1 manual:1 manual:2; J2; ".
  std::string saved() {
    std::map<std::string, std::string> all;
    for (const SavedResource& entry : vault->list()) {
      std::string& references = all[entry.manifest.resource.id];
      for (const auto& reference : entry.references) references += " " + reference;
    }
    std::string text;
    for (const auto& [id, references] : all) text += id + references + "; ";
    return text;
  }
  Ids remove(const std::string& reference, const ContentResource& resource) {
    return vault->removeReference(reference, resource, account());
  }
  std::string request(const ContentResource& resource, const std::string& reference, bool cached = false) {
    return vault->enqueueJob(resource, reference, cached, account()).id;
  }
  /// Of what is still to come.
  Ids jobs() {
    Ids ids;
    for (const auto& job : vault->status().jobs) {
      if (!isFinished(job)) ids.push_back(job.id);
    }
    return ids;
  }
  std::set<std::string> referencesOfJob(const std::string& id) {
    return referencesOf(vault->job(id, account()));
  }
};

}  // namespace

TEST_F(VaultReferences, TheLastOneTakesTheResourceWithIt) {
  const auto entry = save(judgment("J1"), "text", "manual:1");
  vault->addReference("manual:2", judgment("J1"), account());
  EXPECT_EQ(remove("manual:3", judgment("J1")), Ids());
  EXPECT_EQ(remove("manual:1", judgment("J1")), Ids());
  EXPECT_EQ(saved(), "J1 manual:2; ");
  EXPECT_EQ(read(judgment("J1")), "text");
  EXPECT_EQ(remove("manual:2", judgment("J1")).size(), 1U) << "its finished job";
  EXPECT_EQ(saved(), "");
  EXPECT_FALSE(std::filesystem::exists(ownerFolder() / entry.directory));
  EXPECT_EQ(codeOf([&] { remove("manual:2", judgment("J1")); }), "NOT_SAVED");
  EXPECT_EQ(codeOf([&] { vault->addReference("manual:1", judgment("J1"), account()); }), "NOT_SAVED");
}

TEST_F(VaultReferences, WhatWasSavedOnlyUnderAResourceGoesWithIt) {
  const ContentResource answer{.kind = "researchAnswer", .id = "A"};
  save(conversation("C"), "text", "manual:1");
  save(answer, "text", "conversation:C");
  save(judgment("J1"), "text", "researchAnswer:A");
  save(judgment("J2"), "text", "conversation:C");
  vault->addReference("manual:1", judgment("J2"), account());
  const auto waiting = request(judgment("J3"), "conversation:C");
  const auto wanted = request(judgment("J4"), "conversation:C");
  request(judgment("J4"), "manual:1");

  const Ids stopped = remove("manual:1", conversation("C"));
  EXPECT_EQ(saved(), "J2 manual:1; ");
  EXPECT_TRUE(std::ranges::count(stopped, waiting));
  EXPECT_EQ(jobs(), Ids{wanted});
  EXPECT_EQ(referencesOfJob(wanted), std::set<std::string>{"manual:1"});
}

TEST_F(VaultReferences, WhoWaitsForARunningDownloadKeepsTheSavedCopy) {
  save(judgment("J1"), "text", "manual:1");
  const auto refresh = request(judgment("J1"), "manual:1");
  request(judgment("J1"), "manual:2");
  EXPECT_EQ(remove("manual:1", judgment("J1")), Ids());
  EXPECT_EQ(saved(), "J1 manual:2; ");
  EXPECT_EQ(referencesOfJob(refresh), std::set<std::string>{"manual:2"});

  save(judgment("J2"), "text", "manual:1");
  const auto cached = request(judgment("J2"), "passing", true);
  remove("manual:1", judgment("J2"));
  EXPECT_EQ(saved(), "J1 manual:2; ");
  EXPECT_TRUE(std::ranges::count(jobs(), cached));
}

TEST_F(VaultReferences, WhoCanStillTryAgainKeepsTheSavedCopy) {
  const std::pair<const char*, State> ends[] = {
      {"J1", State::interrupted}, {"J2", State::paused}, {"J3", State::failed}, {"J4", State::cancelled}};
  for (const auto& [id, end] : ends) {
    save(judgment(id), "text", "g");
    vault->updateJob(request(judgment(id), "manual:1"), {.state = end}, account());
  }
  vault->removeGroup("g", account());
  EXPECT_EQ(saved(), "J1 manual:1; J2 manual:1; J3 manual:1; ");
}

TEST_F(VaultReferences, WhoNoLongerWantsADownloadDoesNotGetIt) {
  save(judgment("J1"), "text", "g");
  const auto refresh = request(judgment("J1"), "manual:1");
  vault->updateJob(refresh, {.state = State::interrupted}, account());
  EXPECT_EQ(remove("manual:1", judgment("J1")), Ids());
  EXPECT_EQ(referencesOfJob(refresh), std::set<std::string>());
  EXPECT_EQ(saved(), "J1 g; ");
  vault->removeGroup("g", account());
  EXPECT_EQ(saved(), "");
  EXPECT_EQ(jobs(), Ids());
}

TEST_F(VaultReferences, GivingUpASubscriptionSwitchesAutomaticDownloadsOff) {
  save(judgment("J1"), "text", "manual:1");
  ContentResource inCase = judgment("J1");
  inCase.caseId = "C";
  EXPECT_TRUE(vault->isAutomatic(inCase));
  remove("subscription:1", judgment("J1"));
  EXPECT_FALSE(vault->isAutomatic(inCase));
  EXPECT_EQ(storedIndex().automaticDisabled, std::set<std::string>{inCase.scopeKey()});
  vault->setAutomatic(true, inCase, account());
  EXPECT_TRUE(vault->isAutomatic(judgment("J1")));
  EXPECT_EQ(storedIndex().automaticDisabled, std::set<std::string>());
}

TEST_F(VaultReferences, SubscriptionsMarkWhatTheyKeep) {
  save(judgment("J1"), "text", "subscription:1");
  save(judgment("J2"), "text", "manual:1");
  const auto subscribed = [&](const char* id) {
    return storedIndex().resources.at(judgment(id).storageKey()).subscribed;
  };
  EXPECT_EQ(subscribed("J1"), true);
  vault->updateSubscriptions({judgment("J2")}, account());
  EXPECT_EQ(subscribed("J1"), false);
  EXPECT_EQ(subscribed("J2"), std::nullopt);
}

TEST_F(VaultReferences, ASubscriptionThatIsOverKeepsNothingFromWhoeverLetsGo) {
  for (const char* id : {"J1", "J2", "J3", "J4"}) {
    save(judgment(id), "text", id == std::string("J4") ? "g" : "manual");
    vault->addReference("subscription:1", judgment(id), account());
  }
  vault->addReference("conversation:C", judgment("J3"), account());
  vault->updateSubscriptions({judgment("J2")}, account());
  for (const char* id : {"J1", "J2", "J3"}) remove("manual", judgment(id));
  vault->removeGroup("g", account());
  EXPECT_EQ(saved(), "J2 subscription:1; J3 conversation:C; ");
  EXPECT_TRUE(vault->isAutomatic(judgment("J1")));
  save(judgment("J5"), "text", "subscription:1");
  remove("subscription:1", judgment("J5"));
  EXPECT_TRUE(vault->isAutomatic(judgment("J5"))) << "it may begin again";
}

TEST_F(VaultReferences, AGroupLetsGoOfAllItsMembers) {
  vault->updateGroup({.id = "g", .resource = judgment("J1"), .discovering = true}, account());
  EXPECT_EQ(vault->status().groups.size(), 1U);
  save(judgment("J1"), "text", "g");
  save(judgment("J2"), "text", "g");
  vault->addReference("manual:1", judgment("J2"), account());
  save(judgment("J3"), "text", "g");
  const auto refresh = request(judgment("J3"), "manual:2");
  const auto alone = request(judgment("J4"), "g");
  const auto shared = request(judgment("J5"), "g");
  request(judgment("J5"), "manual:1");

  save(judgment("J6"), "text", "g");
  const auto renewal = request(judgment("J6"), "g");
  Ids told;
  const auto observer = observe<OfflineJobChanged>([&](const auto& event) {
    if (event.job["state"] == "cancelled") told.push_back(event.job["id"]);
  });

  const Ids stopped = vault->removeGroup("g", account());
  runReady();
  for (const auto& id : {alone, renewal}) EXPECT_TRUE(std::ranges::count(told, id));
  EXPECT_EQ(saved(), "J2 manual:1; J3 manual:2; ");
  EXPECT_TRUE(vault->allGroups().empty());
  EXPECT_TRUE(std::ranges::count(stopped, alone));
  EXPECT_EQ(vault->job(alone, account()).state, State::cancelled);
  for (const auto& id : {refresh, shared}) {
    EXPECT_FALSE(std::ranges::count(stopped, id));
    EXPECT_EQ(vault->job(id, account()).state, State::queued);
  }
  EXPECT_EQ(vault->removeGroup("none", account()), Ids());
}
