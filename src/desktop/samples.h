#pragma once

#include <cstdint>
#include <vector>

namespace velmor {

/// Sound as every recogniser and voice here has it: 16-bit samples of one channel. The sound server turns it
/// into what the device wants.
using Samples = std::vector<std::int16_t>;
constexpr int kSampleRate = 16000;

}  // namespace velmor
