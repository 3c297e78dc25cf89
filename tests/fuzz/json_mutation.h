/*
 * Reads the fuzzer's input as JSON, changes one value picked at random and writes the result back
 * over the same buffer. Input that does not parse gets libFuzzer's plain byte mutation instead, so
 * any corpus will do as a start. A fuzz program needs only to include this header, since libFuzzer
 * finds LLVMFuzzerCustomMutator by its name. That function is not inline, so one source file per
 * program may include it.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

#include "core/json.h"

/// Makes the fuzzer of the program that includes this change JSON by its values instead of its letters, so
/// that what it tries gets past the parser.

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maximum);

namespace velmor::fuzz {

using Random = std::minstd_rand;

// The value itself goes in first, so the list is never empty. Adding to or erasing from the tree
// can invalidate the pointers, so collect again after each change.
inline void collect(Json& value, std::vector<Json*>& into) {
  into.push_back(&value);
  if (!value.is_structured()) return;
  for (auto& entry : value) collect(entry, into);
}

inline void mutateText(Json& value) {
  auto text = value.get<std::string>();
  const auto size = text.size();
  // LLVMFuzzerMutate works in place, so it gets 64 bytes of room to grow; the second resize cuts
  // the text to the length it returns.
  text.resize(size + 64);
  text.resize(LLVMFuzzerMutate(reinterpret_cast<std::uint8_t*>(text.data()), size, text.size()));
  value = text;
}

inline void mutate(Json& value, const Json& other, Random& random) {
  static const std::vector<Json> kStrange = {nullptr,       true,          false,     0,          1,  -1,
                                             1.5,           1e300,         INT64_MIN, UINT64_MAX, "", " ",
                                             Json::array(), Json::object()};
  switch (random() % 5) {
    case 0:
      value = kStrange[random() % kStrange.size()];
      break;
    case 1:
      if (value.is_array()) value.push_back(other);
      break;
    case 2:
      if (value.is_structured() && !value.empty())
        value.erase(std::next(value.begin(), random() % value.size()));
      break;
    case 3:
      if (value.is_string()) mutateText(value);
      break;
    default:
      value = other;
  }
}

}  // namespace velmor::fuzz

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
  using namespace velmor;
  auto record = Json::parse(data, data + size, nullptr, false);
  if (record.is_discarded()) return LLVMFuzzerMutate(data, size, maximum);
  fuzz::Random random(seed);
  std::vector<Json*> values;
  fuzz::collect(record, values);
  // A copy, because the value picked next may be this one, or one that contains it.
  const Json other = *values[random() % values.size()];
  fuzz::mutate(*values[random() % values.size()], other, random);
  // Mutated text may no longer be UTF-8, on which dump would throw without the replace handler.
  const auto text = record.dump(-1, ' ', false, Json::error_handler_t::replace);
  // Nothing has been written to data yet, so returning size leaves the input as it was.
  if (text.size() > maximum) return size;
  std::ranges::copy(text, data);
  return text.size();
}
