#pragma once

#include <system_error>
#include <utility>

#include "core/offline_error.h"
#include "core/task.h"
#include "platform/files.h"

namespace velmor {

/// For work that keeps content in the program's own folders: a full disk fails with
/// `OfflineError::diskFull`.
template <class T>
Task<T> withinCapacity(Task<T> task) {
  try {
    co_return co_await std::move(task);
  } catch (const std::system_error& failure) {
    if (isDiskFull(failure)) throw OfflineError::diskFull();
    throw;
  }
}

}  // namespace velmor
