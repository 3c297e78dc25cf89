#include "browser/scc_web_tab.h"

#include <utility>

#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "desktop/web_view.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kLongestStandstill{60};
constexpr std::chrono::minutes kBetweenRevivals{1};

Ref<WebKitSettings> newSettings() {
  auto settings = Ref<WebKitSettings>::adopt(webkit_settings_new());
  webkit_settings_set_javascript_can_open_windows_automatically(settings.get(), TRUE);
  // A page from the cache would come back in the middle of what its script was doing.
  webkit_settings_set_enable_page_cache(settings.get(), FALSE);
  // Research goes on at full speed while the window is closed.
  const Owned<WebKitFeatureList, webkit_feature_list_unref> features(webkit_settings_get_all_features());
  for (gsize i = 0; i < webkit_feature_list_get_length(features.get()); ++i) {
    auto* feature = webkit_feature_list_get(features.get(), i);
    if (g_str_equal(webkit_feature_get_identifier(feature), "HiddenPageDOMTimerThrottling")) {
      webkit_settings_set_feature_enabled(settings.get(), feature, FALSE);
    }
  }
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

}  // namespace

SCCTabConfiguration::SCCTabConfiguration(Ref<WebKitNetworkSession> accountSession, std::string pageScript)
    : session(std::move(accountSession)),
      adapter(std::move(pageScript)),
      context(Ref<WebKitWebContext>::adopt(webkit_web_context_new())),
      settings(newSettings()),
      content(contentWith(adapter)) {}

SCCWebTab::SCCWebTab(Configuration configuration, Clock& clock)
    : configuration_(std::move(configuration)),
      clock_(clock),
      view_(makeWebView("web-context", configuration_->context.get(), "network-session",
                        configuration_->session.get(), "settings", configuration_->settings.get(),
                        "user-content-manager", configuration_->content.get())),
      scripts_(view_.get(), configuration_->adapter) {
  connectSignals();
}

SCCWebTab::~SCCWebTab() { close(); }

std::optional<Url> SCCWebTab::address() const {
  const char* uri = closed_ ? nullptr : webkit_web_view_get_uri(view_.get());
  return uri ? Url::parse(uri) : std::nullopt;
}

bool SCCWebTab::isLoading() const { return !closed_ && !givenUp_ && webkit_web_view_is_loading(view_.get()); }

void SCCWebTab::load(const std::string& url) {
  if (closed_) return;
  webkit_web_view_load_uri(view_.get(), url.c_str());
  loadBegins();
}

Task<Json> SCCWebTab::call(Json message) {
  if (closed_) throw DesktopFailure::cancelled();
  co_return co_await scripts_.send(std::move(message));
}

void SCCWebTab::stop() {
  if (closed_) return;
  webkit_web_view_stop_loading(view_.get());
  givenUp_ = true;
}

void SCCWebTab::reload() {
  if (closed_) return;
  webkit_web_view_reload(view_.get());
  loadBegins();
}

void SCCWebTab::close() {
  if (std::exchange(closed_, true)) return;
  connections_.clear();
  standstill_.cancel();
  revival_.cancel();
  scripts_.pageHasGone();
  // A page with a pending call would keep itself and its view alive. Ending its process would take along the
  // tab from which it was opened.
  webkit_web_view_load_uri(view_.get(), "about:blank");
}

void SCCWebTab::connectSignals() {
  using View = WebKitWebView;
  // Also after the tab was closed: nobody is asked whether a page may be left.
  connect<gboolean(View*, WebKitScriptDialog*)>(view_.get(), "script-dialog", [](auto*, auto* dialog) {
    if (webkit_script_dialog_get_dialog_type(dialog) == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM) {
      webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
    }
    return TRUE;
  });
  on<void(View*, WebKitLoadEvent)>(view_.get(), "load-changed", [this](auto*, auto event) {
    if (event == WEBKIT_LOAD_STARTED) loadBegins();
    if (event == WEBKIT_LOAD_COMMITTED) scripts_.pageHasGone();
  });
  on<void(View*, GParamSpec*)>(view_.get(), "notify::estimated-load-progress",
                               [this](auto*, auto*) { lastProgress_ = clock_.now(); });
  // In place of the library's own error page, the old page stays.
  on<gboolean(View*, WebKitLoadEvent, const char*, GError*)>(view_.get(), "load-failed",
                                                             [](auto&&...) { return TRUE; });
  on<gboolean(View*, const char*, GTlsCertificate*, GTlsCertificateFlags)>(
      view_.get(), "load-failed-with-tls-errors", [](auto&&...) { return TRUE; });
  on<void(View*, WebKitWebProcessTerminationReason)>(view_.get(), "web-process-terminated",
                                                     [this](auto&&...) { processDied(); });
}

void SCCWebTab::loadBegins() {
  givenUp_ = false;
  lastProgress_ = clock_.now();
  if (!standstill_.runs()) standstill_ = spawn([this]() -> Task<> { co_await endStandstill(); });
}

Task<> SCCWebTab::endStandstill() {
  while (isLoading()) {
    const auto end = lastProgress_ + kLongestStandstill;
    if (clock_.now() >= end) {
      stop();
    } else {
      co_await clock_.sleep(end - clock_.now());
    }
  }
}

void SCCWebTab::processDied() {
  scripts_.pageHasGone();
  const auto now = clock_.now();
  const auto last = std::exchange(lastDeath_, now);
  if (last && now - *last < kBetweenRevivals) return;
  revival_ = spawn([this]() -> Task<> {
    reload();
    co_return;
  });
}

}  // namespace velmor
