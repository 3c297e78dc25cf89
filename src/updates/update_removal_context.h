#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "updates/update_installation.h"
#include "updates/update_records.h"

namespace velmor {

/// All that the end of a registration needs once its session, and with it the token, is gone.
struct UpdateRemovalContext {
  UpdateAuthorization authorization;
  UpdateInstallationIdentity installation;
  /// Names this registration among those of the process.
  std::string registrationEpoch;
};

/// Holds the context of the current registration. `UpdateHTTP` keeps it up to date; whoever hears that a
/// session has ended takes it out and hands it to `UpdateHTTP::removeInstallation`. Main loop only.
class UpdateRemovalContextStore {
 public:
  void store(UpdateRemovalContext context) { value_ = std::move(context); }
  /// Gives the context if it belongs to this session, and holds it no longer.
  std::optional<UpdateRemovalContext> take(const std::optional<std::string>& ownerId,
                                           std::int64_t generation);
  void discard(const std::string& registrationEpoch);

 private:
  std::optional<UpdateRemovalContext> value_;
};

}  // namespace velmor
