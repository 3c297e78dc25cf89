#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/json.h"
#include "core/turns.h"
#include "platform/bounded_download.h"
#include "platform/http.h"
#include "updates/update_configuration.h"
#include "updates/update_installation.h"
#include "updates/update_records.h"
#include "updates/update_removal_context.h"

namespace velmor {

/// The client of the update service. Main loop only.
///
/// Every call is made for one session: once another one is current, it fails with
/// `UpdateFailure::accountChanged`. The service's refusals are `UpdateFailure` too; failures of the network
/// and of reading the session come through, and an answer of a wrong form gives `Json::exception`.
/// What needs several requests is done one after another, whoever asks; cancelling a call ends it.
class UpdateHTTP {
 public:
  struct Collaborators {
    UpdateInstallationProvider& installation;
    ContentDownloadTransport& transport;
    UpdateRemovalContextStore& removalContexts;
    /// The session that is current now.
    AsyncFunction<UpdateAuthorization()> authorization;
    /// The same with a new token, after the service refused the last one.
    AsyncFunction<UpdateAuthorization()> refreshAuthorization;
    /// Told the generation of a session that the service has revoked.
    AsyncFunction<void(std::int64_t generation)> confirmedRevocation;
    Clock& clock = Clock::system();
  };

  UpdateHTTP(UpdateConfiguration configuration, Collaborators with)
      : configuration_(std::move(configuration)), with_(std::move(with)) {}

  /// Throws `unauthorized` when nobody is signed in.
  Task<UpdateAuthorization> authorization();
  /// Throws unless the session is still the current one.
  Task<> requireAuthorization(UpdateAuthorization expected);

  /// Makes sure that the service knows this installation for this session, and begins it anew once if its
  /// key or the service's record of it was lost. Asks nothing when it did so already in this process.
  Task<UpdateInstallationIdentity> ensureRegistration(UpdateAuthorization authorization,
                                                      std::string nativeBuild);

  /// Not yet verified. `activeRelease` is the digest that names the release in use, if it has one.
  Task<SignedUpdateCatalog> checkCatalog(UpdateAuthorization authorization, std::string nativeBuild,
                                         std::optional<std::string> activeRelease);
  /// A grant for this release, within `UpdateLimits`.
  Task<UpdateDownloadGrant> requestGrant(std::string releaseId, UpdateAuthorization authorization);
  /// Exactly so many bytes of the archive. Throws `expired` when another grant is needed.
  Task<Bytes> downloadRange(UpdateDownloadGrant grant, std::int64_t offset, std::int64_t length,
                            UpdateAuthorization authorization);

  /// Sends at most 20 events of this session's owner and installation; gives the ids that the service took.
  Task<std::set<std::string>> sendEvents(std::vector<UpdateEvent> events, UpdateAuthorization authorization);

  /// Ends the registration of a session that is over, if it is still the current one. Never fails: it is
  /// tried once. Let it run as lasting work.
  Task<> removeInstallation(UpdateRemovalContext context);

  /// The same while the session goes on. Throws when the service refuses, and then changes nothing.
  Task<> unregister(UpdateAuthorization authorization);

 private:
  struct Call {
    const char* operation;
    /// Otherwise it is made with the given token, whoever is signed in now.
    bool live = true;
    std::int64_t maximumBytes = 65'536;
    bool mayCreate = false;
  };
  struct Answer;

  Task<Json> post(Call call, Json body, UpdateAuthorization authorization);
  Task<Answer> ask(Call call, Json body, UpdateAuthorization authorization);
  Task<std::string> currentToken(UpdateAuthorization authorization);
  Task<Answer> fetch(HttpRequest request, std::int64_t maximumBytes, Clock::Duration longest);

  // These run within a turn of whoever calls them.
  Task<Json> proved(std::string purpose, Call call, Json fields, UpdateInstallationIdentity identity,
                    UpdateAuthorization authorization);
  Task<Json> envelopeFor(std::string purpose, Call call, Json fields, UpdateInstallationIdentity identity,
                         UpdateAuthorization authorization);
  Task<UpdateInstallationIdentity> registerInstallation(UpdateAuthorization authorization,
                                                        std::int64_t nativeBuild);
  void forgetRegistration();

  Task<Json> signedPost(std::string purpose, Call call, Json fields, UpdateAuthorization authorization);

  UpdateConfiguration configuration_;
  Collaborators with_;
  /// None until the service has accepted this installation, in every process anew.
  std::optional<UpdateRemovalContext> registration_;
  Turns turns_;
};

}  // namespace velmor
