/*
 * Gives out the held context once, and only to the session whose owner and generation it carries.
 * A mismatch leaves it in place.
 */
#include "updates/update_removal_context.h"

#include <utility>

namespace velmor {

std::optional<UpdateRemovalContext> UpdateRemovalContextStore::take(const std::optional<std::string>& ownerId,
                                                                    std::int64_t generation) {
  const bool belongs =
      value_ && value_->authorization.ownerId == ownerId && value_->authorization.generation == generation;
  return belongs ? std::exchange(value_, std::nullopt) : std::nullopt;
}

void UpdateRemovalContextStore::discard(const std::string& registrationEpoch) {
  // A late discard from an earlier registration leaves a newer context alone.
  if (value_ && value_->registrationEpoch == registrationEpoch) value_.reset();
}

}  // namespace velmor
