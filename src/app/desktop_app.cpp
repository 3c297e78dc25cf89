#include "app/desktop_app.h"

#include <glib-unix.h>
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <thread>
#include <utility>

#include "app/error_view.h"
#include "app/interrupted_work.h"
#include "core/native_link_policy.h"
#include "core/url.h"
#include "desktop/bring_to_front.h"
#include "desktop/closed_windows.h"
#include "desktop/display_server.h"
#include "desktop/keys_in_order.h"
#include "desktop/printing.h"
#include "desktop/visible_focus.h"
#include "desktop/web_obstacle.h"
#include "platform/keyring.h"
#include "platform/transit_file.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;

// A page that hangs is not waited for.
constexpr auto kLongestPreparation = 1s;
// The page's storage reaches the disk up to this long after the page wrote it.
constexpr auto kShortestFarewell = 600ms;
constexpr auto kLongestFarewell = 5s;
// What is left of a run whose farewell is over.
constexpr auto kLongestEnd = 3s;
constexpr auto kBetweenLooks = 50ms;
constexpr auto kLongestPrinting = 1min;
// Nobody can start the program again before that, so that a share that hangs must have an end.
constexpr auto kLongestSaving = 1min;
constexpr auto kFocusMoves = 200ms;
// While the keyring asks for its password there is nothing to show, and the window must appear all the same.
constexpr auto kLongestBlank = 300ms;

/// They would hold tokens and keys, also those of the processes started from here. A limit of 0 still leaves
/// them to the programs that collect crashes; 1 is the system's word for none at all.
void forbidCoreDumps() {
  const rlimit none{.rlim_cur = 1, .rlim_max = 1};
  setrlimit(RLIMIT_CORE, &none);
}

// Only a launch that passes on its command line hears whether anybody took it over.
constexpr auto kLaunches =
    // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): flags are joined
    GApplicationFlags(G_APPLICATION_HANDLES_COMMAND_LINE | G_APPLICATION_HANDLES_OPEN);
// It reaches a program that runs, or nobody.
constexpr auto kSignOutEnd =
    // NOLINTNEXTLINE(clang-analyzer-optin.core.EnumCastOutOfRange): flags are joined
    GApplicationFlags(kLaunches | G_APPLICATION_IS_LAUNCHER);
// Versions before that, which may still run after an upgrade, take over no other.
constexpr auto kEarlierLaunches = G_APPLICATION_HANDLES_OPEN;

// What a launch tells the run that takes it over, and hears from it.
constexpr auto kDisplayServer = "display-server";
constexpr int kShownElsewhere = 3;

/// Whether the person who launched the program there can't see its windows here.
bool comesFromElsewhere(GApplicationCommandLine* launch) {
  const pid_t ours = displayServer();
  gint32 theirs = 0;
  g_variant_dict_lookup(g_application_command_line_get_options_dict(launch), kDisplayServer, "i", &theirs);
  return ours != 0 && theirs != 0 && ours != theirs;
}

/// What somebody reads who can't get the program to their screen.
std::string runsAlready(const std::string& where) {
  return "Velmor.Law is already running " + where + ". Quit it there, then try again.";
}

Ref<GtkApplication> newApplication(const std::string& id, GApplicationFlags launches) {
  return Ref<GtkApplication>::adopt(GTK_APPLICATION(adw_application_new(id.c_str(), launches)));
}

bool isSignOutEnd(const std::string& address) {
  const auto url = Url::parse(address);
  return url && NativeLinkPolicy::isSignOutEnd(*url);
}

}  // namespace

DesktopApp::DesktopApp(Surroundings surroundings)
    : surroundings_(std::move(surroundings)),
      application_(newApplication(surroundings_.applicationId, kLaunches)) {
  // By this name, which all windows carry, the desktop finds their icon and title.
  g_set_prgname(surroundings_.applicationId.c_str());
  connectSignals();
}

DesktopApp::~DesktopApp() {
  for (const guint source : signals_) g_source_remove(source);
}

