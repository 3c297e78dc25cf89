/*
 * Answers the page's calls about its session by passing their options to the authentication
 * service and returning the result as JSON. Signing out, and signing in with a named provider,
 * first have unsaved documents closed through `leave`; without a provider, `present` leaves the
 * sign-in to the presenter. The plugin keeps only references, so the services and the host must
 * outlive it.
 */
#include "bridge/shell_plugins.h"
#include "core/bound.h"
#include "core/desktop_failure.h"

namespace velmor {
namespace {

struct AuthPlugin {
  NativeAuthService& auth;
  NativeAuthenticationPresenter& presenter;
  NativeRuntime& runtime;
  PageHost& host;

  Task<Json> configure(PageCall call) {
    const auto session = co_await auth.configure(optionalFlag(call.options, "offline"));
    co_return {{"version", 1}, {"session", session.payload()}};
  }

  Task<Json> getLocalSession(PageCall) { co_return (co_await auth.localSession()).payload(); }

  Task<Json> getSession(PageCall call) {
    const bool force = optionalFlag(call.options, "forceRefresh").value_or(false);
    co_return (co_await auth.getSession(force, optionalFlag(call.options, "offline"))).payload();
  }

  Task<Json> getCredentials(PageCall call) {
    const bool force = optionalFlag(call.options, "forceRefresh").value_or(false);
    co_return (co_await auth.getCredentials(force)).payload();
  }

  Task<Json> getUserAttributes(PageCall) { co_return auth.userAttributes(); }

  /// The session may end by itself while the person thinks about it, and another one begin.
  Task<> leave(SessionGuard session) {
    // `bound` ties the wait to the session of the call. If the answer is no, the cancellation is
    // thrown before the caller goes on to the service.
    if (!co_await bound(session, host.closeUnsaved())) throw DesktopFailure::cancelled();
  }

  Task<Json> signOut(PageCall call) {
    const bool global = optionalFlag(call.options, "global").value_or(false);
    const auto& [ownerId, generation] = call.session.authorization;
    co_await leave(call.session);
    // Owner and generation are those that the page called with, not whatever is current after the
    // wait, so the request cannot name a session that began meanwhile.
    co_return (co_await auth.signOut(global, ownerId, generation)).payload();
  }

  Task<NativeSessionSnapshot> presented(PageCall call) {
    const Json& options = call.options;
    const auto mode = optionalText(options, "mode").value_or("signIn");
    const auto provider = signInProvider(optionalText(options, "provider").value_or(""));
    const bool named = options.contains("provider");
    // `named` tells a provider that was not given from one that is unknown. An unknown one is
    // refused, and so is a mode such as "reset" together with a provider; without a provider the
    // mode goes to the presenter unchecked.
    if (named && (!provider || (mode != "signIn" && mode != "signUp"))) throw DesktopFailure::unsupported();
    if (const auto path = optionalText(options, "returnPath")) runtime.setRetryPath(*path);

    if (!named) co_return co_await presenter.present(host.window(), mode);
    co_await leave(call.session);
    const auto session =
        co_await outcome(auth.signIn(*provider, optionalText(options, "loginHint"), host.window()));
    // A sign-in ends the session of the page that asked for it, also when it fails.
    host.followSession();
    // A failed sign-in throws only here, once the host has followed the session.
    co_return session.value();
  }

  Task<Json> present(PageCall call) {
    co_return {{"session", (co_await presented(std::move(call))).payload()}};
  }
};

}  // namespace

void addAuthPlugin(Plugins& plugins, NativeAuthService& auth, NativeAuthenticationPresenter& presenter,
                   NativeRuntime& runtime, PageHost& host) {
  plugins.add("VelmorAuth", AuthPlugin{auth, presenter, runtime, host},
              {{"configure", &AuthPlugin::configure},
               {"getLocalSession", &AuthPlugin::getLocalSession},
               {"getSession", &AuthPlugin::getSession},
               {"getCredentials", &AuthPlugin::getCredentials},
               {"getUserAttributes", &AuthPlugin::getUserAttributes},
               {"present", &AuthPlugin::present},
               {"signOut", &AuthPlugin::signOut}});
}

}  // namespace velmor
