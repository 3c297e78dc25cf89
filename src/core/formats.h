#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/clock.h"

namespace velmor {

/// Numbers, money and dates as the person's desktop writes them. The desktop may name another country for
/// each, and another again for its texts.
class Formats {
 public:
  /// As LC_NUMERIC, LC_MONETARY and LC_TIME name them, such as "en_IN.UTF-8".
  struct Locales {
    std::string numbers, money, dates;
  };
  static Locales ofDesktop();

  Formats() : Formats(ofDesktop()) {}
  explicit Formats(Locales locales) : locales_(std::move(locales)) {}

  std::string number(std::int64_t count) const;
  std::string number(double amount) const;
  /// The size of a file, as in "1.29 GB".
  std::string bytes(std::int64_t count) const { return size(count, 1000); }
  /// The same for what is saved here, in the 1,024s of its limits. The page writes it alike.
  std::string storage(std::int64_t count) const { return size(count, 1024); }
  /// `minorUnits` are the currency's smallest coins. None for anything but a three-letter code.
  std::optional<std::string> money(std::int64_t minorUnits, const std::string& currency) const;
  /// In the time zone of this computer.
  std::string date(Clock::Date date) const;
  std::string dateAndTime(Clock::Date date) const;

 private:
  std::string size(std::int64_t bytes, double step) const;

  Locales locales_;
};

}  // namespace velmor