int DesktopApp::run(int count, char** arguments) {
  if (count == 2 && isSignOutEnd(arguments[1])) {
    // It starts no program, also where no bus tells whether one runs, and that none does is no failure.
    const auto launcher = newApplication(surroundings_.applicationId, kSignOutEnd);
    g_application_run(G_APPLICATION(launcher.get()), count, arguments);
    return EXIT_SUCCESS;
  }
  const int code = g_application_run(G_APPLICATION(application_.get()), count, arguments);
  if (code == kShownElsewhere) {
    isElsewhere_ = true;
    renewApplication(G_APPLICATION_NON_UNIQUE);
    return g_application_run(G_APPLICATION(application_.get()), 1, arguments);
  }
  if (code == 0 || window_) return code;
  // Another run was there to take the launch over, but ended before it did, or is of an earlier version. The
  // library ends a process that passes on its command line twice.
  const auto end = Clock::system().now() + kLongestEnd;
  bool isFirst = false;
  while (!isFirst && Clock::system().now() < end) {
    std::this_thread::sleep_for(kBetweenLooks);
    renewApplication(kLaunches);
    isFirst = g_application_register(G_APPLICATION(application_.get()), nullptr, nullptr) &&
              !g_application_get_is_remote(G_APPLICATION(application_.get()));
  }
  if (!isFirst) renewApplication(kEarlierLaunches);
  return g_application_run(G_APPLICATION(application_.get()), count, arguments);
}

void DesktopApp::renewApplication(GApplicationFlags launches) {
  application_ = newApplication(surroundings_.applicationId, launches);
  g_application_set_default(G_APPLICATION(application_.get()));
  connectSignals();
}

void DesktopApp::runProcess(int count, char** arguments) {
  // An update puts another program there, which the next run has to be.
  const auto program = std::filesystem::read_symlink("/proc/self/exe");
  forbidCoreDumps();
  WebRoute::speakHttp11();
  // The lists of a large case pass from thread to thread. With a heap for each, most of what they once took
  // would stay with the program: a gigabyte after a case of 1,000 documents.
  mallopt(M_ARENA_MAX, 2);
  // Otherwise a second launch would not pass on the desktop's leave to bring the window to the front.
  gtk_init();
  keepKeysInOrder();
  freeClosedWindows();
  OfflineKeychain::connectAhead();
  webObstacle_ = std::async(std::launch::async, &webObstacle);
  const int code = run(count, arguments);
  std::fflush(nullptr);
  if (nextLaunch_) {
    std::vector<char*> next = {arguments[0]};
    for (auto& address : *nextLaunch_) next.push_back(address.data());
    next.push_back(nullptr);
    ::execv(program.c_str(), next.data());
  }
  std::_Exit(code);
}

void DesktopApp::connectSignals() {
  auto* application = application_.get();
  connect<void(GApplication*)>(application, "startup", [this](auto*) { start(); });
  connect<void(GApplication*)>(application, "activate", [this](auto*) { launched({}); });
  connect<gint(GApplication*, GVariantDict*)>(
      application, "handle-local-options", [](auto*, GVariantDict* launch) -> gint {
        g_variant_dict_insert(launch, kDisplayServer, "i", gint32(displayServer()));
        return -1;  // To go on.
      });
  connect<gint(GApplication*, GApplicationCommandLine*)>(
      application, "command-line", [this](auto*, GApplicationCommandLine* launch) -> gint {
        int count = 0;
        const Owned<char*, g_strfreev> arguments(g_application_command_line_get_arguments(launch, &count));
        std::vector<std::string> addresses;
        for (int i = 1; i < count; ++i) addresses.emplace_back(arguments.get()[i]);
        launched(std::move(addresses));
        return comesFromElsewhere(launch) ? kShownElsewhere : 0;
      });
  connect<void(GApplication*, GFile**, gint, const char*)>(
      application, "open", [this](auto*, GFile** files, gint count, auto*) {
        std::vector<std::string> addresses;
        for (gint i = 0; i < count; ++i) addresses.emplace_back(GText(g_file_get_uri(files[i])).get());
        launched(std::move(addresses));
      });
  // Not only the application's: a sheet is none of its windows.
  windows_ = connectWhile<void(GListModel*, guint, guint, guint)>(
      gtk_window_get_toplevels(), "items-changed", [this](GListModel* all, guint first, guint, guint added) {
        for (guint at = first; at < first + added; ++at) {
          const auto window = Ref<GObject>::adopt(G_OBJECT(g_list_model_get_item(all, at)));
          keepFocusVisible(GTK_WINDOW(window.get()));
          for (const char* change : {"notify::is-active", "notify::visible"}) {
            connect<void(GObject*, GParamSpec*)>(window.get(), change,
                                                 [this](auto*, auto*) { noteActivity(); });
          }
        }
      });

  const auto quitAction = Ref<GSimpleAction>::adopt(g_simple_action_new("quit", nullptr));
  connect<void(GSimpleAction*, GVariant*)>(quitAction.get(), "activate",
                                           [this](auto*, auto*) { askAndQuit(); });
  g_action_map_add_action(G_ACTION_MAP(application), G_ACTION(quitAction.get()));
  const char* const keys[] = {"<Control>q", nullptr};
  gtk_application_set_accels_for_action(application, "app.quit", keys);
}

