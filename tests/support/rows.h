#pragma once

#include <string>
#include <vector>

#include "desktop/row.h"

namespace velmor::test {

/// All that a person reads in the rows, a line for each; what can be pressed stands in brackets, and in round
/// ones while it can't.
inline std::string textOf(const std::vector<Row>& rows, bool enabled = true) {
  std::string all;
  for (const auto& row : rows) {
    const bool usable = enabled && row.enabled;
    if (row.kind == Row::Kind::divider) all += "--\n";
    if (row.kind == Row::Kind::progress) all += std::to_string(static_cast<int>(row.fraction * 100)) + " %\n";
    if (row.kind == Row::Kind::button || row.kind == Row::Kind::link) {
      all += (usable ? "[" : "(") + row.text + (usable ? "]\n" : ")\n");
    } else {
      if (!row.text.empty()) all += row.text + "\n";
      all += textOf(row.rows, usable);
    }
  }
  return all;
}

}  // namespace velmor::test
