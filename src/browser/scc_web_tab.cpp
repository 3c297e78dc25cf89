#include "browser/scc_web_tab.h"

#include <algorithm>
#include <utility>

#include "browser/scc_pdf_request.h"
#include "browser/scc_site_pages.h"
#include "browser/scc_site_policy.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "core/run_queue.h"
#include "desktop/focus.h"
#include "desktop/printing.h"
#include "desktop/sign_of_life.h"
#include "desktop/web_features.h"
#include "desktop/web_view.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kLongestStandstill{60};
constexpr std::chrono::seconds kLongestFarewell{15};
constexpr std::chrono::seconds kBetweenLooks{10};
constexpr std::chrono::seconds kLongestSilence{30};
constexpr std::chrono::minutes kBetweenRevivals{1};

Ref<WebKitSettings> newSettings() {
  auto settings = Ref<WebKitSettings>::adopt(webkit_settings_new());
  webkit_settings_set_javascript_can_open_windows_automatically(settings.get(), TRUE);
  // A page from the cache would come back in the middle of what its script was doing.
  webkit_settings_set_enable_page_cache(settings.get(), FALSE);
  // Research goes on at full speed while the window is closed. No page leaves a script behind that would
  // change all later ones, and none speaks in a courtroom. The list of a field would open also where its page
  // isn't on screen, and end the program there.
  switchOff(settings.get(),
            {"DataListElement", "HiddenPageDOMTimerThrottling", "ServiceWorkers", "SpeechSynthesisAPI"});
  return settings;
}

Ref<WebKitUserContentManager> contentWith(const std::string& adapter) {
  auto content = Ref<WebKitUserContentManager>::adopt(webkit_user_content_manager_new());
  const std::string pages = "https://" + std::string(build::kResearchHost) + "/*";
  const char* const allowed[] = {pages.c_str(), nullptr};
  const Owned<WebKitUserScript, webkit_user_script_unref> script(webkit_user_script_new_for_world(
      adapter.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_END,
      kSCCWorld, allowed, nullptr));
  webkit_user_content_manager_add_script(content.get(), script.get());
  return content;
}

/// So a page hands out a file, as a link or in a window.
bool isMadeByPage(const std::string& url) { return url.starts_with("blob:"); }

std::string textOf(const char* text) { return text ? text : ""; }

SCCSitePolicy::Response responseIn(WebKitResponsePolicyDecision* decision) {
  auto response = SCCSitePolicy::Response::of(webkit_response_policy_decision_get_response(decision));
  response.showable = webkit_response_policy_decision_is_mime_type_supported(decision) == TRUE;
  return response;
}

SCCTabs::Tab tabWith(WebKitWebView* view, const SCCTabs& tabs) {
  const auto shows = [view](const SCCTabs::Tab& tab) {
    const auto* shown = dynamic_cast<const SCCWebTab*>(tab.get());
    return shown && shown->widget() == GTK_WIDGET(view);
  };
  const auto found = std::ranges::find_if(tabs.all(), shows);
  return found == tabs.all().end() ? nullptr : *found;
}

/// Nothing takes the place of a page that keeps its process busy, until that process ends.
Running<> endProcessOf(Ref<WebKitWebView> view, Clock& clock) {
  return spawn([view = std::move(view), &clock]() -> Task<> {
    co_await clock.sleep(kLongestFarewell);
    webkit_web_view_terminate_web_process(view.get());
  });
}

}  // namespace

SCCTabConfiguration::SCCTabConfiguration(SCCTabHost browser, Ref<WebKitNetworkSession> accountSession,
                                         std::string pageScript)
    : host(std::move(browser)),
      session(std::move(accountSession)),
      adapter(std::move(pageScript)),
      context(Ref<WebKitWebContext>::adopt(webkit_web_context_new())),
      settings(newSettings()),
      content(contentWith(adapter)),
      downloads(connectWhile<void(WebKitNetworkSession*, WebKitDownload*)>(
          session.get(), "download-started", [this](auto*, WebKitDownload* download) {
            auto& state = host.state;
            const auto from = tabWith(webkit_download_get_web_view(download), state.tabs);
            const bool isAwaited =
                state.pdf() && host.mayBrowse() && state.pdf()->take(download, from, state.tabs.active());
            if (isAwaited) return;
            // The library would save it in the person's home folder.
            webkit_download_cancel(download);
            host.unsaved(from);
          })) {}

