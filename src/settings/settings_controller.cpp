/*
 * Runs the settings window: shows the chosen section and carries out what its buttons ask for. The
 * list and the page are built from `section_` and the model, and a change of either redraws the
 * window through the functions it was given. Steps that concern the account need a session; those
 * that wait for a sheet or a file run as tasks and compare the account again before they act or
 * report. `dismissSensitive` ends these tasks and the login sheet when the account leaves or the
 * settings close.
 */
#include "settings/settings_controller.h"

#include <string>
#include <utility>

#include "core/desktop_failure.h"
#include "core/text.h"
#include "desktop/bring_to_front.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr auto kNoForm = "The account form could not be opened. Try again.";
constexpr auto kNotExported = "The approval request could not be exported. Try again.";

const Question kSignOut{
    .title = "Sign out of Velmor.Law on this computer?",
    .text =
        "To sign in again you need the internet. Until then, what is saved on this computer can't be opened.",
    .consent = "Sign out"};
const Question kDisconnect{
    .title = "Disconnect SCC Online?",
    .text =
        "This removes the saved login and SCC browser session from this computer. Saved SCC "
        "documents remain available.",
    .consent = "Disconnect"};

// The list gives this id to a section's button, and the window gets the same one for the chosen
// section, so both have to come from here.
std::string idOf(const DesktopSettingsSection& section) {
  return "settings-section-" + std::string(section.rawValue);
}

/// Whether a sheet ended as sheets do, and not because something went wrong.
bool isUsualEnd(const std::exception_ptr& failure) {
  // Rethrown to learn its type. The failure must not be null, so callers ask `succeeded` first.
  // Any kind of `DesktopFailure` counts as a usual end.
  try {
    std::rethrow_exception(failure);
  } catch (const DesktopFailure&) {
    return true;
  } catch (...) {
    return false;
  }
}

/// In the form that administrators know: with a space before each colon, too, and no bare solidus.
std::string enrollmentText(const Json& record) {
  // The pattern takes a line break, two spaces and a quoted key, which is a key of the top level:
  // `"ownerId": "x"` becomes `"ownerId" : "x"`. Text inside a value can't match, because JSON
  // writes its line breaks as escapes.
  const auto spaced = replaced(record.dump(2), R"(\n  "\w+")", "$0 ");
  return replaced(spaced, "/", R"(\\/)");
}

}  // namespace

DesktopSettingsController::DesktopSettingsController(Collaborators with)
    : with_(std::move(with)),
      pages_{.model = *with_.model,
             .appearance = with_.appearance,
             .showMainWindow = with_.mainWindow.show,
             .openSavedOffline = with_.mainWindow.openSavedOffline,
             .openProfile = [this] { openAccount("profile"); },
             .deleteAccount = [this] { openAccount("deletion"); },
             .changePassword = [this] { changePassword(); },
             .signOut = [this] { askBefore(kSignOut, with_.mainWindow.signOut); },
             .connectSCC = [this] { connectSCC(); },
             .disconnectSCC = [this] { askBefore(kDisconnect, [this] { with_.model->disconnectSCC(); }); },
             .openAdvanced = [this] { choose(settings_sections::kAdvanced); },
             .exportEnrollment = [this] { exportEnrollment(); }} {
  // The model may report a change before the window was first shown or after `close`, hence the
  // test for a window. The callbacks hold `this`, so the controller must stay where it was built.
  with_.model->listen({.changed =
                           [this] {
                             if (window_) window_->redraw();
                           },
                       .accountLeft = [this] { dismissSensitive(); }});
}

void DesktopSettingsController::show(const std::optional<DesktopSettingsSection>& section) {
  if (!window_) {
    window_ = std::make_unique<DesktopSettingsWindow>(DesktopSettingsWindow::Screens{
        [this] { return sections(); }, [this] { return page(); }, [this] { return idOf(section_); }});
  }
  // Without a section the window comes back with the one chosen last, which outlives `close`.
  if (section) {
    choose(*section);
    window_->beginAnew();
  }
  with_.model->refresh();
  bringToFront(window_->window().get());
}

// `show` comes first because it makes the window, so the progress and the outcome of the check
// have a place to appear.
void DesktopSettingsController::checkForUpdates() {
  show(settings_sections::kUpdates);
  with_.model->checkForUpdates();
}

void DesktopSettingsController::close() {
  // The window goes last: the sheets are attached to it, and the tasks reach it through `window_`.
  with_.model->close();
  dismissSensitive();
  window_.reset();
}

// Needs the window, so `show` makes it before calling this; the other calls come from the window's
// own buttons.
void DesktopSettingsController::choose(const DesktopSettingsSection& section) {
  section_ = section;
  window_->scrollToTop();
  window_->redraw();
}

