#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/url.h"

namespace velmor {

/// Decides which URLs from outside may open a page of the web application. The lists are closed: what they
/// do not name is refused, without a message.
namespace NativeLinkPolicy {

/// The path in the web application that the URL may open, with what may stay of its query.
std::optional<std::string> path(const Url& url);
/// The path alone, as `path` accepts it; aliases are replaced.
std::optional<std::string> normalizedPath(std::string_view path);
/// Whether the URL is where the identity provider returns to after a sign-in or sign-out.
bool isAuthCallback(const Url& url);
/// Whether a browser comes to it after a sign-out.
bool isSignOutEnd(const Url& url);
/// Whether an outside service ends a connection with it, made or not.
bool isConnectionEnd(const Url& url);
/// The connection that the URL begins or ends, if it names one.
std::optional<std::string> connection(const Url& url);

}  // namespace NativeLinkPolicy
}  // namespace velmor
