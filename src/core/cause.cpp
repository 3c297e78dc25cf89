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

std::string nameOf(const std::source_location& place) {
  std::string name = std::string(place.file_name()) + ":" + std::to_string(place.line());
  // A template that runs somebody's lambda is the same for all. Clang tells where the lambda stands.
  const std::string_view function = place.function_name();
  constexpr std::string_view kLambda = "(lambda at ";
  if (const auto at = function.find(kLambda); at != std::string_view::npos) {
    auto lambda = function.substr(at + kLambda.size());
    lambda = lambda.substr(0, lambda.find(')'));
    name = lambda.substr(0, lambda.rfind(':'));  // Without the column.
  }
  return name.substr(name.rfind('/') + 1);
}

/// Whoever ended the work knows why.
bool isCancelled(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const Cancelled&) {
    return true;
  } catch (...) {
    return false;
  }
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
  if (!isCancelled(failure)) trace(what, causeOf(failure));
}

void traceFailure(const std::source_location& place, const std::exception_ptr& failure) {
  // Whoever hands it on meets the same one again. While it is kept, no later one can have its address.
  thread_local std::exception_ptr latest;
  if (failure == latest || isCancelled(failure)) return;
  const auto name = nameOf(place);
  trace(name, causeOf(failure));
  // A header serves many, so the next place tells more.
  if (name.find(".h:") == std::string::npos) latest = failure;
}

}  // namespace velmor