std::optional<std::string> DesktopApp::obstacle() {
  if (isElsewhere_) return runsAlready("in another session of yours on this computer");
  try {
    const auto end = Clock::system().now() + kLongestEnd;
    lock_.emplace(surroundings_.dataFolder);
    // Who tries again by hand needs no patience of ours.
    while (!lock_->held() && !window_ && Clock::system().now() < end) {
      std::this_thread::sleep_for(kBetweenLooks);
      lock_.emplace(surroundings_.dataFolder);
    }
    // Without a session bus a second launch cannot reach the first, and both would write the same files.
    if (!lock_->held()) {
      const auto computer = lock_->otherComputer();
      return computer ? runsAlready("on the computer " + *computer) : "Velmor.Law is already running.";
    }
    emptyTransitFolder(surroundings_.transitFolder());
    preferences_.emplace(surroundings_.dataFolder / "preferences.json");
    if (!webObstacle_.valid()) webObstacle_ = std::async(std::launch::async, &webObstacle);
    return webObstacle_.get();
  } catch (const std::system_error& error) {
    return "Velmor.Law cannot use its folder " + surroundings_.dataFolder.string() + ": " +
           error.code().message() + ".";
  }
}

void DesktopApp::showObstacle(const std::string& reason) {
  const auto retry = [this] {
    // Not from within the signal of the window that this replaces.
    post([this] {
      if (isElsewhere_) {
        // In a run that links reach.
        nextLaunch_.emplace();
        return quit();
      }
      start();
      launched(std::exchange(unopened_, {}));
    });
  };
  window_ = std::make_unique<MainWindow>(application_.get(), errorView(reason, retry));
  gtk_window_set_hide_on_close(window_->window(), FALSE);
}

void DesktopApp::start() {
  if (const auto reason = obstacle()) return showObstacle(*reason);
  services_ = std::make_unique<Services>(
      surroundings_, std::move(preferences_).value(), *this,
      DesktopSettingsController::MainWindow{.show = [this] { window_->present(); },
                                            .openSavedOffline = [this] { root_->open("/downloads"); },
                                            .signOut = [this] { root_->signOut(); }});
  services_->appearance.applyToApplication();
  root_ = std::make_shared<DesktopRootController>(
      DesktopRootController::Collaborators{.auth = services_->auth,
                                           .signIn = services_->signIn,
                                           .presenter = services_->signInSheet,
                                           .fence = services_->fence,
                                           .accounts = services_->accounts,
                                           .updates = services_->updates,
                                           .websiteData = services_->websiteData,
                                           .appearance = services_->appearance,
                                           .vault = services_->vault,
                                           .connections = services_->googleSignIn,
                                           .plugins = services_->plugins,
                                           .runtime = services_->runtime,
                                           .host = *this,
                                           .clock = services_->clock,
                                           .serveContent = services_->serveContent});
  window_ = std::make_unique<MainWindow>(application_.get(), root_->widget());
  menu_ = std::make_unique<MenuBar>(window_->window());
  window_->addMenu(menu_->widget());
  commands_ = std::make_unique<DesktopCommands>(
      DesktopCommands::Collaborators{.application = application_,
                                     .root = *root_,
                                     .mainWindow = window(),
                                     .settings = services_->settings.window,
                                     .network = *services_->network,
                                     .manualUpdates = surroundings_.manualUpdates,
                                     .openOutside = surroundings_.openOutside});
  lifecycle_ = std::make_unique<DesktopLifecycle>(DesktopLifecycle::Collaborators{
      .auth = services_->auth,
      .updates = services_->updates,
      .network = *services_->network,
      .isSigningIn = [this] { return root_->isSigningInElsewhere(); },
      .refreshContent = [&services = *services_]() -> Task<> {
        co_await resumeInterruptedWork(services.runs, services.offline, services.accounts);
      },
      .clock = services_->clock});
  const auto quitOnSignal = [](gpointer self) -> gboolean {
    static_cast<DesktopApp*>(self)->quit();
    return G_SOURCE_CONTINUE;
  };
  for (const int signal : {SIGTERM, SIGINT})
    signals_.push_back(g_unix_signal_add(signal, quitOnSignal, this));
  auto profiles = services_->websiteData.profiles();
  profiles.merge(services_->researchSiteData.profiles());
  removeForgottenPages(surroundings_.dataFolder / "profiles", profiles);
  services_->account.erasures.start();
  services_->settings.model->start();
  root_->start();
  lifecycle_->start();
}

