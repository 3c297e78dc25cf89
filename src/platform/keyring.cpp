#include "platform/keyring.h"

#include <thread>

#include "core/turns.h"
#include "platform/gio.h"
#include "platform/secret_service.h"

namespace velmor {
namespace {

// One prompt answers every caller, whichever instance asked first.
struct Access {
  Turns turns;
  bool mayPrompt = true;
};
Access& access() {
  static auto* access = new Access;
  return *access;
}

class Keyring {
 public:
  Keyring(Clock& clock, bool mayPrompt) : service_(clock), mayPrompt_(mayPrompt) {}

  Task<> connect() { co_await service_.connect(); }

  /// Services differ in whether they show the items of a locked collection, so only an unlocked one can
  /// tell that an item does not exist.
  Task<Ref<SecretItem>> find(SecretServiceCalls::Attributes attributes) {
    // To be searched, a locked one may ask for its password by itself.
    if (!mayPrompt()) co_await openCollection();
    auto item = co_await service_.find(attributes);
    if (!item) {
      co_await openCollection();
      item = co_await service_.find(attributes);
    }
    // One that asks for leave to read each item asks once for all that are named together.
    if (item && secret_item_get_locked(item.get())) {
      takePrompt();
      const bool unlocked = co_await service_.unlockItems({{"application", attributes.at("application")}});
      if (!unlocked) throw KeyringUnavailable();
    }
    co_return item;
  }

  /// Where to put an item that `find` did not find.
  Task<Ref<SecretCollection>> collection() {
    if (!collection_) {
      takePrompt();
      if (!co_await service_.createDefaultCollection()) throw KeyringUnavailable();
      collection_ = co_await service_.defaultCollection();
    }
    co_return collection_;
  }

  SecretServiceCalls& service() { return service_; }

 private:
  Task<> openCollection() {
    collection_ = co_await service_.defaultCollection();
    if (collection_ && secret_collection_get_locked(collection_.get())) {
      takePrompt();
      if (!co_await service_.unlock(collection_)) throw KeyringUnavailable();
    }
  }

  bool mayPrompt() const { return hasPrompted_ || (mayPrompt_ && access().mayPrompt); }

  /// Who has unlocked the keyring may then be asked for leave to read it.
  void takePrompt() {
    if (!mayPrompt()) throw KeyringUnavailable();
    hasPrompted_ = true;
    access().mayPrompt = false;
  }

  SecretServiceCalls service_;
  const bool mayPrompt_;
  bool hasPrompted_ = false;
  Ref<SecretCollection> collection_;
};

/// Runs one operation on the keyring in its turn; whatever the service answers but a result is one
/// failure for us.
template <class T>
Task<T> withKeyring(Clock& clock, bool mayPrompt, AsyncFunction<T(Keyring&)> operation) {
  const auto turn = co_await access().turns.next();
  Keyring keyring(clock, mayPrompt);
  try {
    co_await keyring.connect();
    co_return co_await operation(keyring);
  } catch (const GlibError&) {
    throw KeyringUnavailable();
  } catch (const TimedOut&) {
    throw KeyringUnavailable();
  }
}

}  // namespace

void OfflineKeychain::allowPrompt() { access().mayPrompt = true; }

void OfflineKeychain::connectAhead() {
  // Not on a shared thread: a service that does not answer would hold it up. The library keeps the
  // connection.
  std::thread([] {
    const auto service =
        Ref<SecretService>::adopt(secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, nullptr));
    // Only now that the library watches the service: it would keep a session that ended before for good.
    if (service) secret_service_ensure_session_sync(service.get(), nullptr, nullptr);
  }).detach();
}

std::map<std::string, std::string> OfflineKeychain::attributes(const std::string& account) const {
  return {{"application", label_}, {"service", service_}, {"account", account}};
}

Task<std::optional<Bytes>> OfflineKeychain::load(std::string account) {
  co_return co_await withKeyring<std::optional<Bytes>>(
      clock_, mayPrompt_, [item = attributes(account)](Keyring& keyring) -> Task<std::optional<Bytes>> {
        const auto found = co_await keyring.find(item);
        if (!found) co_return std::nullopt;
        auto secret = co_await keyring.service().read(found);
        // KWallet writes the names of its items at once, and the secrets seconds later: a crash between the
        // two leaves names alone.
        co_return secret.empty() ? std::nullopt : std::optional(std::move(secret));
      });
}

Task<> OfflineKeychain::store(Bytes secret, std::string account, Check check) {
  co_await withKeyring<void>(
      clock_, mayPrompt_,
      [item = attributes(account), label = label_, secret, check](Keyring& keyring) -> Task<> {
        if (const auto found = co_await keyring.find(item)) {
          if (check) check();
          co_await keyring.service().write(found, secret);
        } else {
          const auto collection = co_await keyring.collection();
          if (check) check();
          co_await keyring.service().create(collection, item, label, secret);
        }
      });
}

Task<> OfflineKeychain::remove(std::string account, Check check) {
  co_await withKeyring<void>(clock_, mayPrompt_,
                             [item = attributes(account), check](Keyring& keyring) -> Task<> {
                               const auto found = co_await keyring.find(item);
                               if (check) check();
                               if (found) co_await keyring.service().remove(found);
                             });
}

}  // namespace velmor
