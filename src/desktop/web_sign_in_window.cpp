#include "desktop/web_sign_in_window.h"

#include <memory>
#include <utility>

#include "core/completion.h"
#include "core/url.h"
#include "desktop/page_view.h"
#include "desktop/printing.h"
#include "desktop/sheet.h"
#include "desktop/web_features.h"
#include "desktop/web_view.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kFirstPage{30};

class SignInPage {
 public:
  SignInPage(const WebRoute& route, WebSignIn::Page page);
  ~SignInPage();

  /// Whatever comes first: a page to look at, or the end.
  const Completion<>& appeared() const { return appeared_; }
  auto answer() const { return answer_.wait(); }

 private:
  void connectSignals();
  gboolean decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
  bool isEnd(const GError* error) const;
  void showPlace();
  void showProgress();
  bool mayGo(const std::string& url);
  void end(Outcome<std::string> outcome) {
    answer_.settle(std::move(outcome));
    appeared_.resolve();
  }
  template <class Failure>
  void fail(Failure failure) {
    end(std::make_exception_ptr(std::move(failure)));
  }

  WebSignIn::Page page_;
  Completion<> appeared_;
  Completion<std::string> answer_;
  Ref<WebKitNetworkSession> session_;
  Ref<WebKitWebView> view_;
  GtkWidget* progress_ = gtk_progress_bar_new();
  std::unique_ptr<Sheet> sheet_;
  Connections signals_;
};

SignInPage::SignInPage(const WebRoute& route, WebSignIn::Page page)
    : page_(std::move(page)),
      session_(Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral())),
      view_(makeWebView("network-session", session_.get())) {
  route.applyTo(session_.get());
  switchOff(webkit_web_view_get_settings(view_.get()), {"SpeechSynthesisAPI"});
  leaveOutDeadItems(view_.get());
  connectSignals();

  GtkWidget* overlay = gtk_overlay_new();
  gtk_overlay_set_child(GTK_OVERLAY(overlay), GTK_WIDGET(view_.get()));
  gtk_widget_add_css_class(progress_, "osd");
  gtk_widget_set_valign(progress_, GTK_ALIGN_START);
  gtk_overlay_add_overlay(GTK_OVERLAY(overlay), progress_);
  sheet_ = std::make_unique<Sheet>(Sheet::Setup{.parent = page_.parent,
                                                .title = page_.title,
                                                .content = Ref<GtkWidget>::keep(overlay),
                                                .width = 520,
                                                .height = 700},
                                   [this] { fail(WebSignInClosed()); });
  webkit_web_view_load_uri(view_.get(), page_.url.c_str());
}

SignInPage::~SignInPage() {
  signals_.clear();
  closePrintDialogs(sheet_->window());
  sheet_.reset();
  webkit_web_view_terminate_web_process(view_.get());
}

void SignInPage::connectSignals() {
  using View = WebKitWebView;
  signals_.on<void(WebKitNetworkSession*, WebKitDownload*)>(
      session_.get(), "download-started", [](auto*, auto* download) { webkit_download_cancel(download); });
  signals_.on<gboolean(View*, WebKitPolicyDecision*, WebKitPolicyDecisionType)>(
      view_.get(), "decide-policy",
      [this](auto*, auto* decision, auto type) { return decide(decision, type); });
  signals_.on<void(View*, WebKitLoadEvent)>(view_.get(), "load-changed", [this](auto*, auto event) {
    if (event != WEBKIT_LOAD_COMMITTED) return;
    showPlace();
    appeared_.resolve();
  });
  signals_.on<void(View*, GParamSpec*)>(view_.get(), "notify::estimated-load-progress",
                                        [this](auto*, auto*) { showProgress(); });

  signals_.on<gboolean(View*, WebKitLoadEvent, const char*, GError*)>(
      view_.get(), "load-failed", [this](auto*, auto, auto*, auto* error) {
        if (isEnd(error)) fail(WebSignInUnreachable());
        return TRUE;
      });
  signals_.on<gboolean(View*, const char*, GTlsCertificate*, GTlsCertificateFlags)>(
      view_.get(), "load-failed-with-tls-errors", [this](auto&&...) {
        fail(WebSignInUnreachable(true));
        return TRUE;
      });
  signals_.on<void(View*, WebKitWebProcessTerminationReason)>(
      view_.get(), "web-process-terminated", [this](auto&&...) { fail(WebSignInUnreachable()); });
}

gboolean SignInPage::decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) {
  if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
  auto* action =
      webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
  const char* url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && mayGo(url)) return FALSE;
  webkit_policy_decision_ignore(decision);
  return TRUE;
}

/// The page stays when it is left for nothing that can be shown. Without a page yet, that is what a proxy's
/// refusal looks like.
bool SignInPage::isEnd(const GError* error) const {
  const bool stays = error->domain == WEBKIT_POLICY_ERROR && appeared_.settled();
  return !stays && !g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
}

void SignInPage::showProgress() {
  const double done = webkit_web_view_get_estimated_load_progress(view_.get());
  gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(progress_), done);
  gtk_widget_set_visible(progress_, done < 1);
}

void SignInPage::showPlace() {
  const char* url = webkit_web_view_get_uri(view_.get());
  const auto parsed = Url::parse(url ? url : "");
  sheet_->setSubtitle(parsed && parsed->host() ? *parsed->host() : "");
}

/// Frames ask here too, and nothing tells them from the page.
bool SignInPage::mayGo(const std::string& url) {
  if (url.starts_with("velmorlaw:")) {
    if (page_.isAnswer(url) || page_.isRefusal(url)) end(url);
    return false;
  }
  const auto scheme = url.substr(0, url.find(':'));
  return scheme == "https" || scheme == "about" || scheme == "blob" || scheme == "data";
}

}  // namespace

Task<std::string> WebSignInWindow::present(Page page) {
  const SignInPage shown(route_, std::move(page));
  const auto wait = [](Completion<> appeared) -> Task<> { co_await appeared.wait(); };
  try {
    co_await within(clock_, kFirstPage, wait(shown.appeared()));
  } catch (const TimedOut&) {
    throw WebSignInUnreachable();
  }
  co_return co_await shown.answer();
}

}  // namespace velmor
