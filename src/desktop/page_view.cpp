#include "desktop/page_view.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <exception>
#include <utility>

#include "core/cause.h"
#include "core/clock.h"
#include "core/completion.h"
#include "core/failure.h"
#include "desktop/question.h"
#include "desktop/sign_of_life.h"
#include "desktop/web_view.h"
#include "platform/gio.h"

namespace velmor {
namespace {

constexpr auto kHiddenWorld = "velmor-desktop";
constexpr auto kStatusChannel = "velmorStatus";
constexpr std::chrono::seconds kLongestSilence{3};

const Question kEndPage{
    .title = "The page doesn’t answer",
    .text =
        "It may still be working, or waiting for an answer of yours. If you leave it now, "
        "what you typed there and haven’t saved is lost.",
    .refusal = "Wait",
    .consent = "Leave page"};

Ref<WebKitWebContext> contextFor(const std::shared_ptr<const PageView::Setup>& setup) {
  auto context = Ref<WebKitWebContext>::adopt(webkit_web_context_new());
  auto* security = webkit_web_context_get_security_manager(context.get());
  for (const auto& [scheme, serve] : setup->schemes) {
    webkit_security_manager_register_uri_scheme_as_secure(security, scheme.c_str());
    webkit_security_manager_register_uri_scheme_as_cors_enabled(security, scheme.c_str());
    // The context may outlive the view, so the handler holds the set-up only while the view does.
    using Handler =
        std::pair<std::weak_ptr<const PageView::Setup>, const std::function<void(SchemeRequest)>*>;
    webkit_web_context_register_uri_scheme(
        context.get(), scheme.c_str(),
        [](WebKitURISchemeRequest* request, gpointer data) {
          const auto* handler = static_cast<Handler*>(data);
          const auto alive = handler->first.lock();
          alive ? (*handler->second)(SchemeRequest(request))
                : SchemeRequest(request).fail("The page has closed.");
        },
        new Handler(setup, &serve), [](gpointer data) { delete static_cast<Handler*>(data); });
  }
  return context;
}

/// Answers a message of the hidden script from anywhere, also after its page has gone.
PageView::Answer answerFor(WebKitScriptMessageReply* reply) {
  using Reply = std::shared_ptr<WebKitScriptMessageReply>;
  const Reply kept(webkit_script_message_reply_ref(reply), &webkit_script_message_reply_unref);
  // Only an error is mere text; a value needs a script context. The library frees its own after ten idle
  // seconds, and where another one lives meanwhile, if only until a late answer, its end crashes the program.
  return [kept](const Outcome<std::string>& outcome) {
    const auto text =
        outcome.succeeded() ? "value " + outcome.value() : "error " + userText(outcome.failure(), "");
    webkit_script_message_reply_return_error_message(kept.get(), text.c_str());
  };
}

/// In a view that neither opens windows nor saves files.
bool isDead(WebKitContextMenuAction action) {
  constexpr auto kDead = std::to_array<WebKitContextMenuAction>(
      {WEBKIT_CONTEXT_MENU_ACTION_OPEN_LINK_IN_NEW_WINDOW, WEBKIT_CONTEXT_MENU_ACTION_DOWNLOAD_LINK_TO_DISK,
       WEBKIT_CONTEXT_MENU_ACTION_OPEN_IMAGE_IN_NEW_WINDOW, WEBKIT_CONTEXT_MENU_ACTION_DOWNLOAD_IMAGE_TO_DISK,
       WEBKIT_CONTEXT_MENU_ACTION_OPEN_FRAME_IN_NEW_WINDOW,
       WEBKIT_CONTEXT_MENU_ACTION_OPEN_VIDEO_IN_NEW_WINDOW, WEBKIT_CONTEXT_MENU_ACTION_DOWNLOAD_VIDEO_TO_DISK,
       WEBKIT_CONTEXT_MENU_ACTION_OPEN_AUDIO_IN_NEW_WINDOW,
       WEBKIT_CONTEXT_MENU_ACTION_DOWNLOAD_AUDIO_TO_DISK});
  return std::ranges::find(kDead, action) != kDead.end();
}

}  // namespace

void leaveOutDeadItems(WebKitWebView* view) {
  connect<gboolean(WebKitWebView*, WebKitContextMenu*, WebKitHitTestResult*)>(
      view, "context-menu", [](auto*, WebKitContextMenu* menu, auto*) -> gboolean {
        const Owned<GList, g_list_free> items(g_list_copy(webkit_context_menu_get_items(menu)));
        for (GList* each = items.get(); each; each = each->next) {
          auto* item = WEBKIT_CONTEXT_MENU_ITEM(each->data);
          if (isDead(webkit_context_menu_item_get_stock_action(item))) webkit_context_menu_remove(menu, item);
        }
        return FALSE;
      });
}

void SchemeRequest::finish(const Ref<GInputStream>& body, std::int64_t length, const std::string& mimeType,
                           const Headers& headers) const {
  const auto response =
      Ref<WebKitURISchemeResponse>::adopt(webkit_uri_scheme_response_new(body.get(), length));
  webkit_uri_scheme_response_set_status(response.get(), 200, nullptr);
  webkit_uri_scheme_response_set_content_type(response.get(), mimeType.c_str());
  SoupMessageHeaders* sent = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
  for (const auto& [name, value] : headers) soup_message_headers_append(sent, name.c_str(), value.c_str());
  webkit_uri_scheme_response_set_http_headers(response.get(), sent);
  webkit_uri_scheme_request_finish_with_response(request_.get(), response.get());
}

void SchemeRequest::fail(const std::string& text) const {
  const Owned<GError, g_error_free> error(g_error_new_literal(G_IO_ERROR, G_IO_ERROR_FAILED, text.c_str()));
  webkit_uri_scheme_request_finish_error(request_.get(), error.get());
}

PageView::PageView(Setup setup)
    : setup_(std::make_shared<const Setup>(std::move(setup))),
      content_(Ref<WebKitUserContentManager>::adopt(webkit_user_content_manager_new())) {
  webkit_user_content_manager_register_script_message_handler_with_reply(
      content_.get(), setup_->channel.c_str(), kHiddenWorld);
  webkit_user_content_manager_register_script_message_handler(content_.get(), kStatusChannel, kHiddenWorld);
  setScripts(setup_->scripts);
  const auto context = contextFor(setup_);
  view_ = makeWebView("web-context", context.get(), "network-session", setup_->session.get(),
                      "user-content-manager", content_.get());
  // A page from the cache would come back without its scripts running, so never say that it is ready.
  webkit_settings_set_enable_page_cache(webkit_web_view_get_settings(view_.get()), FALSE);
  leaveOutDeadItems(view_.get());
  connectSignals();
}

PageView::~PageView() {
  signals_.clear();
  // A page with a pending call would keep itself alive.
  webkit_web_view_terminate_web_process(view_.get());
}

std::string PageView::url() const {
  const char* uri = webkit_web_view_get_uri(view_.get());
  return uri ? uri : "";
}

void PageView::load(const std::string& url) { webkit_web_view_load_uri(view_.get(), url.c_str()); }

void PageView::leaveFor(const std::string& url) {
  leaving_ = spawn([this, url]() -> Task<> {
    enum class End { answered, agreed, refused };
    const Completion<End> end;
    const Part<> life([this, end]() -> Task<> {
      co_await signOfLife(view_);
      end.resolve(End::answered);
    });
    const Part<> question([this, end]() -> Task<> {
      co_await Clock::system().sleep(kLongestSilence);
      const auto window = Ref<GtkWindow>::keep(GTK_WINDOW(gtk_widget_get_root(widget())));
      end.resolve(co_await ask(window, kEndPage) ? End::agreed : End::refused);
    });
    const auto how = co_await end.wait();
    // While the page was busy, the person may have got there and gone on.
    if (how == End::refused || (how == End::answered && this->url() == url)) co_return;
    if (how == End::agreed) {
      endsProcess_ = true;
      webkit_web_view_terminate_web_process(view_.get());
    }
    load(url);
  });
}

void PageView::run(const std::string& script) const {
  webkit_web_view_evaluate_javascript(view_.get(), script.c_str(), static_cast<gssize>(script.size()),
                                      nullptr, nullptr, nullptr, nullptr, nullptr);
}

Task<> PageView::runToEnd(std::string script) const {
  co_await outcome(gioCall<void>(
      [view = view_, script = std::move(script)](auto* cancellable, auto ready, auto data) {
        webkit_web_view_call_async_javascript_function(view.get(), script.c_str(), -1, nullptr, nullptr,
                                                       nullptr, cancellable, ready, data);
      },
      [](GObject* asked, GAsyncResult* result, GError** error) {
        const auto nothing = Ref<JSCValue>::adopt(
            webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(asked), result, error));
      }));
}

