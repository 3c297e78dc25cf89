#pragma once

#include <libsecret/secret.h>

#include <functional>
#include <map>
#include <string>

#include "core/bytes.h"
#include "core/clock.h"
#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// The calls of the desktop's secret service that the keyring needs. None of them shows a prompt but those
/// that say so. Each ends with `TimedOut` when the service does not answer, and throws `GlibError`.
class SecretServiceCalls {
 public:
  using Attributes = std::map<std::string, std::string>;

  explicit SecretServiceCalls(Clock& clock) : clock_(clock) {}

  Task<> connect();
  /// Null when the user has none yet.
  Task<Ref<SecretCollection>> defaultCollection();
  /// Null when the service shows no such item. It may hide the items of a locked collection.
  Task<Ref<SecretItem>> find(Attributes attributes);

  Task<Bytes> read(Ref<SecretItem> item);
  Task<> write(Ref<SecretItem> item, Bytes secret);
  Task<> create(Ref<SecretCollection> collection, Attributes attributes, std::string label, Bytes secret);
  Task<> remove(Ref<SecretItem> item);

  /// Prompts. Whether the person unlocked the collection.
  Task<bool> unlock(Ref<SecretCollection> collection);
  /// Prompts once. Whether the person unlocked all items with these attributes.
  Task<bool> unlockItems(Attributes attributes);
  /// Prompts for the password of the new collection. Whether the person chose one.
  Task<bool> createDefaultCollection();

 private:
  /// Calls a method that may prompt. Whether nobody dismissed that.
  Task<bool> ask(const char* method, std::function<GVariant*()> arguments);

  Clock& clock_;
  Ref<SecretService> service_;
};

}  // namespace velmor