SCCWebTab::SCCWebTab(Configuration configuration, Clock& clock, Ref<WebKitWebView> view)
    : configuration_(std::move(configuration)),
      clock_(clock),
      view_(std::move(view)),
      scripts_(view_.get(), configuration_->adapter),
      dialogs_(widget(), configuration_->host.state, configuration_->host.isWatched, clock_) {
  connectSignals();
  connectLoading();
}

Ref<WebKitWebView> SCCWebTab::newView(const SCCTabConfiguration& configuration) {
  return makeWebView("web-context", configuration.context.get(), "network-session",
                     configuration.session.get(), "settings", configuration.settings.get(),
                     "user-content-manager", configuration.content.get());
}

SCCWebTab::~SCCWebTab() { close(); }

std::optional<Url> SCCWebTab::address() const {
  const char* uri = closed_ ? nullptr : webkit_web_view_get_uri(view_.get());
  return uri ? Url::parse(uri) : std::nullopt;
}

bool SCCWebTab::isLoading() const { return !closed_ && !givenUp_ && webkit_web_view_is_loading(view_.get()); }

guint SCCWebTab::status() const {
  auto* page = closed_ ? nullptr : webkit_web_view_get_main_resource(view_.get());
  auto* response = page ? webkit_web_resource_get_response(page) : nullptr;
  return response ? webkit_uri_response_get_status_code(response) : 0;
}

bool SCCWebTab::isErrorPage() const { return status() >= 400; }
bool SCCWebTab::hasFailed() const { return failed_ || status() >= 500; }

std::string SCCWebTab::title() const { return closed_ ? "" : textOf(webkit_web_view_get_title(view_.get())); }

void SCCWebTab::load(const std::string& url) {
  show([url](WebKitWebView* view) { webkit_web_view_load_uri(view, url.c_str()); });
  begun_ = url;
}

Task<Json> SCCWebTab::call(Json message) {
  if (closed_) throw DesktopFailure::cancelled();
  const auto command = message.value("type", "");
  sendsLogin_ = command == "SCC_LOGIN";
  std::optional<Reading> reading;
  if (command == "SCC_EXTRACT_RESULTS" || command == "SCC_OPEN_STORED_SOURCE") reading.emplace(*this);
  const Part<> watch([this]() -> Task<> { co_await endIfHung(); });
  co_return co_await scripts_.send(std::move(message));
}

/// What a script of the list opened for a judgement that was read in another place.
void SCCWebTab::closeEmptyWindows() {
  for (const auto& each : std::exchange(opened_, {})) {
    if (const auto window = each.lock(); window && !window->hasPage()) {
      configuration_->host.state.tabs.close(window);
    }
  }
}

/// A page that keeps its process busy would keep whoever waits for its answer, for ever.
Task<> SCCWebTab::endIfHung() {
  for (;;) {
    co_await clock_.sleep(kBetweenLooks);
    const auto answered = co_await outcome(within(clock_, kLongestSilence, signOfLife(view_)));
    co_await stopIfCancelled();
    // A page stands still for a person, too.
    if (answered.succeeded() || dialogs_.awaitPerson()) continue;
    if (!isPrinting(view_.get())) co_return webkit_web_view_terminate_web_process(view_.get());
    dialogs_.closePrintingIfLeft();
  }
}

/// A script of the site can open a judgement in place of the list that is being read, or in a window. Then it
/// stays, and the page script fetches the judgement.
bool SCCWebTab::onlyTells(const std::string& url) {
  const auto address = Url::parse(url);
  if (readings_ == 0 || !address || address->path() != scc_pages::kJudgement) return false;
  telling_ = spawn([this, url]() -> Task<> {
    (void)co_await outcome(scripts_.send({{"type", "SCC_JUDGEMENT_IS_AT"}, {"address", url}}));
  });
  return true;
}

void SCCWebTab::stop() {
  if (closed_) return;
  dialogs_.refuse();
  pageLeaves();
  webkit_web_view_stop_loading(view_.get());
  begun_.clear();
  givenUp_ = true;
}

