#include "browser/scc_browser.h"

#include <utility>

#include "browser/computer_use_request.h"
#include "browser/scc_pdf_request.h"
#include "browser/scc_site_pages.h"
#include "core/auth_failure.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

constexpr auto kUnreached = "SCC can't be reached. Check your internet connection, then press Reload.";
constexpr auto kEnded = "This page has stopped working. Press Reload to open it again.";
constexpr auto kUnsaved =
    "This file was not saved. To keep a judgement, press Save PDF above before you save it on the site.";

}  // namespace

SCCBrowser::SCCBrowser(Collaborators with)
    : with_(std::move(with)),
      state_(SCCTabs([this] { stage_.tabsChanged(); })),
      stage_({.state = state_,
              .accounts = with_.accounts,
              .websiteData = with_.websiteData,
              .pageScript = with_.pageScript,
              .openOutside = with_.openOutside,
              .showMainWindow = with_.showMainWindow,
              .controls = [this] { return controls_.rows(); },
              .tellOfRuns =
                  [this](const auto& account) {
                    spawn([&runs = with_.runs, account]() -> Task<> {
                      co_await runs.refreshBrowserStatus(account);
                    });
                  },
              .reset = [this] { reset(); },
              .arrived = [this](const auto& tab) { arrived(tab); },
              .missed = [this](const auto& tab) { missed(tab, kUnreached); },
              .ended = [this](const auto& tab) { missed(tab, kEnded); },
              .unsaved = [this](const auto& tab) { remark(tab, kUnsaved); },
              .crowded = [this](const auto& tab) { remark(tab, kNoMoreTabs); },
              .clock = with_.clock}),
      operations_(state_, stage_),
      pages_(state_, with_.accounts, with_.clock),
      site_({.workflow = {state_, pages_, stage_, with_.clock},
             .logins = with_.logins,
             .transitFolder = with_.transitFolder}),
      controls_({.workflow = {state_, pages_, stage_, with_.clock},
                 .site = site_,
                 .stage = stage_,
                 .operations = operations_,
                 .saved = with_.saved,
                 .transitFolder = with_.transitFolder,
                 .reset = [this] { reset(); },
                 .skipSearch = [this] { skipSearch(); },
                 .showQueue =
                     [this] {
                       with_.showMainWindow();
                       requestComputerUse(with_.fence, with_.accounts);
                     },
                 .showMainWindow = with_.showMainWindow}) {}

void SCCBrowser::show(const OfflineAccount& account, bool activate) { stage_.show(account, activate); }

void SCCBrowser::open(const std::string& url, const OfflineAccount& account) {
  if (!DesktopPolicy::isResearchSiteURL(Url::parse(url))) throw DesktopFailure::invalidInput();
  if (state_.isHeld()) {
    throw DesktopFailure::manual(state_.isHeldByRun()
                                     ? "Finish or cancel the current SCC run before opening another source."
                                     : kBrowserBusy);
  }
  personAsks();
  show(account, true);
  state_.tabs.active()->load(url);
}

void SCCBrowser::restartForNextSearch(const OfflineAccount& account) {
  with_.accounts.ensureCurrent(account);
  if (!stage_.account() || stage_.account()->generation != account.generation) {
    throw OfflineError::accountChanged();
  }
  operations_.cancel(false);
  stage_.startAfresh(scc_pages::kSearch);
  stage_.say("Moving to the next search…");
}

void SCCBrowser::reset() {
  operations_.cancel(false);
  stage_.close();
  controls_.close();
  // What comes next may be another person, with another login.
  site_.signIn.personAsks();
}

void SCCBrowser::resetIfAccountChanged() {
  const auto& account = stage_.account();
  if (account && !attempt([&] { with_.accounts.ensureCurrent(*account); })) reset();
}

void SCCBrowser::connectionSettingsChanged() {
  // Runs may have waited for this.
  personAsks();
  if (!state_.isBusy()) return;
  operations_.cancel(true);
  stage_.say("SCC connection settings changed. Start the run again.");
}

