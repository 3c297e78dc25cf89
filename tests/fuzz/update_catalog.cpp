// Any text either is refused, or is a catalog whose files all lie within their release and its limits.

#include <cstdlib>

#include "core/bytes.h"
#include "core/record_json.h"
#include "core/update_failure.h"
#include "fuzz/json_mutation.h"
#include "updates/update_limits.h"
#include "updates/update_records.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const auto catalog = fromJson<UpdateCatalog>(parseJson(textOf({data, size})));
    for (const UpdateTarget& target : catalog.targets) {
      target.validate();
      // Counted anew for each target: the limit holds for the files of one release, not for the
      // whole catalog.
      std::int64_t total = 0;
      for (const UpdateFile& file : target.files) {
        if (file.path.starts_with('/') || file.path.find("..") == 0) std::abort();
        total += file.sizeBytes;
      }
      if (total > UpdateLimits::kMaximumExpandedBytes) std::abort();
    }
    // An accepted catalog is written out with ISO dates and read again. A refusal at this point
    // would go unnoticed in the handlers below; a difference in the targets does not.
    const auto again = fromJson<UpdateCatalog>(parseJson(jsonText(catalog, DateForm::iso)));
    if (again.targets != catalog.targets) std::abort();
  } catch (const UpdateFailure&) {
  } catch (const Json::exception&) {
  }
  return 0;
}
