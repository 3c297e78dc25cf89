#pragma once

#include <set>
#include <string>
#include <vector>

#include "vault/offline_index.h"

namespace velmor {

/// Who keeps what in an index. These change only the index in memory.

/// What a person saved by itself.
inline constexpr auto kByPerson = "manual";
/// The error of a job that was active when the program ended.
inline constexpr auto kStopped = "The app stopped before this download completed. Retry to resume.";

bool isSubscription(const std::string& reference);
/// Whether nobody follows it any more, as far as is known.
bool isUnsubscribed(const OfflineIndex& index, const ContentResource& resource);
/// Whether somebody has saved the resource, and doesn't only follow it.
bool isKeptByPerson(const OfflineIndex& index, const ContentResource& resource);
/// Notes in what a subscription keeps whether somebody still follows it.
void noteSubscribed(const OfflineIndex& index, SavedResource& saved);
/// Queued or downloading.
bool isActive(const OfflineJob& job);
/// Paused for want of room, or interrupted: it is tried again in a time of its own.
bool isApart(const OfflineJob& job);
/// Whether the end of the program has interrupted it, and nothing that was wrong with it.
bool wasStopped(const OfflineJob& job);
/// Made on this device: only running the capture again brings its content back.
bool isCapture(const OfflineJob& job);
/// Complete, cancelled or failed. All others go on by themselves.
bool isFinished(const OfflineJob& job);
/// Whether somebody who asked for the resource still waits for what they asked: a download that went wrong
/// can be tried again, and until then they keep the copy that is here.
bool isOwed(const OfflineJob& job);
/// Everybody who asked for the job's result.
std::set<std::string> referencesOf(const OfflineJob& job);
/// Whether the reference waits for a download of the resource, which may have gone wrong.
bool isAwaited(const OfflineIndex& index, const std::string& storageKey, const std::string& reference);
/// Whether only subscriptions asked for it, so that nobody waits for it.
bool isForSubscriptionsOnly(const OfflineJob& job);
/// Keeps the resource for one more; it can no longer be evicted.
void addReference(SavedResource& saved, const std::string& reference);

/// What left the index with a reference.
struct Released {
  std::vector<std::string> jobs;         // their downloads must stop
  std::vector<std::string> directories;  // now unused, below the owner's folder
};

/// Takes the reference off a saved resource and its jobs, and with it a subscription that is over. Whoever
/// still waits for a download of it keeps it too. With its last reference the resource goes, and then all
/// that was saved only under it. A job that nobody else wants is cancelled, or forgotten if it had finished.
Released releaseReference(OfflineIndex& index, const std::string& storageKey, const std::string& reference);

/// Takes the group's id off every resource and job. A job that nobody else wants is cancelled.
Released releaseGroup(OfflineIndex& index, const std::string& groupId);

}  // namespace velmor
