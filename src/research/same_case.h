#pragma once

#include <string_view>

namespace velmor {

/// Whether two titles name the same parties, one of them perhaps more briefly or not at all.
bool areSameParties(std::string_view one, std::string_view other);

/// Whether two texts tell different days, however each is written. One that tells none can mean any.
bool areDifferentDays(std::string_view one, std::string_view other);

}  // namespace velmor
