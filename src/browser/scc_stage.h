#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "browser/scc_browser_state.h"
#include "browser/scc_browser_window.h"
#include "browser/scc_run_texts.h"
#include "browser/scc_web_tab.h"
#include "browser/scc_workflow_window.h"
#include "desktop/typing.h"
#include "desktop/website_data.h"

namespace velmor {

/// What stands above the page.
struct SCCWindowTexts {
  /// Typed by the person, to search for.
  std::string input;
  std::string status;
  SCCRunTexts runs;
  /// The person has asked for the next search already.
  bool skips = false;
  std::function<void()> cancelDownload;
};

/// The research browser's window with its tabs, of one account at a time.
class SCCStage final : public SCCWorkflowWindow {
 public:
  struct Collaborators {
    SCCBrowserState& state;
    const MobileAccountCoordinator& accounts;
    /// Of the research site.
    WebsiteData& websiteData;
    /// Reads the page script. Its failure leaves everything as it was.
    std::function<std::string()> pageScript;
    std::function<void(const std::string& url)> openOutside;
    std::function<void()> showMainWindow;
    std::function<Row()> controls;
    /// Has the window tell of the account's research runs as they are now.
    std::function<void(const OfflineAccount& account)> tellOfRuns;
    /// Another account wants the window.
    std::function<void()> reset;
    std::function<void(const SCCTabs::Tab& tab)> arrived;
    std::function<void(const SCCTabs::Tab& tab)> missed;
    std::function<void(const SCCTabs::Tab& tab)> ended;
    std::function<void(const SCCTabs::Tab& tab)> unsaved;
    std::function<void(const SCCTabs::Tab& tab)> crowded;
    Clock& clock;
  };

  explicit SCCStage(Collaborators with);

  void show(const OfflineAccount& account, bool activate) override;
  /// To be called when the person asks for something that may need them here later.
  void personAsks() { asked_ = with_.clock.now(); }
  std::function<void()> returnToMainWindow() override;
  void say(std::string text) override;
  void sayOf(const std::string& words, std::string text) override;
  void showActivity(std::string title) override;
  void offerCancelDownload(std::function<void()> cancel) override;

  /// Whose window it is.
  const std::optional<OfflineAccount>& account() const { return account_; }
  /// None before it was shown.
  const std::shared_ptr<SCCBrowserWindow>& window() const { return window_; }
  const SCCWindowTexts& texts() const { return texts_; }
  void change(const std::function<void(SCCWindowTexts&)>& change);

  /// One fresh tab in place of all others, at this path of the site. It reads the page script anew.
  void startAfresh(const std::string& path);
  /// To be called when other tabs are there, or another one is shown.
  void tabsChanged();
  /// Closes the window and forgets the account.
  void close();

 private:
  std::shared_ptr<const SCCTabConfiguration> configurationFor(const OfflineAccount& account,
                                                              Ref<WebKitNetworkSession> session) const;
  void openTab(const std::string& path);
  void comeForward();

  Collaborators with_;
  std::optional<OfflineAccount> account_;
  SCCWebTab::Configuration configuration_;
  std::shared_ptr<SCCBrowserWindow> window_;
  SCCWindowTexts texts_;
  /// Whose words stand in the search field, which outlives the window.
  std::string typist_;
  int popups_ = 0;
  Typing typingElsewhere_;
  Clock::Instant asked_;
};

}  // namespace velmor
