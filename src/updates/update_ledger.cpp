#include "updates/update_ledger.h"

#include <memory>

#include "core/record_json.h"
#include "updates/update_launch_policy.h"

namespace velmor {
namespace {

/// None when it is damaged, or was made with another key.
std::optional<UpdatePersistentState> believableState(const UpdateStore& store) {
  try {
    return store.loadState();
  } catch (const std::system_error&) {
    throw;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

struct Opened {
  std::unique_ptr<UpdateStore> store;
  UpdatePersistentState state;
};

Opened openStore(const std::filesystem::path& root, const SymmetricKey& key, const std::string& nativeBuild,
                 Clock& clock, Files& files) {
  auto store = std::make_unique<UpdateStore>(root, key, clock, files);
  const auto found = believableState(*store);
  auto state = found.value_or(UpdatePersistentState());
  UpdateLaunchPolicy::reconcile(state, nativeBuild);
  // Should that fail, the next process comes to the same state.
  if (!found || jsonText(*found, DateForm::iso) != jsonText(state, DateForm::iso)) {
    attempt([&] { store->saveState(state); });
  }
  return {.store = std::move(store), .state = std::move(state)};
}

}  // namespace

Task<> UpdateLedger::open(std::string nativeBuild) {
  if (store_) co_return;
  co_await opening_.join([this, nativeBuild]() -> Task<> { co_await load(nativeBuild); });
}

Task<> UpdateLedger::load(std::string nativeBuild) {
  const auto key = co_await keychain_.receiptKey();
  auto opened = co_await onWorker([root = root_, key, nativeBuild, &clock = clock_, &files = files_] {
    return openStore(root, key, nativeBuild, clock, files);
  });
  state_ = std::move(opened.state);
  store_.emplace(std::move(opened.store));
}

Task<> UpdateLedger::change(Change change) {
  const auto turn = co_await turns_.next();
  auto next = state_;
  change(next);
  co_await run([next](UpdateStore& store) { store.saveState(next); });
  state_ = std::move(next);
}

Task<> UpdateLedger::changeAnyway(Change change) {
  const auto turn = co_await turns_.next();
  auto next = state_;
  change(next);
  state_ = next;
  if (store_) co_await outcome(run([next](UpdateStore& store) { store.saveState(next); }));
}

}  // namespace velmor
