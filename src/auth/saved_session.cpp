/*
 * Ties the keyring to the install marker, so that a session change which the keyring did not take
 * is made up for at the next launch. When a keyring write fails, `remember` takes the marker away
 * and `forget` does not put it back. A missing marker makes `load` run `forget` before it reads.
 */
#include "auth/saved_session.h"

#include <utility>

namespace velmor {

Task<SavedSession::State> SavedSession::load() {
  co_await marker_.ensureInstalled([this]() -> Task<> { co_await forget(); });
  State state;
  bool readable = true;
  try {
    state.principal = co_await store_.load();
  } catch (const Json::exception&) {
    readable = false;
  }
  // A handler cannot contain `co_await`, so the catch only sets the flag. After this the state has
  // no principal and reads as locked.
  if (!readable) co_await forget();
  state.locked = co_await store_.logoutLocked();
  co_return state;
}

Task<> SavedSession::remember(NativePrincipal principal) {
  const auto saved = co_await outcome(unlock(std::move(principal)));
  if (!saved.succeeded()) co_await marker_.remove();
  saved.value();
}

Task<> SavedSession::unlock(NativePrincipal principal) {
  // The user goes in before the lock opens, so a failed save cannot open it for an earlier user.
  co_await store_.save(std::move(principal));
  co_await store_.setLogoutLocked(false);
  co_await marker_.ensureInstalled();
}

Task<> SavedSession::forget() {
  // First, because the keyring may refuse, or ask the person for so long that the program ends before.
  const auto noted = co_await outcome(marker_.remove());
  const auto locked = co_await outcome(store_.setLogoutLocked(true));
  const auto removed = co_await outcome(store_.remove());
  // Both writes have been tried before either failure is thrown, and a throw here keeps the marker
  // from being set again.
  locked.value();
  removed.value();
  if (noted.succeeded()) co_await marker_.ensureInstalled();
}

}  // namespace velmor
