#include "app/desktop_root_controller.h"

#include <algorithm>
#include <array>
#include <utility>

#include "account/account_model.h"
#include "app/error_view.h"
#include "browser/computer_use_request.h"
#include "core/auth_failure.h"
#include "core/build_settings.h"
#include "core/desktop_policy.h"
#include "desktop/bring_to_front.h"
#include "desktop/notice.h"
#include "platform/keyring.h"
#include "platform/resources.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

// A page that ends this often within this time would only end again.
constexpr std::size_t kCrashes = 3;
constexpr auto kCrashSpan = 1min;

// Longer than a keyring needs that has nothing to ask.
constexpr auto kSilence = 3s;

constexpr auto kUnexpected = "Velmor.Law could not open your workspace. Please try again.";

constexpr auto kDiskFull = "The disk is full";
constexpr auto kNothingKept =
    "What you typed earlier is safe, but it can't be shown, and what you type now is not kept. Delete files "
    "that you no longer need, then quit Velmor.Law and start it again.";

/// What a person who did not sign out reads above the sign-in form.
std::string reasonFor(SessionEnd end) {
  switch (end) {
    case SessionEnd::byPerson:
      return "";
    case SessionEnd::byService:
      return "Your session has ended. Sign in again to continue.";
    case SessionEnd::accountClosed:
      return "Account closed. Access has ended.";
  }
  __builtin_unreachable();
}

GtkWidget* keyringNote() {
  GtkWidget* note = adw_status_page_new();
  adw_status_page_set_icon_name(ADW_STATUS_PAGE(note), "dialog-password-symbolic");
  adw_status_page_set_title(ADW_STATUS_PAGE(note), "Waiting for your keyring");
  adw_status_page_set_description(ADW_STATUS_PAGE(note),
                                  "It may be asking for a password behind this window.");
  return note;
}

}  // namespace

DesktopRootController::DesktopRootController(Collaborators with)
    : with_(std::move(with)), slot_(Ref<AdwBin>::keep(ADW_BIN(adw_bin_new()))) {}

void DesktopRootController::start() {
  observers_.push_back(observe<SessionChanged>([this](const auto&) { showCurrentSession(false); }));
  observers_.push_back(observe<AccountErased>([this](const auto&) { showCurrentSession(false); }));
  // From another window the person wouldn't see what this one tells of it.
  observers_.push_back(
      observe<AccountClosed>([this](const auto&) { bringToFront(with_.host.window().get()); }));
  observers_.push_back(observe<UpdateRollbackRequired>([this](const auto&) { showCurrentSession(true); }));
  observers_.push_back(observe<AppearanceChanged>([this](const auto&) {
    if (page_) page_->applyAppearance();
  }));
  showCurrentSession(false);
}

Task<> DesktopRootController::explainWait() {
  co_await with_.clock.sleep(kSilence);
  // Also after a sign-out, whose page shows nothing any more.
  if (filled_.settled() && (!page_ || page_->bridge().isCurrent())) co_return;
  adw_bin_set_child(slot_.get(), keyringNote());
  page_.reset();
}

Task<> DesktopRootController::prepareToQuit() const {
  if (page_) co_await page_->prepareToQuit();
}

void DesktopRootController::close() {
  observers_.clear();
  following_.cancel();
  explaining_.cancel();
  follows_ = true;  // For good: what still ends asks for the session's page again.
  signIn_.reset();
  page_.reset();
}

void DesktopRootController::showCurrentSession(bool force) {
  wish_ = std::max(wish_, force ? Wish::rebuild : Wish::look);
  if (isSigningInElsewhere()) return;  // The sheet calls again when it ends.
  if (std::exchange(follows_, true)) return;
  following_ = spawn(shared_from_this(), &DesktopRootController::follow);
  explaining_ = spawn(shared_from_this(), &DesktopRootController::explainWait);
}

Task<> DesktopRootController::follow() {
  while (wish_ != Wish::none) {
    const auto shown = co_await outcome(show(std::exchange(wish_, Wish::none) == Wish::rebuild));
    co_await stopIfCancelled();
    if (!shown.succeeded()) showError(userText(shown.failure(), kUnexpected));
  }
  explaining_.cancel();
  follows_ = false;
}

Task<> DesktopRootController::show(bool force) {
  const auto session = co_await with_.auth.localSession();
  // A newer change of the session is on its way here.
  if (!with_.fence.isCurrent(session.generation)) co_return;
  if (!session.principal || session.state == "signedOut") {
    showSignIn();
    co_return;
  }
  NativeAuthSessionFence::Authorization authorization{session.principal->userId, session.generation};
  if (!force && page_ && page_->bridge().authorization() == authorization) co_return;
  co_await showPage(std::move(authorization));
}

