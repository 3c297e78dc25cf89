#pragma once

#include <cstddef>
#include <string>

#include "core/bytes.h"
#include "vault/content_manifest.h"

namespace velmor {

/// Which answers of the service's API may be kept for a time without a network, and how the vault files them.
/// No state; callable from any thread. Failures are `OfflineError::invalidAsset`.
namespace ContentGETCache {

inline constexpr std::size_t kMaximumBodyBytes = 4'194'304;

/// The resource under which the answer to a GET of the URL is kept. `apiOrigin` is the configured one.
/// Refuses addresses that carry credentials, end in a download or a stream, or list whole workspaces.
ContentResource cacheKey(const std::string& url, const std::string& apiOrigin);

/// The manifest of one answer, whose only asset is the body. Takes small JSON and text.
ContentManifest entry(const std::string& ownerId, const ContentResource& resource, const Bytes& body,
                      const std::string& mimeType);

}  // namespace ContentGETCache
}  // namespace velmor
