// What is kept of headnotes is within its limit, and passes again as it is.

#include "research/headnotes.h"

#include <cstdlib>

#include "fuzz/json_mutation.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  Json headnotes;
  try {
    headnotes = parseJson({reinterpret_cast<const char*>(data), size});
  } catch (const Json::exception&) {
    return 0;
  }
  const auto kept = SCCRunPolicy::headnoteBlocks(headnotes, "7");
  if (!kept) return 0;
  if (kept->characters > 120'000) std::abort();
  if (SCCRunPolicy::headnoteBlocks(kept->record, "7")->record != kept->record) std::abort();
  return 0;
}
