#pragma once

#include <cstddef>
#include <cstdint>

/// How large a web build may be.
namespace velmor::UpdateLimits {

inline constexpr std::uint64_t kMaximumFileBytes = 16'777'216;
inline constexpr std::size_t kMaximumFileCount = 4'096;

}  // namespace velmor::UpdateLimits
