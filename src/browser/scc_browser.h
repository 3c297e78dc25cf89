#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "auth/session_fence.h"
#include "browser/scc_controls.h"
#include "browser/scc_run_browser.h"
#include "browser/scc_run_queue.h"

namespace velmor {

/// The research browser: one window on the outside research site, for a person or a research run at a time.
/// Joins its parts. Main loop only.
class SCCBrowser final : public SCCRunBrowser {
 public:
  struct Collaborators {
    const MobileAccountCoordinator& accounts;
    const NativeAuthSessionFence& fence;
    SCCRunQueue& runs;
    SCCCredentialStore& logins;
    SCCSavedModel::Collaborators saved;
    /// What the site stores, by account.
    WebsiteData& websiteData;
    /// For PDFs on their way.
    std::filesystem::path transitFolder;
    /// Reads the page script.
    std::function<std::string()> pageScript;
    std::function<void(const std::string& url)> openOutside;
    std::function<void()> showMainWindow;
    Clock& clock;
  };
  explicit SCCBrowser(Collaborators with);

  Task<> prepareRun(SCCHolder holder) override { co_await site_.signIn.prepareRun(std::move(holder)); }
  void releaseRun(const std::string& id) override { site_.signIn.releaseRun(id); }
  Task<Json> searchOverview(Json request, SCCHolder holder) override {
    co_return co_await site_.search.searchOverview(std::move(request), std::move(holder));
  }
  Task<Json> readFacets(SCCHolder holder) override {
    co_return co_await site_.search.readFacets(std::move(holder));
  }
  Task<Json> extractResults(Json options, SCCHolder holder, Progress progress) override {
    co_return co_await site_.search.extractResults(std::move(options), std::move(holder),
                                                   std::move(progress));
  }
  Task<std::optional<SCCJudgment>> openStoredSource(Json source, std::vector<Json> queries, Json constraints,
                                                    OfflineAccount account, bool verify) override {
    co_return co_await site_.storedSources.openStoredSource(
        std::move(source), std::move(queries), std::move(constraints), std::move(account), verify);
  }
  void show(const OfflineAccount& account, bool activate) override;
  void updateRunStatus(const Json& summary, int queued, const OfflineAccount& account) override;
  void cancel(bool reload) override { operations_.cancel(reload); }
  void restartForNextSearch(const OfflineAccount& account) override;
  void reset() override;
  void resetIfAccountChanged() override;
  void connectionSettingsChanged() override;

  /// To be called when the person asks for research, or for the window itself.
  void personAsks() {
    stage_.personAsks();
    site_.signIn.personAsks();
  }

  /// Opens an address of the research site in front of the person. Throws as `show`, and `DesktopFailure`:
  /// `invalidInput` for any other address, `manual` while a run has the browser.
  void open(const std::string& url, const OfflineAccount& account);

  /// Forgets the account's login, and all that the site has stored for it. Throws `OfflineError`, and
  /// `NativeAuthFailure::busy` while that goes on already.
  Task<> disconnect(OfflineAccount account);
  /// Removes what the site has stored for an erased account; `digest` is the SHA-256 of its owner's id.
  Task<> removeErased(std::string digest);

 private:
  void skipSearch();
  void arrived(const SCCTabs::Tab& tab);
  void missed(const SCCTabs::Tab& tab, const char* text);
  void remark(const SCCTabs::Tab& tab, const char* text);
  Task<> resumeRuns(OfflineAccount account);

  Collaborators with_;
  SCCBrowserState state_;
  SCCStage stage_;
  SCCOperations operations_;
  SCCPages pages_;
  SCCWorkflows site_;
  SCCControls controls_;
};

}  // namespace velmor
