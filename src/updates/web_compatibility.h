#pragma once

#include <filesystem>

namespace velmor::NativeWebCompatibility {

/// Throws `UpdateFailure` unless the web build below the root fits this program. A build record that cannot
/// be read gives `std::system_error`, a damaged one `Json::exception`.
void validate(const std::filesystem::path& webRoot);

}  // namespace velmor::NativeWebCompatibility
