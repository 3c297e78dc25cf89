#pragma once

#include <set>
#include <string>

#include "core/task.h"
#include "core/turns.h"
#include "platform/preferences.h"

namespace velmor {

/// The owners whose accounts the service has erased and whose data may still be on this device. They are
/// named by the digest of their id, which also names their folder.
class PendingErasures {
 public:
  /// `remove` takes away what is left of the owner with that digest.
  PendingErasures(Preferences& preferences, AsyncFunction<void(std::string digest)> remove);

  bool contains(const std::string& digest) const { return all().contains(digest); }
  /// Fails when the next launch will not know of it. It is pending all the same.
  Task<> add(std::string digest);

  /// Removes the owner's data if that is pending. Throws when it fails; it then stays pending.
  Task<> finish(std::string digest);
  /// Does what it can for every pending owner.
  Task<> finishAll();

 private:
  std::set<std::string> all() const;

  Preferences& preferences_;
  AsyncFunction<void(std::string)> remove_;
  std::set<std::string> added_;  // In this run. The file may lack them.
  Turns turns_;
};

}  // namespace velmor
