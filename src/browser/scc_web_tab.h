#pragma once

#include <webkit/webkit.h>

#include <functional>
#include <memory>
#include <string>

#include "browser/scc_browser_state.h"
#include "browser/scc_page_dialogs.h"
#include "browser/scc_script_runtime.h"
#include "browser/scc_tab.h"
#include "core/clock.h"
#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// What the tabs ask of the browser around them.
struct SCCTabHost {
  /// Gets the windows that the site opens.
  SCCBrowserState& state;
  /// Whether the account of the tabs is still the current one; otherwise they go nowhere.
  std::function<bool()> mayBrowse;
  /// For a link to another site that a person followed.
  std::function<void(const std::string& url)> openOutside;
  /// A page is there in full.
  std::function<void(const SCCTabs::Tab& tab)> arrived = [](const auto&) {};
  /// No page came, and nobody has stopped it.
  std::function<void(const SCCTabs::Tab& tab)> missed = [](const auto&) {};
  /// A page has ended for the second time in short, and nothing brings it back but the person.
  std::function<void(const SCCTabs::Tab& tab)> ended = [](const auto&) {};
  /// The site gave a file that nobody waits for, and it wasn't saved.
  std::function<void(const SCCTabs::Tab& tab)> unsaved = [](const auto&) {};
  /// The site wanted to open a window, and there are too many already.
  std::function<void(const SCCTabs::Tab& tab)> crowded = [](const auto&) {};
  /// A page has its title, which may come after all else.
  std::function<void()> titled = [] {};
  /// Whether the person is at the browser.
  std::function<bool()> isWatched = [] { return true; };
};

/// What all tabs of an account have in common, made once for them.
struct SCCTabConfiguration {
  SCCTabConfiguration(SCCTabHost browser, Ref<WebKitNetworkSession> accountSession, std::string pageScript);
  SCCTabConfiguration(const SCCTabConfiguration&) = delete;

  SCCTabHost host;
  Ref<WebKitNetworkSession> session;
  std::string adapter;
  Ref<WebKitWebContext> context;
  Ref<WebKitSettings> settings;
  Ref<WebKitUserContentManager> content;
  std::unique_ptr<Connection> downloads;
};

/// A tab with a web view of its own. It stays on the research site.
class SCCWebTab final : public SCCTab, public std::enable_shared_from_this<SCCWebTab> {
 public:
  using Configuration = std::shared_ptr<const SCCTabConfiguration>;

  explicit SCCWebTab(const Configuration& configuration, Clock& clock = Clock::system())
      : SCCWebTab(configuration, clock, newView(*configuration)) {}
  ~SCCWebTab() override;
  SCCWebTab(const SCCWebTab&) = delete;

  std::optional<Url> address() const override;
  bool isLoading() const override;
  bool isErrorPage() const override;
  bool hasFailed() const override;
  std::string title() const override;
  void load(const std::string& url) override;
  Task<Json> call(Json message) override;
  void stop() override;
  void reload() override;
  void go(bool back) override;
  void close() override;

  GtkWidget* widget() const { return GTK_WIDGET(view_.get()); }

 private:
  SCCWebTab(Configuration configuration, Clock& clock, Ref<WebKitWebView> view);
  static Ref<WebKitWebView> newView(const SCCTabConfiguration& configuration);

  /// Of the page that is there; 0 for none.
  guint status() const;
  void connectSignals();
  void connectLoading();
  gboolean decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
  GtkWidget* openWindow(const std::string& url, bool isMadeByScript);
  bool onlyTells(const std::string& url);
  void closeEmptyWindows();
  using Load = std::function<void(WebKitWebView*)>;
  /// In place of the page that is there, also of one that does not let itself be left.
  void show(const Load& load);
  Task<> endIfHung();
  void pageLeaves();
  void loadBegins();
  bool hasPage() const;
  void loadFailed(const char* url, const GError* error);
  Task<> endStandstill();
  void leadOn();
  void processDied();

  const Configuration configuration_;
  Clock& clock_;
  const Ref<WebKitWebView> view_;
  SCCScriptRuntime scripts_;
  SCCPageDialogs dialogs_;
  Connections signals_;
  bool closed_ = false;

  /// The library's own word is not enough: after `stop` it may say for ever that it is loading.
  bool givenUp_ = false;
  /// What the page that is there has not made way for.
  Load next_;
  Held<> farewell_;
  bool failed_ = false;
  /// Nothing more came of the load, so that it was stopped.
  bool stoodStill_ = false;
  /// Of the load that the program began, while it is on its way.
  std::string begun_;
  /// Of the load that failed, unless the person has stopped it; the view forgets it.
  std::string missed_;
  /// Of the page that is there.
  std::string page_;
  /// Whether the latest load was to bring it again: only for that the program loads an address twice.
  bool reloads_ = false;
  /// Whether the person began the latest one, rather than a script.
  bool byPerson_ = false;
  /// To which a page sent a form last.
  std::string posted_;
  /// Whether the latest call has the page send the saved login, and where that went last.
  bool sendsLogin_ = false;
  std::string login_;
  /// How many calls read judgements from a list now.
  int readings_ = 0;
  struct Reading {
    explicit Reading(SCCWebTab& list) : tab(list) { ++tab.readings_; }
    ~Reading() {
      if (--tab.readings_ == 0) tab.closeEmptyWindows();
    }
    Reading(const Reading&) = delete;
    SCCWebTab& tab;
  };
  /// The windows that scripts of the list have opened meanwhile.
  std::vector<std::weak_ptr<SCCWebTab>> opened_;
  Held<> telling_;
  Clock::Instant lastProgress_;
  Held<> standstill_;
  std::optional<Clock::Instant> lastDeath_;
  Held<> revival_;
};

}  // namespace velmor
