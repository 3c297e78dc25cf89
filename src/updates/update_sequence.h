#pragma once

#include <cstdint>
#include <string>

#include "updates/update_keychain.h"

namespace velmor {

/// Lets only catalogs pass that are as new as the newest of this name, so that nobody can bring back an old
/// one. Throws `replay` for an older catalog, or another one of the same sequence. The keyring remembers it.
Task<> acceptSequence(UpdateKeychain keychain, std::int64_t sequence, std::string hash, std::string name);

}  // namespace velmor
