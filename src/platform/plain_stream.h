#pragma once

#include <gio/gio.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "core/bytes.h"
#include "platform/gobject.h"

namespace velmor {

/// A stream that GIO reads on its own threads, one call at a time. The library's streams over memory are read
/// on the main loop instead, which stops all drawing meanwhile. `read` fills its buffer from the start and
/// gives the number of bytes, 0 at the end; what it throws fails the reading. It is released on the main
/// loop.
Ref<GInputStream> plainStream(std::function<std::size_t(std::span<std::uint8_t>)> read);
Ref<GInputStream> plainStream(std::shared_ptr<const Bytes> bytes);

}  // namespace velmor
