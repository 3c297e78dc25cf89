#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "auth/session_fence.h"
#include "browser/scc_operations.h"
#include "browser/scc_pages.h"
#include "browser/scc_pdf_saving.h"
#include "browser/scc_run_queue.h"
#include "browser/scc_saved_windows.h"
#include "browser/scc_stage.h"
#include "browser/scc_toolbar.h"
#include "research/research_services.h"

namespace velmor {

/// The research browser: one window on the outside research site, for a person or a research run at a time.
/// Joins its parts. Main loop only.
class SCCBrowser {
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

  /// Throws `OfflineError::accountChanged`, and `NativeAuthFailure::busy` while the site is being
  /// disconnected.
  void show(const OfflineAccount& account, bool activate);
  /// Opens an address of the research site in front of the person. Throws as `show`, and `DesktopFailure`:
  /// `invalidInput` for any other address, `manual` while a run has the browser.
  void open(const std::string& url, const OfflineAccount& account);

  /// Ends whatever holds the browser; its steps fail.
  void cancel(bool reload) { operations_.cancel(reload); }
  /// The same, and opens a fresh tab in place of all others. Throws `OfflineError::accountChanged`.
  void restartForNextSearch(const OfflineAccount& account);
  /// The same, and closes every window.
  void reset();
  void resetIfAccountChanged();
  /// The login was saved or removed: nothing goes on with the old one.
  void connectionSettingsChanged();

  /// Forgets the account's login, and all that the site has stored for it. Throws `OfflineError`, and
  /// `NativeAuthFailure::busy` while that goes on already.
  Task<> disconnect(OfflineAccount account);
  /// Removes what the site has stored for an erased account; `digest` is the SHA-256 of its owner's id.
  Task<> removeErased(std::string digest);

  /// `run` is the summary of the run to show, or null.
  void updateRunStatus(const Json& run, int queued, const OfflineAccount& account);

 private:
  SCCToolbarActions actions();
  template <class Work>
  void start(Work work);
  void closeTab();
  void skipSearch();
  void arrived(const SCCTabs::Tab& tab);
  Task<> resumeRuns(OfflineAccount account);

  Collaborators with_;
  SCCBrowserState state_;
  SCCStage stage_;
  SCCOperations operations_;
  SCCPages pages_;
  SCCPdfSaving pdfSaving_;
  SCCSavedWindows saved_;
};

}  // namespace velmor
