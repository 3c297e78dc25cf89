#include "browser/scc_sign_in.h"

#include <utility>

#include "browser/scc_run_browser.h"
#include "browser/scc_site_pages.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kLongestSignIn{90};
/// For a start page that doesn't say at once whether somebody is signed in.
constexpr std::chrono::seconds kLongestPuzzle{5};
constexpr std::chrono::milliseconds kBetweenLooks{500};
constexpr int kMostUnanswered = 2;

/// Only the person can go on from here, so that a login would be in the way.
bool needsPerson(SCCSessionState state) {
  return state == SCCSessionState::needsOTP || state == SCCSessionState::needsTwoFactor ||
         state == SCCSessionState::sessionConflict;
}

/// A page that failed to come leaves a new tab without an address, and in any other the page before it.
bool hasPage(const SCCTab& tab) {
  return DesktopPolicy::isResearchSiteURL(tab.address()) && !tab.hasFailed();
}

/// Home pages and other pages for everybody say nothing of the members.
bool isPuzzling(SCCSessionState state) {
  return state == SCCSessionState::unknown || state == SCCSessionState::anonymous;
}

/// What the site says of a login, in one way or another.
bool isAnswer(SCCSessionState state) {
  return state == SCCSessionState::authenticated || state == SCCSessionState::invalidLogin ||
         needsPerson(state);
}

}  // namespace

void SCCSignIn::hold(const SCCHolder& holder) {
  if (with_.state.isBusy()) throw NativeAuthFailure::busy(kBrowserBusy);
  with_.window.show(holder.account, false);
  with_.state.hold(*holder.id, SCCBrowserState::Kind::run);
}

Task<> SCCSignIn::prepareRun(SCCHolder holder) {
  hold(holder);
  try {
    co_await ensureSignedIn(holder);
  } catch (...) {
    releaseRun(*holder.id);
    throw;
  }
}

Task<> SCCSignIn::ensureSignedIn(SCCHolder holder) {
  with_.window.say("Checking SCC sign-in…");
  const auto state = co_await stateOfSite(holder);
  if (state == SCCSessionState::authenticated) co_return;

  const auto login = co_await savedLogin(holder);
  if (!needsPerson(state)) co_await logIn(login, holder);
  try {
    co_await within(with_.clock, kLongestSignIn, settle(holder, login.closePreviousSession));
  } catch (const TimedOut&) {
    const auto tab = with_.state.tabs.active();
    if (tab && tab->isLoading()) giveUpPage();
    ensureNoErrorPage();
    throw DesktopFailure::timeout();
  }
}

Task<bool> SCCSignIn::isSignedIn(OfflineAccount account) {
  co_return co_await stateOfPage({std::move(account), std::nullopt}) == SCCSessionState::authenticated;
}

Task<> SCCSignIn::logIn(SCCCredentials login, SCCHolder holder) {
  const auto& ownerId = holder.account.ownerId;
  if (refused_.contains(ownerId) || unanswered_ == kMostUnanswered) throw SCCLoginNeeded();
  ++unanswered_;
  sent_ = ownerId;
  with_.window.say("Signing in to SCC…");
  const Json credentials{{"username", login.username}, {"password", login.password}};
  co_await with_.pages.sendAcross("SCC_LOGIN", {{"credentials", credentials}}, holder);
}

/// The first page may have failed to come, and an error page says nothing of the session: both would stay,
/// because nobody else loads another one. A home page can have no more than a link to the form, which stands
/// in place of what members see.
Task<SCCSessionState> SCCSignIn::stateOfSite(SCCHolder holder) {
  const auto tab = with_.state.tabs.active();
  if (tab && !tab->isLoading() && !hasPage(*tab)) tab->load(scc_pages::addressOf("/"));
  co_await awaitPage(holder);
  auto state = co_await stateOfPage(holder);
  if (!isPuzzling(state)) co_return state;

  const auto shown = with_.state.tabs.active();
  if (!shown) throw SCCSiteAway();  // The site has closed its last window.
  shown->load(scc_pages::addressOf(scc_pages::kSearch));
  co_await awaitPage(holder);
  const auto end = with_.clock.now() + kLongestPuzzle;
  do {
    co_await with_.clock.sleep(kBetweenLooks);
    state = co_await stateOfPage(holder);
  } while (state == SCCSessionState::unknown && with_.clock.now() < end);
  if (state == SCCSessionState::unknown) ensureNoErrorPage();
  co_return state;
}

