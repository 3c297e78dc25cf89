#pragma once

#include <map>
#include <vector>

#include "core/completion.h"
#include "platform/keyring.h"

namespace velmor::test {

/// A keyring in memory that refuses, or keeps its callers waiting, when the test says so.
class PlayedKeyStore : public OfflineKeyStore {
 public:
  std::map<std::string, Bytes> items;
  bool refusesReading = false;
  bool refusesWriting = false;
  /// What was asked, in order, such as "load key.1".
  std::vector<std::string> calls;

  /// Holds all answers back until `release`.
  void hold() { gate_ = {}; }
  void release() { gate_.resolve(); }

  Task<std::optional<Bytes>> load(std::string account) override {
    co_await answer("load " + account, refusesReading);
    const auto item = items.find(account);
    if (item == items.end()) co_return std::nullopt;
    co_return item->second;
  }
  Task<> store(Bytes secret, std::string account, Check check = {}) override {
    co_await answer("store " + account, refusesWriting);
    if (check) check();
    items[account] = std::move(secret);
  }
  Task<> remove(std::string account, Check check = {}) override {
    co_await answer("remove " + account, refusesWriting);
    if (check) check();
    items.erase(account);
  }

 private:
  Task<> answer(std::string call, const bool& refuses) {
    calls.push_back(std::move(call));
    co_await gate_.wait();
    if (refuses) throw KeyringUnavailable();
  }

  Completion<> gate_ = [] {
    Completion<> open;
    open.resolve();
    return open;
  }();
};

}  // namespace velmor::test