Task<> DesktopRootController::showPage(NativeAuthSessionFence::Authorization authorization) {
  with_.updates.launchURL(resource("Web"), std::string(build::kNumber));
  const auto build =
      spawn([&updates = with_.updates, authorization]() -> Task<std::shared_ptr<const WebBuild>> {
        co_return co_await updates.webBuild(authorization);
      });
  const auto data = with_.websiteData.of(authorization.ownerId);
  auto page = std::make_unique<AccountPage>(
      AccountPage::Setup{.bridge = {with_.fence, with_.accounts, with_.vault, with_.connections,
                                    with_.plugins, with_.runtime, with_.host},
                         .preferences = with_.appearance,
                         .authorization = authorization,
                         .build = build,
                         .session = data,
                         .serveContent = with_.serveContent,
                         .onOutsideLink = [this](const std::string& url) { outsideLink(url); },
                         .onCrash = [this] { pageCrashed(); }});
  setContent(page->widget());
  gtk_widget_grab_focus(page->widget());
  page_ = std::move(page);
  co_await build;
  if (webkit_network_session_is_ephemeral(data.get())) {
    showNotice(with_.host.window().get(), kDiskFull, kNothingKept);
  }
}

void DesktopRootController::showSignIn() {
  const auto reason = reasonFor(with_.auth.lastEnd());
  // What the person has typed so far stays.
  if (signIn_) return signIn_->explain(reason);
  with_.presenter.cancel();
  // The form ends with its completion, so the next look at the session comes after it.
  auto form = std::make_unique<DesktopAuthenticationView>(with_.signIn, "signIn",
                                                          [this](const auto&) { showCurrentSession(false); });
  form->explain(reason);
  setContent(form->widget());
  signIn_ = std::move(form);
}

void DesktopRootController::showError(const std::string& message) {
  setContent(errorView(message, [this] {
    crashes_.clear();
    OfflineKeychain::allowPrompt();
    showCurrentSession(false);
  }));
}

void DesktopRootController::setContent(GtkWidget* content) {
  adw_bin_set_child(slot_.get(), content);
  // Whatever was there is over: an equal session must not find an old page and change nothing.
  signIn_.reset();
  page_.reset();
  filled_.resolve();
  notify(ShownPageChanged{});
}

void DesktopRootController::pageCrashed() {
  const auto now = with_.clock.now();
  std::erase_if(crashes_, [now](const auto& crash) { return now - crash >= kCrashSpan; });
  crashes_.push_back(now);
  if (crashes_.size() < kCrashes) {
    showCurrentSession(true);
    return;
  }
  if (with_.updates.pageFailed()) {
    // Another build takes its place.
    crashes_.clear();
    return;
  }
  // Not from within the signal of the view that this takes down.
  post([self = shared_from_this()] { self->showError(kUnexpected); });
}

void DesktopRootController::outsideLink(const std::string& url) {
  if (DesktopPolicy::isResearchSiteURL(Url::parse(url))) {
    doOrTell(with_.host.window().get(),
             [&] { with_.host.openResearch(url, with_.accounts.requireAccount()); });
  } else {
    with_.host.openOutside(url);
  }
}

bool DesktopRootController::isSigningInElsewhere() const {
  return page_ && !page_->bridge().isCurrent() && with_.fence.authorization() && with_.presenter.isOpen();
}

bool DesktopRootController::servesCurrentAccount() const {
  if (!page_ || !page_->bridge().isCurrent()) return false;
  try {
    return with_.accounts.requireAccount().ownerId == page_->bridge().authorization().ownerId;
  } catch (const OfflineError&) {
    return false;
  }
}

void DesktopRootController::navigate(bool back) {
  if (page_) page_->navigate(back);
}

void DesktopRootController::returnToPage() {
  if (servesCurrentAccount()) page_->ask([] {});
}

void DesktopRootController::showComputerUseTasks() {
  if (!servesCurrentAccount()) return;
  bringToFront(with_.host.window().get());
  page_->ask([this] { requestComputerUse(with_.fence, with_.accounts); });
}

void DesktopRootController::signOut() {
  // Not the page's: whoever gets none must be able to make way for others.
  const auto authorization = with_.fence.authorization();
  if (!authorization) return;
  spawn([self = shared_from_this(), authorization]() -> Task<> {
    if (!co_await self->with_.host.closeUnsaved()) co_return;
    co_await outcome(self->with_.auth.signOut(false, authorization->ownerId, authorization->generation));
    self->showCurrentSession(false);
  });
}

void DesktopRootController::open(const std::string& path) {
  constexpr std::array kAccountPages = {"/profile", "/account", "/subscriptions"};
  const bool isAccount = std::ranges::find(kAccountPages, path) != kAccountPages.end();
  if (!servesCurrentAccount() || (!isAccount && path != "/downloads")) return;
  bringToFront(with_.host.window().get());
  if (isAccount) {
    with_.host.openAccount(path.substr(1), page_->bridge().authorization());
  } else {
    page_->open(path);
  }
}

}  // namespace velmor