void DesktopApp::launched(std::vector<std::string> addresses) {
  if (addresses.size() == 1 && isSignOutEnd(addresses.front())) return browserSignedOut(addresses.front());
  if (quitting_) {
    auto& next = nextLaunch_ ? *nextLaunch_ : nextLaunch_.emplace();
    std::ranges::move(addresses, std::back_inserter(next));
    return;
  }
  if (!services_) {
    std::ranges::move(addresses, std::back_inserter(unopened_));
    return window_->present();
  }
  const auto accepted =
      std::ranges::count_if(addresses, [this](const auto& address) { return open(address); });
  // The first launch must show itself even if its address leads nowhere.
  const bool isFirst = !gtk_widget_get_realized(GTK_WIDGET(window_->window()));
  if (addresses.empty() || accepted > 0 || isFirst) showWindow();
}

void DesktopApp::showWindow() {
  spawn([this]() -> Task<> {
    // The page's process starts while the window is drawn, not after it.
    co_await outcome(within(services_->clock, kLongestBlank, root_->filled()));
    if (!quitting_) window_->present();
  });
}

/// The person may have closed the program since, and doesn't wish to see it again.
void DesktopApp::browserSignedOut(const std::string& address) {
  if (!services_ || quitting_) return;
  const bool comesBack = services_->signInBrowser.deliver(address);
  if (comesBack && gtk_widget_get_visible(GTK_WIDGET(window_->window()))) window_->present();
}

void DesktopApp::followSession() {
  root_->showCurrentSession(false);
  // While somebody signed in over another window, refreshes were held back.
  if (lifecycle_) lifecycle_->requestRefresh();
}

bool DesktopApp::openAccount(const std::optional<std::string>& section,
                             const NativeAuthSessionFence::Authorization& session) {
  return services_->account.window.present(section, window(), session);
}

bool DesktopApp::open(const std::string& address) {
  // The end of a sign-in in the browser belongs to the sign-in alone.
  if (services_->signInBrowser.deliver(address)) return true;
  const auto url = Url::parse(address);
  if (!url) return false;
  // The end of a connection that this session has not begun may be another person's, or any site's.
  if (NativeLinkPolicy::isConnectionEnd(*url) && !services_->runtime.endConnection(*url)) return false;
  const bool accepted = services_->runtime.open(*url, url->scheme() == "https" ? "universalLink" : "appLink");
  if (accepted) root_->returnToPage();
  return accepted;
}

void DesktopApp::noteActivity() {
  activity_ = spawn([this]() -> Task<> {
    // While the focus moves between our own windows, none of them is active for a moment.
    if (!hasActiveWindow()) co_await Clock::system().sleep(kFocusMoves);
    const bool active = hasActiveWindow();
    if (!services_ || quitting_ || std::exchange(active_, active) == active) co_return;
    services_->runtime.setForeground(active);
    services_->updates.setForeground(active);
    if (active) lifecycle_->requestRefresh();
  });
}

void DesktopApp::askAndQuit() {
  if (!services_ || !services_->content.files.hasUnsaved()) return quit();
  asking_ = spawn([this]() -> Task<> {
    if (co_await closeUnsaved()) quit();
  });
}

void DesktopApp::quit() {
  if (!services_) return g_application_quit(G_APPLICATION(application_.get()));
  if (std::exchange(quitting_, true)) return;
  gtk_widget_set_visible(GTK_WIDGET(window_->window()), FALSE);
  g_application_hold(G_APPLICATION(application_.get()));
  closePrintDialogs();
  services_->account.window.close();
  services_->settings.window.close();
  commands_.reset();
  menu_.reset();
  spawn([this]() -> Task<> {
    co_await outcome(within(services_->clock, kLongestPreparation, root_->prepareToQuit()));
    endWork();
  });
}

void DesktopApp::endWork() {
  root_->close();
  services_->runs.suspension.suspend();
  services_->browser.reset();
  lifecycle_.reset();
  services_->speech.service.reset();
  spawnLasting([&updates = services_->updates]() -> Task<> { co_await updates.quit(); });
  cancelSessionWork();
  spawn([this]() -> Task<> { co_await finish(); });
}

Task<> DesktopApp::finish() {
  Clock& clock = services_->clock;
  auto& files = services_->content.files;
  co_await outcome(within(clock, kLongestPrinting, files.leavePreviews()));
  files.closePreviews();
  co_await outcome(within(clock, kLongestSaving, files.written()));
  const auto earliest = clock.now() + kShortestFarewell;
  co_await outcome(within(clock, kLongestFarewell, lastingWork()));
  cancelSharedWork();
  co_await clock.sleep(earliest - clock.now());
  g_application_quit(G_APPLICATION(application_.get()));
}

}  // namespace velmor