Task<> SCCBrowser::disconnect(OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  if (std::exchange(state_.isDisconnecting, true)) throw NativeAuthFailure::busy();
  const auto removed = co_await outcome(with_.logins.remove(account));
  const auto forgotten =
      removed.succeeded() ? co_await outcome(removeErased(sha256Hex(account.ownerId))) : removed;
  state_.isDisconnecting = false;
  forgotten.value();
  with_.accounts.ensureCurrent(account);
}

Task<> SCCBrowser::removeErased(std::string digest) {
  if (stage_.account() && sha256Hex(stage_.account()->ownerId) == digest) reset();
  co_await with_.websiteData.remove(std::move(digest));
}

void SCCBrowser::updateRunStatus(const Json& summary, int queued, const OfflineAccount& account) {
  // A download has the window's texts to itself.
  if (state_.awaitsPDF() || !attempt([&] { with_.accounts.ensureCurrent(account); })) return;
  if (stage_.account() && stage_.account()->generation != account.generation) return;
  stage_.change([&](auto& texts) {
    // Otherwise the status is what the person's own work came to.
    const bool hasEnded = summary.is_null() && !texts.runs.title.empty();
    const auto before = std::exchange(texts.runs, sccRunTexts(summary, queued));
    texts.skips = false;
    if (!texts.runs.remark.empty() && texts.runs.remark != before.remark) texts.status = texts.runs.remark;
    if (hasEnded && !state_.isBusy()) texts.status = "Ready to view SCC sources.";
  });
}

void SCCBrowser::skipSearch() {
  const auto skip = stage_.texts().runs.skip;
  if (!stage_.account() || !skip) return;
  stage_.change([](auto& texts) { texts.skips = true; });
  spawn([this, account = *stage_.account(), skip]() -> Task<> {
    const auto skipped = co_await outcome(
        with_.runs.skipSearch({{"runId", skip->runID}, {"queryId", skip->queryID}}, account));
    co_await stopIfCancelled();
    with_.accounts.ensureCurrent(account);
    if (skipped.succeeded()) co_return;
    stage_.change([&](auto& texts) {
      texts.skips = false;
      texts.status = userText(skipped.failure(), DesktopFailure::unsupported().text());
    });
  });
}

void SCCBrowser::arrived(const SCCTabs::Tab& tab) {
  stage_.change([&](auto& texts) {
    const bool isReady = tab == state_.tabs.active() && !state_.isBusy();
    const bool isOver = texts.status == kLoadingSite || texts.status == kUnreached ||
                        texts.status == kEnded || texts.status == kViewingSource || texts.status.empty();
    if (isReady && isOver) texts.status = kSiteIsReady;
  });
  if (tab != state_.tabs.active() || state_.isHeld()) return;
  spawn([this, account = *stage_.account()]() -> Task<> { co_await resumeRuns(account); });
}

/// Without its page nobody can make the PDF that somebody waits for.
void SCCBrowser::missed(const SCCTabs::Tab& tab, const char* text) {
  const auto pdf = state_.pdf();
  if (!pdf || pdf->hasDownload() || tab != state_.tabs.active()) return remark(tab, text);
  // Who saves a finding is elsewhere, and has nothing to reload.
  pdf->fail(DesktopFailure::manual(state_.isHeldByRun() ? kFindingHasNoPDF : text));
}

void SCCBrowser::remark(const SCCTabs::Tab& tab, const char* text) {
  // A run says by itself what keeps it.
  if (tab == state_.tabs.active() && !state_.isBusy()) stage_.say(text);
}

/// The person may just have signed in on the site, for which runs wait. By now they may have turned away, and
/// the browser must not follow them.
Task<> SCCBrowser::resumeRuns(OfflineAccount account) {
  if (!co_await site_.signIn.isSignedIn(account)) co_return;
  stage_.change([](auto& texts) {
    const bool hasAsked = texts.status == SCCLoginNeeded().text() || texts.status == kVerifyOnSite;
    if (hasAsked) texts.status = kSiteIsReady;
  });
  if (stage_.window() && stage_.window()->isActive()) personAsks();
  co_await with_.runs.resumeWaitingRuns(account);
}

}  // namespace velmor
