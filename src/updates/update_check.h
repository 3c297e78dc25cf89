#pragma once

#include <functional>
#include <optional>
#include <string>

#include "auth/session_fence.h"
#include "core/clock.h"
#include "updates/update_http.h"
#include "updates/update_ledger.h"

namespace velmor {

/// Sends the stored events of this session's owner and installation, and forgets those that the service took.
/// What fails is sent another time.
Task<> uploadPendingEvents(UpdateHTTP& http, UpdateLedger& ledger, UpdateAuthorization authorization,
                           std::string installationId);

/// One search for a newer web build, up to the release that the next launch will try. Main loop only.
class UpdateCheck {
 public:
  struct Collaborators {
    const UpdateConfiguration& configuration;
    UpdateHTTP& http;
    UpdateLedger& ledger;
    UpdateKeychain keychain;
    Clock& clock;
    /// Told "downloading" and "verifying".
    std::function<void(const char* state)> onState;
  };

  UpdateCheck(Collaborators with, std::string nativeBuild, std::optional<std::string> activeRelease)
      : with_(std::move(with)),
        nativeBuild_(std::move(nativeBuild)),
        activeRelease_(std::move(activeRelease)) {}

  /// The ledger must be open. `expected` is who is signed in for the caller, if anybody asked. Throws what
  /// went wrong, mostly `UpdateFailure`; what was fetched by then serves the next check.
  Task<> run(std::optional<NativeAuthSessionFence::Authorization> expected);

 private:
  Task<std::optional<UpdateTarget>> newerTarget();
  Task<> fetch(UpdateTarget target);
  Task<std::int64_t> beginDownload(UpdateTarget target);
  Task<> fetchFrom(UpdateTarget target, std::int64_t offset);
  Task<> download(UpdateTarget target, std::int64_t offset);
  Task<UpdateDownloadGrant> grantFor(UpdateTarget target);
  Task<> verify(UpdateTarget target);
  Task<> stage(std::string releaseId);

  Collaborators with_;
  std::string nativeBuild_;
  std::optional<std::string> activeRelease_;
  UpdateAuthorization authorization_;
  UpdateInstallationIdentity installation_;
};

}  // namespace velmor
