#pragma once

#include <exception>
#include <optional>
#include <string_view>

#include "core/failure.h"

namespace velmor {

/// The failure of everything that decides whether a web build may be served. Its name is what the update
/// status reports as the reason.
class UpdateFailure : public Failure {
 public:
  enum class Kind {
    disabled,
    configuration,
    unauthorized,
    accountChanged,
    attestationUnavailable,
    invalidAttestation,
    installationApprovalRequired,
    transport,
    installationUnknown,
    nativeKeyUnavailable,
    invalidCatalog,
    signature,
    replay,
    expired,
    incompatible,
    outdated,  // Only a newer version of the program can run the update.
    capacity,
    corruptArchive,
    unsafePath,
    incomplete,
    startupFailed,
    staleNonce,
  };

  UpdateFailure(Kind kind);

  /// The kind with exactly this name, or none.
  static std::optional<UpdateFailure> fromName(std::string_view name);

  /// The kind of a failure that is one of these; none for any other, and for no failure.
  static std::optional<Kind> kindOf(const std::exception_ptr& failure);

  Kind kind() const { return kind_; }
  std::string_view name() const;

 private:
  Kind kind_;
};

}  // namespace velmor
