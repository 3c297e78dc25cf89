#include "browser/scc_sign_in.h"

#include <utility>

#include "browser/scc_site_pages.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kLongestSignIn{90};
constexpr std::chrono::milliseconds kBetweenLooks{500};

/// Only the person can go on from here, so that a login would be in the way.
bool needsPerson(SCCSessionState state) {
  return state == SCCSessionState::needsOTP || state == SCCSessionState::needsTwoFactor ||
         state == SCCSessionState::sessionConflict;
}

}  // namespace

Task<> SCCSignIn::prepareRun(SCCRun run) {
  if (with_.state.isBusy()) throw NativeAuthFailure::busy();
  with_.window.show(run.account, false);
  with_.state.autonomousHost = true;
  with_.state.runID = run.id;
  with_.state.workflowWarnings.clear();
  try {
    co_await ensureSignedIn(run);
  } catch (...) {
    releaseRun(*run.id);
    throw;
  }
}

void SCCSignIn::releaseRun(const std::string& id) {
  if (with_.state.runID == id) with_.state.runID.reset();
  if (!with_.state.runID) with_.state.autonomousHost = false;
}

Task<> SCCSignIn::ensureSignedIn(SCCRun run) {
  with_.window.say("Checking SCC sign-in…");
  const auto isThere = [this] {
    const auto tab = with_.state.tabs.active();
    return tab && !tab->isLoading() && DesktopPolicy::isResearchSiteURL(tab->address());
  };
  // The first page may have failed to come, and nobody else would ask for it again.
  const auto blank = with_.state.tabs.active();
  if (blank && !blank->isLoading() && !blank->address()) {
    blank->load(scc_pages::addressOf("/"));
  }
  co_await with_.pages.until(isThere, run);
  const auto state = sessionState(co_await with_.pages.send("SCC_GET_AUTH_STATE", Json::object(), run));
  if (state == SCCSessionState::authenticated) co_return;

  const auto login = co_await savedLogin(run);
  if (!needsPerson(state)) {
    with_.window.say("Signing in to SCC…");
    const Json credentials{{"username", login.username}, {"password", login.password}};
    co_await with_.pages.send("SCC_LOGIN", {{"credentials", credentials}}, run);
  }
  try {
    co_await within(with_.clock, kLongestSignIn, settle(run, login.closePreviousSession));
  } catch (const TimedOut&) {
    throw DesktopFailure::timeout();
  }
}

Task<bool> SCCSignIn::hasLostSession(SCCRun run) {
  co_await stopIfCancelled();
  const auto reply = co_await outcome(with_.pages.send("SCC_GET_AUTH_STATE", Json::object(), run));
  co_await stopIfCancelled();
  if (!reply.succeeded()) co_return false;
  const auto state = sessionState(reply.value());
  co_return state != SCCSessionState::authenticated&& state != SCCSessionState::unknown;
}

Task<SCCCredentials> SCCSignIn::savedLogin(SCCRun run) {
  auto login = co_await outcome(logins_.load(run.account));
  co_await stopIfCancelled();
  with_.pages.ensureCurrent(run);
  if (!login.succeeded() || !login.value()) {
    throw DesktopFailure::manual(
        "Sign in to SCC Online here, or save a login in Computer Use → Connections.");
  }
  co_return *std::move(login).value();
}

/// Each look reads the page anew: what it showed before the latest step says nothing about that step.
Task<> SCCSignIn::settle(SCCRun run, bool mayClosePreviousSession) {
  while (true) {
    with_.pages.ensureCurrent(run);
    auto state = SCCSessionState::unknown;
    const auto tab = with_.state.tabs.active();
    if (tab && !tab->isLoading()) {
      const auto reply = co_await outcome(with_.pages.send("SCC_GET_AUTH_STATE", Json::object(), run));
      if (reply.succeeded()) state = sessionState(reply.value());
    }
    if (state == SCCSessionState::authenticated) co_return;
    if (state == SCCSessionState::sessionConflict && mayClosePreviousSession) {
      co_await with_.pages.send("SCC_CLOSE_PREVIOUS_SESSION", Json::object(), run);
    } else if (needsPerson(state) || state == SCCSessionState::invalidLogin) {
      throw DesktopFailure::manual(
          "Complete SCC verification or resolve the active session in this browser, then retry.");
    }
    co_await with_.clock.sleep(kBetweenLooks);
  }
}

}  // namespace velmor
