#include "vault/references.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>

namespace velmor {
namespace {

constexpr std::array<std::string_view, 3> kParentKinds = {"conversation", "researchAnswer", "documentSearch"};

/// Whether the job had the reference.
bool takeOff(OfflineJob& job, const std::string& reference) {
  auto references = referencesOf(job);
  if (references.erase(reference) == 0) return false;
  job.references = std::move(references);
  return true;
}

void takeOffSubscriptions(std::set<std::string>& references) { std::erase_if(references, isSubscription); }

/// One removal with everything that follows from it.
class Release {
 public:
  explicit Release(OfflineIndex& index) : index_(index) {
    for (auto& [id, job] : index.jobs) jobs_.emplace(job.resource.storageKey(), &job);
  }

  void takeOffResource(const std::string& storageKey, const std::string& reference) {
    const auto entry = index_.resources.find(storageKey);
    SavedResource& saved = entry->second;
    // A subscription that is over keeps nothing from whoever lets go: nobody could take it off by hand.
    const bool isOver = isUnsubscribed(index_, saved.manifest.resource);
    const auto [begin, end] = jobs_.equal_range(storageKey);
    for (OfflineJob* job : std::ranges::subrange(begin, end) | std::views::values) {
      takeOff(*job, reference);
      if (isOver) takeOffSubscriptions(job->references.emplace(referencesOf(*job)));
      if (!isOwed(*job)) continue;
      for (const auto& other : referencesOf(*job)) addReference(saved, other);
    }
    saved.references.erase(reference);
    if (isOver) takeOffSubscriptions(saved.references);
    if (!saved.references.empty()) return;

    const ContentResource& resource = saved.manifest.resource;
    if (std::ranges::find(kParentKinds, resource.kind) != kParentKinds.end()) {
      parents_.push_back(resource.kind + ":" + resource.id);
    }
    released_.directories.push_back(saved.directory);
    for (const OfflineJob* job : std::ranges::subrange(begin, end) | std::views::values)
      loosened_.insert(job);
    index_.resources.erase(entry);
  }

  /// Goes on with all that was saved under a resource that is gone.
  Released finish() {
    while (!parents_.empty()) {
      const std::string parent = std::move(parents_.back());
      parents_.pop_back();
      for (const auto& child : keptBy(index_, parent)) takeOffResource(child, parent);
      for (auto& [id, job] : index_.jobs) {
        if (takeOff(job, parent)) loosened_.insert(&job);
      }
    }
    for (const OfflineJob* job : loosened_) {
      if (!referencesOf(*job).empty()) continue;
      released_.jobs.push_back(job->id);
      const auto entry = index_.jobs.find(job->id);
      if (isFinished(entry->second)) {
        index_.jobs.erase(entry);
      } else {
        entry->second.state = OfflineJob::State::cancelled;
      }
    }
    return std::move(released_);
  }

  static std::vector<std::string> keptBy(const OfflineIndex& index, const std::string& reference) {
    std::vector<std::string> keys;
    for (const auto& [key, saved] : index.resources) {
      if (saved.references.contains(reference)) keys.push_back(key);
    }
    return keys;
  }

 private:
  OfflineIndex& index_;
  std::multimap<std::string, OfflineJob*> jobs_;  // by storage key
  Released released_;
  std::vector<std::string> parents_;
  std::set<const OfflineJob*> loosened_;  // They lost a parent, or their resource is gone.
};

}  // namespace

bool isSubscription(const std::string& reference) { return reference.starts_with("subscription:"); }

bool isUnsubscribed(const OfflineIndex& index, const ContentResource& resource) {
  return index.subscriptionKeys && !index.subscriptionKeys->contains(resource.scopeKey());
}

bool isKeptByPerson(const OfflineIndex& index, const ContentResource& resource) {
  const auto saved = index.resources.find(resource.storageKey());
  return saved != index.resources.end() && !std::ranges::all_of(saved->second.references, isSubscription);
}

void noteSubscribed(const OfflineIndex& index, SavedResource& saved) {
  if (std::ranges::any_of(saved.references, isSubscription)) {
    saved.subscribed = !isUnsubscribed(index, saved.manifest.resource);
  }
}

bool isActive(const OfflineJob& job) {
  return job.state == OfflineJob::State::queued || job.state == OfflineJob::State::downloading;
}

bool isApart(const OfflineJob& job) {
  return job.state == OfflineJob::State::paused || job.state == OfflineJob::State::interrupted;
}

bool wasStopped(const OfflineJob& job) {
  return job.state == OfflineJob::State::interrupted && job.error.value_or(kStopped) == kStopped;
}

bool isCapture(const OfflineJob& job) { return job.resource.kind == "automationCapture"; }

bool isFinished(const OfflineJob& job) {
  return job.state == OfflineJob::State::complete || job.state == OfflineJob::State::cancelled ||
         job.state == OfflineJob::State::failed;
}

bool isOwed(const OfflineJob& job) {
  return !job.cached && job.state != OfflineJob::State::complete && job.state != OfflineJob::State::cancelled;
}

std::set<std::string> referencesOf(const OfflineJob& job) {
  auto references = job.references.value_or(std::set{job.reference});
  references.erase("");
  return references;
}

bool isAwaited(const OfflineIndex& index, const std::string& storageKey, const std::string& reference) {
  return std::ranges::any_of(index.jobs | std::views::values, [&](const OfflineJob& job) {
    return isOwed(job) && referencesOf(job).contains(reference) && job.resource.storageKey() == storageKey;
  });
}

bool isForSubscriptionsOnly(const OfflineJob& job) {
  const auto references = referencesOf(job);
  return !references.empty() && std::ranges::all_of(references, isSubscription);
}

void addReference(SavedResource& saved, const std::string& reference) {
  saved.references.insert(reference);
  saved.cached = false;
}

Released releaseReference(OfflineIndex& index, const std::string& storageKey, const std::string& reference) {
  Release release(index);
  release.takeOffResource(storageKey, reference);
  return release.finish();
}

Released releaseGroup(OfflineIndex& index, const std::string& groupId) {
  std::vector<std::string> members;
  for (const auto& [id, job] : index.jobs) {
    if (referencesOf(job).contains(groupId)) members.push_back(id);
  }
  Release release(index);
  for (const auto& key : Release::keptBy(index, groupId)) release.takeOffResource(key, groupId);
  Released released = release.finish();

  for (const auto& id : members) {
    const auto job = index.jobs.find(id);
    if (job == index.jobs.end()) continue;
    takeOff(job->second, groupId);
    if (!referencesOf(job->second).empty() || job->second.state == OfflineJob::State::cancelled) continue;
    job->second.state = OfflineJob::State::cancelled;
    released.jobs.push_back(id);
  }
  if (index.groups) index.groups->erase(groupId);
  return released;
}

}  // namespace velmor
