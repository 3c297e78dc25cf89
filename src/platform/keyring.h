#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"

namespace velmor {

/// The keyring gave no answer: it is locked, its unlock prompt was dismissed, or there is none. Never to
/// be read as "no such item".
class KeyringUnavailable : public std::exception {
 public:
  const char* what() const noexcept override { return "the keyring is unavailable"; }
};

/// A store of small secrets by name.
class OfflineKeyStore {
 public:
  /// Called right before the store changes, which may be minutes after the call: the person may have to
  /// unlock it first. What it throws ends the operation, and nothing is changed.
  using Check = std::function<void()>;

  virtual ~OfflineKeyStore() = default;
  /// None only when the item certainly does not exist. Throws `KeyringUnavailable`.
  virtual Task<std::optional<Bytes>> load(std::string account) = 0;
  /// Creates the item or replaces its bytes. Throws `KeyringUnavailable`.
  virtual Task<> store(Bytes secret, std::string account, Check check = {}) = 0;
  /// A missing item is no failure. Throws `KeyringUnavailable`.
  virtual Task<> remove(std::string account, Check check = {}) = 0;
};

/// Secrets in the desktop's keyring. Everything asked of it, by whichever instance, is done one after
/// another in the order asked.
class OfflineKeychain : public OfflineKeyStore {
 public:
  /// Items are found again only under the same label and service. The label is what the person reads in
  /// the system's keyring program, and differs between editions so that their items never mix.
  explicit OfflineKeychain(std::string label, std::string service = "law.velmor.desktop.offline.v1",
                           Clock& clock = Clock::system())
      : label_(std::move(label)), service_(std::move(service)), clock_(clock) {}

  /// The same items for work that nobody asked for: it never brings up the system's prompt.
  OfflineKeychain quiet() const {
    auto other = *this;
    other.mayPrompt_ = false;
    return other;
  }

  /// Allows the system's prompt to unlock or create the keyring once more. The program starts with one;
  /// grant another when the person signs in or asks to retry. Without it a locked keyring is unavailable.
  static void allowPrompt();

  /// Connects to the keyring while the program does other things, so that its first secret comes sooner.
  /// Never prompts.
  static void connectAhead();

  Task<std::optional<Bytes>> load(std::string account) override;
  Task<> store(Bytes secret, std::string account, Check check = {}) override;
  Task<> remove(std::string account, Check check = {}) override;

 private:
  std::map<std::string, std::string> attributes(const std::string& account) const;

  std::string label_, service_;
  Clock& clock_;
  bool mayPrompt_ = true;
};

}  // namespace velmor