Task<> SCCSignIn::awaitPage(SCCHolder holder) {
  const auto cameToRest = [this] {
    const auto tab = with_.state.tabs.active();
    return tab && !tab->isLoading();
  };
  try {
    co_await with_.pages.until(cameToRest, holder);
  } catch (const DesktopFailure& failure) {
    if (failure.kind() != DesktopFailure::Kind::timeout) throw;
    giveUpPage();
  }
  if (!hasPage(*with_.state.tabs.active())) throw SCCSiteAway();
}

/// One that keeps silent would hold up the next attempt as well.
void SCCSignIn::giveUpPage() const {
  if (const auto tab = with_.state.tabs.active()) tab->stop();
  throw SCCSiteAway();
}

void SCCSignIn::ensureNoErrorPage() const {
  const auto tab = with_.state.tabs.active();
  if (tab && tab->isErrorPage()) throw SCCSiteAway();
}

Task<SCCSessionState> SCCSignIn::stateOfPage(SCCHolder holder) {
  const auto tab = with_.state.tabs.active();
  if (!tab || tab->isLoading()) co_return SCCSessionState::unknown;
  const auto reply = co_await outcome(with_.pages.send("SCC_GET_AUTH_STATE", Json::object(), holder));
  co_await stopIfCancelled();
  with_.pages.ensureCurrent(holder);
  const auto state = reply.succeeded() ? sessionState(reply.value()) : SCCSessionState::unknown;
  if (isAnswer(state)) learnFrom(state, holder.account.ownerId);
  co_return state;
}

/// The answer may come when nobody waits for it any more.
void SCCSignIn::learnFrom(SCCSessionState answer, const std::string& ownerId) {
  unanswered_ = 0;
  const auto sent = std::exchange(sent_, std::nullopt);
  if (answer == SCCSessionState::authenticated) refused_.erase(ownerId);
  // Otherwise it is what somebody has typed there.
  if (answer != SCCSessionState::invalidLogin || !sent) return;
  trace("SCC_LOGIN", "the site refuses the saved login");
  refused_.insert(*sent);
}

Task<bool> SCCSignIn::hasLostSession(SCCHolder holder) {
  co_await stopIfCancelled();
  const auto reply = co_await outcome(with_.pages.send("SCC_GET_AUTH_STATE", Json::object(), holder));
  co_await stopIfCancelled();
  if (!reply.succeeded()) co_return false;
  const auto state = sessionState(reply.value());
  co_return state != SCCSessionState::authenticated&& state != SCCSessionState::unknown;
}

Task<SCCCredentials> SCCSignIn::savedLogin(SCCHolder holder) {
  auto login = co_await outcome(logins_.load(holder.account));
  co_await stopIfCancelled();
  with_.pages.ensureCurrent(holder);
  if (!login.succeeded() || !login.value()) throw SCCLoginNeeded();
  co_return *std::move(login).value();
}

bool SCCSignIn::hasLostAnswer() const {
  const auto tab = with_.state.tabs.active();
  return tab && !tab->isLoading() && tab->hasFailed();
}

/// Each look reads the page anew: what it showed before the latest step says nothing about that step. A login
/// can lead to a page for everybody, where only the members' pages tell whether it was taken.
Task<> SCCSignIn::settle(SCCHolder holder, bool mayClosePreviousSession) {
  int puzzles = 0;
  while (true) {
    with_.pages.ensureCurrent(holder);
    const auto state = co_await stateOfPage(holder);
    const auto tab = with_.state.tabs.active();
    const bool isPuzzle = tab && !tab->isLoading() && isPuzzling(state);
    if (isPuzzle && ++puzzles == kLongestPuzzle / kBetweenLooks) {
      tab->load(scc_pages::addressOf(scc_pages::kSearch));
    }
    if (state == SCCSessionState::authenticated) co_return;
    if (state == SCCSessionState::invalidLogin) throw SCCLoginNeeded();
    if (state == SCCSessionState::sessionConflict && mayClosePreviousSession) {
      co_await with_.pages.send("SCC_CLOSE_PREVIOUS_SESSION", Json::object(), holder);
    } else if (needsPerson(state)) {
      throw DesktopFailure::manual(kVerifyOnSite);
    } else if (hasLostAnswer()) {
      throw SCCSiteAway();
    }
    co_await with_.clock.sleep(kBetweenLooks);
  }
}

}  // namespace velmor
