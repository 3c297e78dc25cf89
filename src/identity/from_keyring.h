#pragma once

#include <glib.h>

#include <utility>

#include "core/auth_failure.h"
#include "core/task.h"
#include "platform/files.h"
#include "platform/keyring.h"

namespace velmor {

/// What a keyring needs to write itself anew.
constexpr std::uint64_t kKeyringRoom = 1'048'576;

/// Awaits work that needs the keyring; one that gives no answer becomes `NativeAuthFailure::keychain`, whose
/// text tells the person to unlock it, or `diskFull`, because a keyring on a full disk doesn't say why it
/// fails.
template <class T>
Task<T> fromKeyring(Task<T> work, Files& files = Files::system()) {
  try {
    co_return co_await std::move(work);
  } catch (const KeyringUnavailable&) {
    const auto free = files.freeBytes(g_get_user_data_dir());
    if (free && *free < kKeyringRoom) throw NativeAuthFailure::diskFull();
    throw NativeAuthFailure::keychain();
  }
}

}  // namespace velmor
