#include "app/account_page.h"

#include <utility>

#include "content/content_urls.h"
#include "core/desktop_policy.h"
#include "core/native_runtime.h"
#include "core/notifications.h"
#include "core/offline_error.h"
#include "desktop/announcement.h"
#include "platform/files.h"
#include "platform/resources.h"

namespace velmor {
namespace {

constexpr auto kOrigin = "capacitor://localhost";
constexpr auto kHome = "capacitor://localhost/";
constexpr auto kLongestScript = 1 << 20;
constexpr double kGrey = 0.4;

std::string scriptResource(const char* name) {
  return std::string(textOf(readFile(resource(name), kLongestScript)));
}

/// The hidden relay comes first in the list only by habit: the two worlds start in any order.
std::vector<PageView::Script> scriptsFor(const DesktopPreferences& preferences) {
  // Read once: a newer version of the program may lie there by now.
  static const auto relay = scriptResource("desktop-relay.js");
  static const auto statusLines = scriptResource("status-lines.js");
  static const auto bootstrap = scriptResource("desktop-bootstrap.js");
  return {{.source = relay, .hidden = true},
          {.source = statusLines, .hidden = true},
          {.source = preferences.initialAppearanceScript()},
          {.source = bootstrap}};
}

Task<WebFile> fileFor(SchemeRequest request, Running<std::shared_ptr<const WebBuild>> checked) {
  co_return (co_await checked)->serve(request.method(), request.url());
}

/// Answers one request for a file of the web build, while its session lasts. The page is never told why
/// something is refused.
Task<> serve(Running<std::shared_ptr<const WebBuild>> build, const NativeAuthSessionFence& fence,
             NativeAuthSessionFence::Authorization authorization, SchemeRequest request) {
  const auto file = co_await outcome(fileFor(request, std::move(build)));
  if (!file.succeeded() || !fence.isCurrent(authorization)) {
    request.fail(OfflineError::unauthorized().text());
    co_return;
  }
  const WebFile& found = file.value();
  request.finish(found.body, static_cast<std::int64_t>(found.length), found.mimeType, found.headers());
}

bool mayNavigate(const std::string& address, bool clicked,
                 const std::function<void(const std::string&)>& outside) {
  const auto url = Url::parse(address);
  if (!url) return false;
  if (DesktopPolicy::isLocalOrigin(url) || url->scheme() == ContentURLRegistry::kScheme) return true;
  // Frames that the page fills itself raise the same question as the page and cannot be told from it.
  if (address == "about:blank" || address == "about:srcdoc") return true;
  if (clicked && url->scheme() == "https" && DesktopPolicy::isAllowedExternalURL(*url)) outside(address);
  return false;
}

void greyOut(GtkWidget* page) {
  gtk_widget_set_sensitive(page, FALSE);
  gtk_widget_set_opacity(page, kGrey);
}

}  // namespace

AccountPage::AccountPage(const Setup& setup)
    : preferences_(setup.preferences),
      runtime_(setup.bridge.runtime),
      bridge_(DesktopBridge::create(setup.bridge, setup.authorization)) {
  const auto transport = bridge_->transport();
  view_ = std::make_unique<PageView>(PageView::Setup{
      .session = setup.session,
      .origin = kOrigin,
      .schemes = {{"capacitor",
                   [build = setup.build, &fence = setup.bridge.fence,
                    authorization = setup.authorization](const SchemeRequest& request) {
                     spawn([build, &fence, authorization, request]() -> Task<> {
                       co_await serve(build, fence, authorization, request);
                     });
                   }},
                  {ContentURLRegistry::kScheme, setup.serveContent}},
      .scripts = scriptsFor(preferences_),
      .channel = "velmorDesktop",
      .onMessage =
          [transport](std::string message, PageView::Answer answer) {
            transport->receive(std::move(message), std::move(answer));
          },
      .onStatus =
          [this](const std::string& text) { announce(GTK_WINDOW(gtk_widget_get_root(widget())), text); },
      .mayNavigate = [outside = setup.onOutsideLink](
                         const std::string& url, bool clicked) { return mayNavigate(url, clicked, outside); },
      .onDocument =
          [this] {
            // A new document has no listeners yet: links wait until it says that it is ready.
            runtime_.setReady(false);
            // The page can go there because frames must, and nothing there leads back.
            if (view_->url().starts_with("about:")) view_->load(kHome);
          },
      .onCrash =
          [this, crashed = setup.onCrash] {
            runtime_.setReady(false);
            crashed();
          },
  });
  bridge_->attach(
      {.url = [this] { return view_->url(); }, .run = [this](const auto& script) { view_->run(script); }});
  readiness_ = observe<RuntimeReadinessChanged>([this](const RuntimeReadinessChanged& event) {
    // Every call of it would be refused from now on.
    if (!bridge_->isCurrent()) greyOut(view_->widget());
    const auto request = event.ready ? std::exchange(request_, nullptr) : nullptr;
    if (request) request();
  });
  // Not every step has a place in the history, and not every change of it leads elsewhere.
  const auto moved = [](auto&&...) { notify(ShownPageChanged{}); };
  moves_.on<void(WebKitBackForwardList*, WebKitBackForwardListItem*, gpointer)>(
      webkit_web_view_get_back_forward_list(view_->view()), "changed", moved);
  moves_.on<void(WebKitWebView*, GParamSpec*)>(view_->view(), "notify::uri", moved);
  view_->load(kHome);
}

AccountPage::~AccountPage() {
  bridge_->detach();
  runtime_.setReady(false);
}

void AccountPage::open(const std::string& path) { view_->leaveFor(kOrigin + path); }

void AccountPage::applyAppearance() {
  view_->setScripts(scriptsFor(preferences_));
  if (!bridge_->isCurrent() || !DesktopPolicy::isLocalOrigin(Url::parse(view_->url()))) return;
  const Json value = preferences_.appearance().rawValue;
  view_->run("window.__velmorDesktop?.applyAppearance(" + value.dump() + ")");
}

Task<> AccountPage::prepareToQuit() const {
  co_await view_->runToEnd("await window.__velmorDesktop?.emit('VelmorRuntime', 'quitting', {})");
}

void AccountPage::ask(const std::function<void()>& request) {
  if (DesktopPolicy::isLocalOrigin(Url::parse(view_->url()))) return request();
  request_ = request;
  view_->load(kHome);
}

WebKitBackForwardListItem* AccountPage::neighbour(bool back) const {
  if (!bridge_->isCurrent()) return nullptr;
  auto* list = webkit_web_view_get_back_forward_list(view_->view());
  const int step = back ? -1 : 1;
  for (int place = step; auto* item = webkit_back_forward_list_get_nth_item(list, place); place += step) {
    const auto url = Url::parse(webkit_back_forward_list_item_get_uri(item));
    if (url && DesktopPolicy::isAppPage(*url)) return item;
    if (!url || url->scheme() != ContentURLRegistry::kScheme) return nullptr;
  }
  return nullptr;
}

bool AccountPage::canNavigate(bool back) const { return neighbour(back) != nullptr; }

void AccountPage::navigate(bool back) {
  if (auto* item = neighbour(back)) webkit_web_view_go_to_back_forward_list_item(view_->view(), item);
}

}  // namespace velmor
