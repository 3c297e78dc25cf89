// A request either is refused, or comes out in a form that passes again as it is.

#include "research/research_request.h"

#include <cstdlib>

#include "core/desktop_failure.h"
#include "fuzz/json_mutation.h"

using namespace velmor;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const auto request =
        SCCRunPolicy::validatedRequest(parseJson({reinterpret_cast<const char*>(data), size}));
    if (SCCRunPolicy::validatedRequest(request) != request) std::abort();
    const auto& context = request.at("parent");
    if (SCCRunPolicy::resumedContext(context, context) != context) std::abort();
  } catch (const DesktopFailure&) {
  } catch (const Json::exception&) {
  }
  return 0;
}
