#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/clock.h"

namespace velmor {

/// ISO 8601 in UTC with whole seconds, as in 2026-01-02T03:04:05Z.
std::string isoText(Clock::Date date);
/// The same form, with or without a fraction of a second, also in another zone, as in +05:30; none for any
/// other text, and for a day before 1678 or after 2261, which the clock cannot hold.
std::optional<Clock::Date> isoDate(std::string_view text);

}  // namespace velmor
