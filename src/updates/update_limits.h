#pragma once

#include <cstdint>

/// How large web builds, and what the service sends about them, may be. In bytes, but for the count.
namespace velmor::UpdateLimits {

inline constexpr std::int64_t kMaximumArchiveBytes = 33'554'432;
inline constexpr std::int64_t kMaximumExpandedBytes = 134'217'728;
inline constexpr std::int64_t kMaximumFileBytes = 16'777'216;
inline constexpr std::int64_t kMaximumStoreBytes = 536'870'912;
inline constexpr std::int64_t kMaximumFileCount = 4'096;
inline constexpr std::int64_t kMaximumChunkBytes = 1'048'576;
inline constexpr std::int64_t kMaximumMetadataBytes = 2'097'152;

}  // namespace velmor::UpdateLimits