void SCCWebTab::reload() {
  // A page that never came is not there to be loaded again: the view would load the one before it, or wait
  // for ever.
  const auto awaited = hasPage() ? std::nullopt : address();
  const auto url = awaited ? awaited->text() : missed_;
  // The library would send the login again for the page that refuses it, and the site counts each one.
  if (const auto page = address(); url.empty() && page && page->text() == login_) return load(login_);
  // A form can't be sent again, but the page that has it is there.
  url.empty() || url == posted_ ? show(&webkit_web_view_reload) : load(url);
}

bool SCCWebTab::hasPage() const {
  return webkit_back_forward_list_get_current_item(webkit_web_view_get_back_forward_list(view_.get()));
}

void SCCWebTab::go(bool back) {
  const auto can = back ? webkit_web_view_can_go_back : webkit_web_view_can_go_forward;
  if (!closed_ && can(view_.get())) show(back ? &webkit_web_view_go_back : &webkit_web_view_go_forward);
}

void SCCWebTab::close() {
  if (std::exchange(closed_, true)) return;
  signals_.clear();
  standstill_.cancel();
  revival_.cancel();
  dialogs_.refuse();
  dialogs_.closePrinting();
  farewell_.cancel();
  telling_.cancel();
  scripts_.pageHasGone();
  // The site would open its next window of this name here, where nobody sees it.
  webkit_web_view_evaluate_javascript(view_.get(), "name = ''", -1, nullptr, nullptr, nullptr, nullptr,
                                      nullptr);
  // A page with a pending call would keep itself and its view alive. Ending its process would take along the
  // tab from which it was opened.
  webkit_web_view_load_uri(view_.get(), "about:blank");
  connect<void(WebKitWebView*, WebKitLoadEvent)>(
      view_.get(), "load-changed",
      [farewell = endProcessOf(view_, Clock::system())](auto&&...) mutable { farewell.cancel(); });
}

