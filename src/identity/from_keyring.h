#pragma once

#include <utility>

#include "core/auth_failure.h"
#include "core/task.h"
#include "platform/keyring.h"

namespace velmor {

/// Awaits work that needs the keyring; one that gives no answer becomes `NativeAuthFailure::keychain`, whose
/// text tells the person to unlock it.
template <class T>
Task<T> fromKeyring(Task<T> work) {
  try {
    co_return co_await std::move(work);
  } catch (const KeyringUnavailable&) {
    throw NativeAuthFailure::keychain();
  }
}

}  // namespace velmor
