/*
 * Ties each kind of update failure to a stable name and to the sentence a person reads. One table
 * holds all of it: the constructor and `name` look a row up by the kind's number, while `fromName`
 * searches by name. `kindOf` goes the other way, from a caught exception back to its kind.
 */
#include "core/update_failure.h"

#include <array>

namespace velmor {
namespace {

constexpr auto kGeneric =
    "The application update could not be verified. Your current application remains available.";

/// Nothing is known of any update.
constexpr auto kUnfinished = "The update check could not finish. Try again later.";

// Name and text point to literals, so they stay valid for the whole run.
struct Row {
  UpdateFailure::Kind kind;
  std::string_view name;
  const char* text;
};

using Kind = UpdateFailure::Kind;
// Rows stand in the order of the enum, because `rowOf` uses the kind's number as the index:
// `unauthorized` is 2 and has the third row. A new kind needs its row at the same place; the array
// takes its size from the rows, so the compiler doesn't notice a missing one.
constexpr std::array kRows = {
    Row{Kind::disabled, "disabled", "Application updates are not configured for this build."},
    Row{Kind::configuration, "configuration", kUnfinished},
    Row{Kind::unauthorized, "unauthorized", "Sign in to check for application updates."},
    Row{Kind::accountChanged, "accountChanged", kUnfinished},
    Row{Kind::attestationUnavailable, "attestationUnavailable",
        "This device receives application updates through TestFlight."},
    Row{Kind::invalidAttestation, "invalidAttestation", kUnfinished},
    Row{Kind::installationApprovalRequired, "installationApprovalRequired",
        "This desktop installation is waiting for update approval."},
    Row{Kind::transport, "transport", kUnfinished},
    Row{Kind::installationUnknown, "installationUnknown", kUnfinished},
    Row{Kind::nativeKeyUnavailable, "nativeKeyUnavailable", kUnfinished},
    Row{Kind::invalidCatalog, "invalidCatalog", kGeneric},
    Row{Kind::signature, "signature", kGeneric},
    Row{Kind::replay, "replay", kGeneric},
    Row{Kind::expired, "expired", kUnfinished},
    Row{Kind::incompatible, "incompatible", "There is no update for this version of the application."},
    Row{Kind::outdated, "outdated",
        "The latest update needs a newer version of Velmor.Law. Install that first."},
    Row{Kind::capacity, "capacity", "There is not enough space to download the application update."},
    Row{Kind::corruptArchive, "corruptArchive", kGeneric},
    Row{Kind::unsafePath, "unsafePath", kGeneric},
    Row{Kind::incomplete, "incomplete", kGeneric},
    Row{Kind::startupFailed, "startupFailed",
        "The latest application update did not start. Your current application remains available."},
    Row{Kind::staleNonce, "staleNonce", kGeneric},
};

const Row& rowOf(Kind kind) { return kRows[static_cast<std::size_t>(kind)]; }

}  // namespace

/// Several kinds share a text, so a log is told the name.
UpdateFailure::UpdateFailure(Kind kind)
    : Failure(rowOf(kind).text, std::string(rowOf(kind).name)), kind_(kind) {}

std::optional<UpdateFailure> UpdateFailure::fromName(std::string_view name) {
  for (const Row& row : kRows) {
    // The comparison is exact, so "Expired" doesn't find "expired".
    if (row.name == name) return UpdateFailure(row.kind);
  }
  return std::nullopt;
}

std::optional<UpdateFailure::Kind> UpdateFailure::kindOf(const std::exception_ptr& failure) {
  // Rethrowing a null pointer is undefined, so it is answered first.
  if (!failure) return std::nullopt;
  try {
    // An `exception_ptr` doesn't show its type; throwing it again and catching it by type does.
    std::rethrow_exception(failure);
  } catch (const UpdateFailure& known) {
    return known.kind();
  } catch (...) {
    return std::nullopt;
  }
}

std::string_view UpdateFailure::name() const { return rowOf(kind_).name; }

}  // namespace velmor
