#include "core/cause.h"

#include <cxxabi.h>
#include <glib.h>

#include <cstdlib>
#include <memory>
#include <system_error>
#include <typeinfo>

#include "core/task.h"

namespace velmor {
namespace {

std::string nameOf(const std::type_info& type) {
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
  return name ? name.get() : type.name();
}

std::string numberOf(const std::error_code& code) {
  return std::string(code.category().name()) + " " + std::to_string(code.value());
}

}  // namespace

std::string causeOf(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const Traceable& ours) {
    return nameOf(typeid(ours)) + ": " + ours.cause();
  } catch (const std::system_error& system) {
    return nameOf(typeid(system)) + ": " + numberOf(system.code());
  } catch (const std::exception& other) {
    return nameOf(typeid(other));
  } catch (...) {
    return "unknown";
  }
}

void trace(std::string_view what, const std::string& cause) {
  g_log("Velmor", G_LOG_LEVEL_DEBUG, "%.*s: %s", static_cast<int>(what.size()), what.data(), cause.c_str());
}

void traceFailure(std::string_view what, const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const Cancelled&) {
    return;  // Whoever ended the work knows why.
  } catch (...) {
    trace(what, causeOf(failure));
  }
}

void traceFailure(const std::source_location& place, const std::exception_ptr& failure) {
  const std::string_view file = place.file_name();
  traceFailure(std::string(file.substr(file.rfind('/') + 1)) + ":" + std::to_string(place.line()), failure);
}

}  // namespace velmor
