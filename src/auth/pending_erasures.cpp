/*
 * Keeps the owners still to be erased in two places, the preferences and `added_`, and treats
 * their union as pending. `finish` takes an owner out of both only after its removal has
 * succeeded.
 */
#include "auth/pending_erasures.h"

#include <utility>
#include <vector>

namespace velmor {
namespace {

constexpr auto kPreference = "law.velmor.auth.pendingErasure.v1";

}  // namespace

PendingErasures::PendingErasures(Preferences& preferences, AsyncFunction<void(std::string)> remove)
    : preferences_(preferences), remove_(std::move(remove)) {}

std::set<std::string> PendingErasures::all() const {
  auto digests = added_;
  for (auto& digest : preferences_.texts(kPreference).value_or(std::vector<std::string>())) {
    digests.insert(std::move(digest));
  }
  return digests;
}

Task<> PendingErasures::add(std::string digest) {
  added_.insert(std::move(digest));
  preferences_.set(kPreference, all());
  co_return;
}

Task<> PendingErasures::finish(std::string digest) {
  const auto turn = co_await turns_.next();
  // Asked once the turn has come, since the call before may have removed the same owner.
  if (!contains(digest)) co_return;
  co_await remove_(digest);
  // Read again after the wait, so that an owner added meanwhile is not lost: with A done and B
  // added during the removal, B is written.
  auto rest = all();
  rest.erase(digest);
  preferences_.set(kPreference, rest);
  added_.erase(digest);
}

Task<> PendingErasures::finishAll() {
  for (const auto& digest : all()) (void)co_await outcome(finish(digest));
}

}  // namespace velmor