void SCCWebTab::connectSignals() {
  using View = WebKitWebView;
  // Also after the tab was closed: nobody is asked whether a page may be left.
  connect<gboolean(View*, WebKitScriptDialog*)>(view_.get(), "script-dialog", [](auto*, auto* dialog) {
    const bool isLeaving =
        webkit_script_dialog_get_dialog_type(dialog) == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM;
    if (isLeaving) webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
    return isLeaving;
  });
  signals_.on<gboolean(View*, WebKitScriptDialog*)>(view_.get(), "script-dialog",
                                                    [this](auto*, auto* dialog) {
                                                      dialogs_.take(dialog);
                                                      return TRUE;
                                                    });
  signals_.on<gboolean(View*, WebKitPolicyDecision*, WebKitPolicyDecisionType)>(
      view_.get(), "decide-policy",
      [this](auto*, auto* decision, auto type) { return decide(decision, type); });
  signals_.on<GtkWidget*(View*, WebKitNavigationAction*)>(
      view_.get(), "create", [this](auto*, WebKitNavigationAction* action) {
        const auto url = textOf(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
        const bool byPerson = webkit_navigation_action_is_user_gesture(action);
        return !byPerson && onlyTells(url) ? nullptr : openWindow(url, !byPerson);
      });
  signals_.on<gboolean(View*, WebKitAuthenticationRequest*)>(
      view_.get(), "authenticate", [](auto*, WebKitAuthenticationRequest* request) -> gboolean {
        if (webkit_authentication_request_is_for_proxy(request)) return FALSE;
        // The library's dialog would ask for a password in the site's own words, and hold up all work.
        webkit_authentication_request_authenticate(request, nullptr);
        return TRUE;
      });
  // In a print dialog the page would stand still, and no PDF would come to whoever awaits it.
  signals_.on<gboolean(View*, WebKitPrintOperation*)>(
      view_.get(), "print", [this](auto&&...) -> gboolean { return configuration_->host.state.awaitsPDF(); });
  signals_.on<void(View*)>(view_.get(), "close", [this](auto*) {
    post([tab = weak_from_this(), configuration = configuration_] {
      if (const auto open = tab.lock()) configuration->host.state.tabs.close(open);
    });
  });
}

void SCCWebTab::connectLoading() {
  using View = WebKitWebView;
  signals_.on<void(View*, WebKitLoadEvent)>(view_.get(), "load-changed", [this](auto*, auto event) {
    if (event == WEBKIT_LOAD_STARTED) loadBegins();
    if (event == WEBKIT_LOAD_COMMITTED) {
      begun_.clear();
      const auto before = std::exchange(page_, textOf(webkit_web_view_get_uri(view_.get())));
      // The site can search for other words and lead back to the same address.
      const bool isSame = reloads_ && page_ == before && !search.is_null();
      search = isSame ? Json{{"query", search["query"]}} : Json();
      scripts_.pageHasGone();
    }
    // The library says so after a failure too.
    if (event == WEBKIT_LOAD_FINISHED && !failed_) configuration_->host.arrived(shared_from_this());
  });
  signals_.on<void(View*, GParamSpec*)>(view_.get(), "notify::title",
                                        [this](auto*, auto*) { configuration_->host.titled(); });
  signals_.on<void(View*, GParamSpec*)>(view_.get(), "notify::estimated-load-progress",
                                        [this](auto*, auto*) { lastProgress_ = clock_.now(); });
  // In place of the library's own error page, the old page stays.
  signals_.on<gboolean(View*, WebKitLoadEvent, const char*, GError*)>(
      view_.get(), "load-failed", [this](auto*, auto, const char* url, GError* error) {
        loadFailed(url, error);
        return TRUE;
      });
  signals_.on<gboolean(View*, const char*, GTlsCertificate*, GTlsCertificateFlags)>(
      view_.get(), "load-failed-with-tls-errors", [this](auto*, const char* url, auto&&...) {
        loadFailed(url, nullptr);
        return TRUE;
      });
  signals_.on<void(View*, WebKitWebProcessTerminationReason)>(view_.get(), "web-process-terminated",
                                                              [this](auto&&...) { processDied(); });
  // When two loads in quick succession come to a new process, the library may end it over the second. All
  // that it tells is an empty address, as after a failure, of which it tells more in the same step.
  signals_.on<void(View*, GParamSpec*)>(view_.get(), "notify::uri", [this](auto*, auto*) {
    post([tab = weak_from_this()] {
      const auto open = tab.lock();
      if (open && !open->closed_ && !open->begun_.empty() && !open->address()) open->processDied();
    });
  });
}

gboolean SCCWebTab::decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
  pageLeaves();
  const auto& host = configuration_->host;
  auto verdict = SCCSitePolicy::Verdict::refuse;
  std::string url;
  bool isLink = false;
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
    auto* answer = WEBKIT_RESPONSE_POLICY_DECISION(decision);
    const auto response = responseIn(answer);
    verdict = SCCSitePolicy::response(response, host.state.awaitsPDF());
    const bool isPage = webkit_response_policy_decision_is_main_frame_main_resource(answer);
    if (isPage && !byPerson_ && onlyTells(response.url)) verdict = SCCSitePolicy::Verdict::refuse;
  } else if (host.mayBrowse()) {
    auto* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const auto navigation = webkit_navigation_action_get_navigation_type(action);
    isLink = navigation == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
    // A script can click too, and would fill the person's browser with windows.
    byPerson_ = webkit_navigation_action_is_user_gesture(action);
    auto* request = webkit_navigation_action_get_request(action);
    url = textOf(webkit_uri_request_get_uri(request));
    reloads_ = navigation == WEBKIT_NAVIGATION_TYPE_RELOAD || url == begun_;
    if (g_strcmp0(webkit_uri_request_get_http_method(request), "POST") == 0) {
      posted_ = url;
      if (sendsLogin_) login_ = url;
    }
    verdict = SCCSitePolicy::navigation(url, isLink && byPerson_, host.state.awaitsPDF());
  }
  switch (verdict) {
    using enum SCCSitePolicy::Verdict;
    case allow:
      webkit_policy_decision_use(decision);
      break;
    case download:
      webkit_policy_decision_download(decision);
      break;
    case openOutside:
      host.openOutside(url);
      [[fallthrough]];
    case refuse:
      if (isLink && isMadeByPage(url)) host.unsaved(shared_from_this());
      begun_.clear();
      webkit_policy_decision_ignore(decision);
  }
  return TRUE;
}

