#include "core/failure.h"

namespace velmor {

std::string userText(const std::exception_ptr& failure, const std::string& otherwise) {
  try {
    std::rethrow_exception(failure);
  } catch (const Failure& ours) {
    return ours.text();
  } catch (...) {
    return otherwise;
  }
}

}  // namespace velmor
