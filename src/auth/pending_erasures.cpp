#include "auth/pending_erasures.h"

#include <utility>
#include <vector>

namespace velmor {
namespace {

constexpr auto kPreference = "law.velmor.auth.pendingErasure.v1";

}  // namespace

PendingErasures::PendingErasures(Preferences& preferences, AsyncFunction<void(std::string)> remove)
    : preferences_(preferences), remove_(std::move(remove)) {
  for (auto& digest : preferences.texts(kPreference).value_or(std::vector<std::string>())) {
    digests_.insert(std::move(digest));
  }
}

Task<> PendingErasures::add(std::string digest) {
  digests_.insert(std::move(digest));
  preferences_.set(kPreference, digests_);
  co_return;
}

Task<> PendingErasures::finish(std::string digest) {
  const auto turn = co_await turns_.next();
  if (!contains(digest)) co_return;
  co_await remove_(digest);
  auto rest = digests_;
  rest.erase(digest);
  preferences_.set(kPreference, rest);
  digests_ = std::move(rest);
}

Task<> PendingErasures::finishAll() {
  const auto all = digests_;
  for (const auto& digest : all) (void)co_await outcome(finish(digest));
}

}  // namespace velmor