GtkWidget* SCCWebTab::openWindow(const std::string& url, bool isMadeByScript) {
  const auto& host = configuration_->host;
  auto& state = host.state;
  if (!host.mayBrowse() || !SCCSitePolicy::mayOpenWindow(url, state.awaitsPDF())) {
    if (isMadeByPage(url)) host.unsaved(shared_from_this());
    return nullptr;
  }
  if (state.tabs.isFull()) {
    // The site can only guess why, and blames a setting that nobody finds here.
    host.crowded(shared_from_this());
    return nullptr;
  }
  auto view = makeWebView("related-view", view_.get(), "settings", configuration_->settings.get());
  const std::shared_ptr<SCCWebTab> window(new SCCWebTab(configuration_, clock_, view));
  state.tabs.addPopup(window);
  if (readings_ > 0 && isMadeByScript) {
    opened_.push_back(window);
    state.tabs.activate(shared_from_this());
  }
  // The library says that it takes a reference over, but gives it back.
  return GTK_WIDGET(view.get());
}

void SCCWebTab::show(const Load& load) {
  if (closed_) return;
  dialogs_.refuse();
  begun_.clear();
  gtk_widget_set_can_focus(widget(), TRUE);
  const bool hasPage = webkit_web_view_get_uri(view_.get());
  load(view_.get());
  if (hasPage) {
    next_ = load;
    farewell_ = endProcessOf(view_, clock_);
  }
  loadBegins();
}

void SCCWebTab::pageLeaves() {
  next_ = nullptr;
  farewell_.cancel();
}

void SCCWebTab::loadBegins() {
  givenUp_ = failed_ = stoodStill_ = false;
  missed_.clear();
  lastProgress_ = clock_.now();
  if (!standstill_.runs()) standstill_ = spawn([this]() -> Task<> { co_await endStandstill(); });
}

void SCCWebTab::loadFailed(const char* url, const GError* error) {
  begun_.clear();
  const bool isStopped = g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
  // The page stays when it is left for nothing that can be shown. Without a page yet, that is what a proxy's
  // refusal looks like, unless a PDF may come in a window of its own.
  const bool stays =
      error && error->domain == WEBKIT_POLICY_ERROR && (hasPage() || configuration_->host.state.awaitsPDF());
  // A list that is being read has sent its judgement away.
  failed_ = !stays || readings_ == 0;
  if (!hasPage() || stoodStill_ || (!isStopped && !stays)) missed_ = textOf(url);
  if (!isStopped && !stays) configuration_->host.missed(shared_from_this());
}

Task<> SCCWebTab::endStandstill() {
  while (isLoading()) {
    const auto end = lastProgress_ + kLongestStandstill;
    if (clock_.now() >= end) {
      stop();
      stoodStill_ = true;
      configuration_->host.missed(shared_from_this());
    } else {
      co_await clock_.sleep(end - clock_.now());
    }
  }
}

/// Without a process the view keeps every key, and nobody would get away from it with the keyboard.
void SCCWebTab::leadOn() {
  const bool isHere = holdsFocus(widget());
  gtk_widget_set_can_focus(widget(), FALSE);
  if (isHere) gtk_widget_child_focus(GTK_WIDGET(gtk_widget_get_root(widget())), GTK_DIR_TAB_FORWARD);
}

void SCCWebTab::processDied() {
  scripts_.pageHasGone();
  // What had failed to come before is for the person to load again.
  if (begun_.empty() && !next_ && !hasPage()) return leadOn();
  missed_ = std::exchange(begun_, {});
  const auto now = clock_.now();
  const auto last = std::exchange(lastDeath_, now);
  if (!next_ && last && now - *last < kBetweenRevivals) {
    leadOn();
    return configuration_->host.ended(shared_from_this());
  }
  revival_ = spawn([this, next = std::exchange(next_, nullptr)]() -> Task<> {
    missed_.empty() && next ? show(next) : reload();
    co_return;
  });
}

}  // namespace velmor