void PageView::setScripts(const std::vector<Script>& scripts) {
  // No more than these: the viewer of PDF documents has one, too.
  for (const auto& old : scripts_) webkit_user_content_manager_remove_script(content_.get(), old.get());
  scripts_.clear();
  const std::string pages = setup_->origin + "/*";
  const char* const allowed[] = {pages.c_str(), nullptr};
  for (const auto& script : scripts) {
    const char* source = script.source.c_str();
    constexpr auto kFrames = WEBKIT_USER_CONTENT_INJECT_TOP_FRAME;
    constexpr auto kTime = WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START;
    const auto& added = scripts_.emplace_back(
        script.hidden
            ? webkit_user_script_new_for_world(source, kFrames, kTime, kHiddenWorld, allowed, nullptr)
            : webkit_user_script_new(source, kFrames, kTime, allowed, nullptr));
    webkit_user_content_manager_add_script(content_.get(), added.get());
  }
}

void PageView::connectSignals() {
  const auto setup = setup_;

  const std::string message = "script-message-with-reply-received::" + setup->channel;
  signals_.on<gboolean(WebKitUserContentManager*, JSCValue*, WebKitScriptMessageReply*)>(
      content_.get(), message.c_str(),
      [setup](auto*, JSCValue* value, WebKitScriptMessageReply* reply) -> gboolean {
        const GText text(jsc_value_to_string(value));
        setup->onMessage(text.get(), answerFor(reply));
        return TRUE;
      });

  const std::string status = std::string("script-message-received::") + kStatusChannel;
  signals_.on<void(WebKitUserContentManager*, JSCValue*)>(
      content_.get(), status.c_str(),
      [setup](auto*, JSCValue* value) { setup->onStatus(GText(jsc_value_to_string(value)).get()); });

  signals_.on<void(WebKitWebView*, WebKitLoadEvent)>(view_.get(), "load-changed",
                                                     [setup](auto*, WebKitLoadEvent event) {
                                                       if (event == WEBKIT_LOAD_COMMITTED)
                                                         setup->onDocument();
                                                     });

  // In place of the library's own error page, the old page stays.
  signals_.on<gboolean(WebKitWebView*, WebKitLoadEvent, const char*, GError*)>(
      view_.get(), "load-failed", [](auto&&...) -> gboolean { return TRUE; });

  signals_.on<void(WebKitNetworkSession*, WebKitDownload*)>(
      setup->session.get(), "download-started",
      [](auto*, WebKitDownload* download) { webkit_download_cancel(download); });

  signals_.on<void(WebKitWebView*, WebKitWebProcessTerminationReason)>(
      view_.get(), "web-process-terminated", [this, setup](auto*, WebKitWebProcessTerminationReason reason) {
        if (std::exchange(endsProcess_, false)) return;
        trace("page's process", "ended for WebKit's reason " + std::to_string(reason));
        setup->onCrash();
      });

  signals_.on<gboolean(WebKitWebView*, WebKitPolicyDecision*, WebKitPolicyDecisionType)>(
      view_.get(), "decide-policy",
      [setup](auto*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type) -> gboolean {
        if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) return FALSE;
        auto* action = webkit_navigation_policy_decision_get_navigation_action(
            WEBKIT_NAVIGATION_POLICY_DECISION(decision));
        const char* url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
        const bool clicked =
            webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
        if (url && setup->mayNavigate(url, clicked)) return FALSE;
        webkit_policy_decision_ignore(decision);
        return TRUE;
      });
}

}  // namespace velmor