Row DesktopSettingsController::sections() {
  Row all{.kind = column, .spacing = 4};
  for (const auto& each : settings_sections::visible(with_.model->manualUpdates().has_value())) {
    const bool isChosen = each == section_;
    const std::string title(each.title);
    all.rows.push_back({.kind = button,
                        .id = idOf(each),
                        .text = title,
                        .style = isChosen ? "section chosen" : "section",
                        .wide = true,
                        .on = isChosen,
                        .spacing = 8,
                        .rows = {{.icon = std::string(each.icon)}, {.text = title, .wide = true}},
                        .onPress = [this, each] {
                          choose(each);
                          // The message sits at the end of whichever page is shown, so it would
                          // otherwise follow the person into the next section.
                          with_.model->say({});
                        }});
  }
  return all;
}

Row DesktopSettingsController::page() {
  const bool isStorage = section_ == settings_sections::kDownloads;
  Row all{.kind = column,
          .id = "page-" + std::string(section_.rawValue),
          .style = "settings-page",
          .spacing = 18};
  all.rows.push_back({.kind = heading,
                      .text = isStorage ? "Downloads & storage" : std::string(section_.title),
                      .style = "title"});
  const auto rows = pages_.rows(section_);
  all.rows.insert(all.rows.end(), rows.begin(), rows.end());
  // Added after the rows of the section, whichever it is, so `say` works for all pages alike.
  if (const auto& message = with_.model->state().message) {
    all.rows.push_back(
        {.kind = alert, .id = "settings-message", .text = *message, .style = "callout secondary"});
  }
  return all;
}

void DesktopSettingsController::openAccount(const std::string& section) {
  if (const auto session = with_.model->session()) {
    with_.accountWindow.present(section, window_->window(), session->authorization);
  }
}

void DesktopSettingsController::changePassword() {
  const auto session = with_.model->session();
  // Nothing opens offline.
  if (!session || !with_.model->online()) return;
  password_ = spawn([this, account = session->account]() -> Task<> {
    const auto changed = co_await outcome(with_.signInSheet.present(window_->window(), "changePassword"));
    // Once `dismissSensitive` has cancelled the task, nothing may be said about the sheet that it
    // closed.
    co_await stopIfCancelled();
    // A sheet that ended with a `DesktopFailure` gets no message; other failures are reported, and
    // only to the account that asked.
    const bool failed = !changed.succeeded() && !isUsualEnd(changed.failure());
    if (failed && with_.model->isCurrent(account)) with_.model->say(kNoForm);
  });
}

void DesktopSettingsController::connectSCC() {
  const auto session = with_.model->session();
  if (session) with_.loginSheet.present(window_->window(), session->account, with_.model->state().summary);
}

void DesktopSettingsController::askBefore(Question question, std::function<void()> step) {
  const auto session = with_.model->session();
  if (!session) return;
  question_ = spawn(
      [this, question = std::move(question), step = std::move(step), account = session->account]() -> Task<> {
        const bool agreed = co_await ask(window_->window(), question);
        // The account may have changed while the question was open. A consent given for one must
        // not sign out or disconnect the next.
        if (agreed && with_.model->isCurrent(account)) step();
      });
}

void DesktopSettingsController::exportEnrollment() {
  const auto session = with_.model->session();
  // A second press while an export is under way is ignored, so there is one file dialog at a time.
  if (!session || export_.runs()) return;
  with_.model->say({});
  export_ = spawn([this, account = session->account]() -> Task<> {
    const auto saved = co_await outcome(saveEnrollment(account));
    co_await stopIfCancelled();
    if (!saved.succeeded() && with_.model->isCurrent(account)) with_.model->say(kNotExported);
  });
}

Task<> DesktopSettingsController::saveEnrollment(OfflineAccount account) {
  auto record = co_await with_.model->manualUpdates()->enrollmentRecord();
  co_await stopIfCancelled();
  // Added here because the record from `manualUpdates` has to be tied to the account that exports
  // it.
  record["ownerId"] = account.ownerId;
  const auto bytes = std::make_shared<const Bytes>(bytesOf(enrollmentText(record)));
  try {
    co_await with_.files.save({bytes, "application/json", "velmor-desktop-enrollment.json"},
                              window_->window(), account);
  } catch (const DesktopFailure& failure) {
    // A person who cancels the dialog has not met a failure: the export ends as if it had
    // succeeded, without a message. Other failures go on to `exportEnrollment`, which reports
    // them.
    if (failure.kind() != DesktopFailure::Kind::cancelled) throw;
  }
}

// Leaves the window itself open, because an account can leave while the settings are shown.
// Cancelling what doesn't run has to be harmless here, as usually at most one of these is under
// way.
void DesktopSettingsController::dismissSensitive() {
  with_.loginSheet.close();
  password_.cancel();
  question_.cancel();
  export_.cancel();
}

}  // namespace velmor
