#pragma once

#include <libsoup/soup.h>

#include "platform/gobject.h"
#include "platform/http.h"

namespace velmor {

/// The library's message for a request, with all that keeps a bad network or server from doing harm. `stop`
/// is what cancels it. Network thread only.
Ref<SoupMessage> newMessage(const HttpRequest& request, GCancellable* stop);

/// Whether a request failed because the server had closed the connection that was kept from an earlier one.
/// With TLS's closing message required, the library no longer sees that itself.
bool lostKeptConnection(SoupMessage* message, const GError* error);

/// To be called once for a session.
void watchForProxyPassword(SoupSession* session);
/// Whether a request may have failed only because a proxy asked for the password. The library tells it, but
/// then asks for the way to the proxy itself. The next request knows the password from the start.
bool lostToProxyPassword(SoupSession* session, SoupMessage* message);

/// Whether the answer is the server's own. The library gives the status with which a proxy refuses the way to
/// a server as if it came from there.
bool isFromServer(SoupMessage* message);

}  // namespace velmor
