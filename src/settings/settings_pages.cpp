/*
 * Turns the model's state into the rows of the Settings window, one function for each section,
 * with rows() choosing among them. Nothing is kept between calls: a page is built from the state
 * of that moment, and must be built again to show a change. Presses and choices lead back to the
 * model, to the preferences or to the callbacks that the owner has set. Pages that need an account
 * ask model.session() themselves, because the state may still describe an account that has just
 * gone.
 */
#include "settings/settings_pages.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/build_settings.h"
#include "core/outcome.h"
#include "core/update_failure.h"
#include "research/scc_credential_view.h"

namespace velmor {
namespace {

using enum Row::Kind;

// The vault's own list. The storage limit's options are made from it in order, so an option's
// index is also the index of its size.
constexpr auto& kBudgets = VaultFolder::kBudgetChoices;

Row framed(std::vector<Row> rows) {
  return {.kind = card, .style = "settings-card", .spacing = 13, .rows = std::move(rows)};
}

/// A label with its value at the other end.
Row pair(const std::string& label, Row value) {
  // The Tab key leads to what can be copied, past the label.
  if (value.selectable) value.label = label + ": " + value.text;
  // The empty wide row in the middle takes the spare room and pushes the value to the far end.
  return {.kind = line,
          .style = "setting",
          .spacing = 18,
          .rows = {{.text = label}, {.wide = true}, std::move(value)}};
}

Row caption(const std::string& text) { return {.text = text, .style = "caption secondary"}; }

Row action(const std::string& id, const std::string& text, std::function<void()> press, bool enabled = true) {
  return {.kind = button, .id = id, .text = text, .enabled = enabled, .onPress = std::move(press)};
}

/// For what takes something away.
Row graveAction(const std::string& id, const std::string& text, std::function<void()> press,
                bool enabled = true) {
  // Built as an ordinary action and then restyled, so id, enabling and press work alike for both.
  Row made = action(id, text, std::move(press), enabled);
  made.kind = link;
  made.style = "danger";
  return made;
}

/// `status` is the document of `NativeUpdates::status`.
std::string updateStatusText(const Json& status, bool online, bool signedIn) {
  // The first answer that fits wins, so the order is a ranking. Signed in and offline, with a
  // stagedRelease and a reason in the document, the person reads that an update is ready, since
  // that needs neither network nor another check.
  if (!signedIn) return "Sign in to check for application updates.";
  // Whatever a later check met.
  if (status.contains("stagedRelease")) return "An update is ready. Quit and reopen Velmor.Law to use it.";
  if (!online) return "Connect to the internet to check for application updates.";
  // An empty reason counts as none. A name that UpdateFailure doesn't know gets the general
  // sentence, so the raw name isn't shown.
  if (const auto reason = optionalText(status, "reason"); reason && !reason->empty()) {
    const auto failure = UpdateFailure::fromName(*reason);
    return failure ? failure->text() : "The update check could not finish. Try again later.";
  }
  // A missing state equals neither word and falls through to the last sentence, as an unknown one
  // does.
  const auto state = optionalText(status, "state");
  if (state == "downloading") return "Downloading an application update…";
  if (state == "current") return "The current application is ready.";
  return "Using the version included with this app.";
}

}  // namespace

std::vector<Row> DesktopSettingsPages::rows(const DesktopSettingsSection& section) const {
  using namespace settings_sections;
  std::vector<Row> all = {{.text = std::string(section.subtitle), .style = "secondary"}};
  // A section that matches none of the five named here gets the advanced page, so a new section
  // needs its own branch.
  const auto page = section == kAccount       ? account()
                    : section == kAppearance  ? theme()
                    : section == kConnections ? connections()
                    : section == kDownloads   ? downloads()
                    : section == kUpdates     ? updates()
                                              : advanced();
  all.insert(all.end(), page.begin(), page.end());
  return all;
}

std::vector<Row> DesktopSettingsPages::account() const {
  const auto& state = model.state();
  // Both are needed: the user name is there once a load has finished, and session() tells whether
  // that account is still the current one.
  if (!state.username || !model.session()) {
    return {{.text = "Sign in to manage your account."},
            action("settings-sign-in", "Open sign-in window", showMainWindow)};
  }
  // Signing out waits for a change that is being made. A new password needs the network, so that
  // button is off without one.
  return {framed({pair("Signed in as", {.text = *state.username, .selectable = true})}),
          {.kind = line,
           .spacing = 8,
           .rows = {action("settings-profile", "Profile…", openProfile),
                    action("settings-password", "Change password…", changePassword, model.online())}},
          graveAction("settings-delete-account", "Delete account…", deleteAccount),
          graveAction("settings-sign-out", "Sign out…", signOut, !state.busy)};
}

std::vector<Row> DesktopSettingsPages::theme() const {
  Row picker{.kind = choice, .id = "settings-appearance", .text = "Theme"};
  for (const auto& each : kAppearances) picker.options.emplace_back(each.title);
  // The options were added in the order of kAppearances, so the distance from its beginning is the
  // index of the chosen one.
  picker.chosen = static_cast<std::size_t>(std::ranges::find(kAppearances, appearance.appearance()) -
                                           kAppearances.begin());
  // Captures the model and the preferences themselves, not this object, so the row doesn't depend
  // on how long the pages live.
  picker.onChoose = [&model = model, &preferences = appearance](std::size_t index) {
    // An index out of range makes at() throw, which attempt turns into the same failure as a
    // preference that can't be stored. Success passes no message and so removes an earlier one.
    const bool stored = attempt([&] { preferences.setAppearance(kAppearances.at(index)); });
    model.say(stored ? std::nullopt : std::optional<std::string>(DesktopSettingsModel::kNotChanged));
  };
  return {framed({pair("Theme", std::move(picker))})};
}

std::vector<Row> DesktopSettingsPages::connections() const {
  if (!model.session()) return {{.text = "Sign in to Velmor.Law to manage your SCC connection."}};
  return connection();
}

std::vector<Row> DesktopSettingsPages::connection() const {
  const auto& state = model.state();
  // The error comes first because the model leaves the summary empty when the login can't be read.
  // Asked the other way round, the page would claim that no login is saved.
  const std::string status = state.credentialError ? "Saved login unavailable"
                             : state.summary       ? "Login saved on this computer"
                                                   : "No login saved";
  std::vector<Row> all = {
      {.kind = line,
       .spacing = 12,
       .rows = {{.text = "SCC", .style = "badge"},
                {.kind = column,
                 .wide = true,
                 .spacing = 3,
                 .rows = {{.kind = heading, .text = "SCC Online", .style = "headline"}, caption(status)}}}}};
  // The retry may bring up the keyring's prompt, so it waits for a press. It is off during another
  // change, when the model would drop it.
  if (state.credentialError) {
    all.push_back({.kind = alert, .text = *state.credentialError, .style = "secondary"});
    all.push_back(
        action("settings-scc-retry", "Try again", [&model = model] { model.retryLogin(); }, !state.busy));
  }
  all.push_back(login());
  all.push_back(loginButtons());
  all.push_back(caption(
      "Your saved password is stored in this computer’s keyring. Saving it does not sign in to SCC."));
  all.push_back(framed({sccContentPrivacyNotice()}));
  all.push_back(sessionPolicy());
  all.push_back(caption("Vexi™ checks your SCC Online sign-in before starting a search."));
  return all;
}

Row DesktopSettingsPages::login() const {
  const auto& state = model.state();
  // Tells a login that couldn't be read from one that isn't there; both have an empty summary. The
  // password itself isn't part of the state, so its row can only tell whether one is saved.
  const auto otherwise = state.credentialError ? "Unavailable" : "Not saved";
  return framed(
      {pair("Username", {.text = state.summary ? state.summary->username : otherwise, .selectable = true}),
       {.kind = divider},
       pair("Password", {.text = state.summary ? "Saved in the keyring" : otherwise,
                         .icon = "dialog-password-symbolic",
                         .style = "secondary"})});
}

Row DesktopSettingsPages::loginButtons() const {
  const auto& state = model.state();
  // Off while the saved login can't be read: the person first tries again or disconnects. The text
  // depends on the summary alone.
  Row connect = action("settings-scc-connect", state.summary ? "Update login…" : "Connect SCC…", connectSCC,
                       model.session() && !state.busy && !state.credentialError);
  connect.style = "prominent";
  // Disconnecting is also offered when only the research browser has kept something. With no
  // summary, no error and hasSCCProfile false, the line has the one button; with hasSCCProfile
  // true it has both.
  Row all{.kind = line, .spacing = 16, .rows = {std::move(connect)}};
  // Also for a login that can't be read, or no other could take its place.
  if (state.summary || state.hasSCCProfile || state.credentialError) {
    all.rows.push_back(graveAction("settings-scc-disconnect", "Disconnect SCC…", disconnectSCC, !state.busy));
  }
  return all;
}

Row DesktopSettingsPages::sessionPolicy() const {
  const auto& state = model.state();
  const std::string label = "If SCC is signed in elsewhere";
  // The preference is part of the saved login's summary. Without a login the choice rests on the
  // first option and can't be changed.
  const bool closes = state.summary && state.summary->closePreviousSession;
  // Index 1 stands for ending the other session in three places: the order of the options, chosen
  // and onChoose. They must change together.
  Row all = framed(
      {{.text = label},
       {.kind = choice,
        .id = "settings-scc-session-policy",
        .text = label,
        .enabled = state.summary && !state.busy,
        .options = {"Ask me each time", "End the other session automatically"},
        .chosen = closes ? std::size_t{1} : 0,
        .onChoose = [&model = model](std::size_t index) { model.setClosePreviousSession(index == 1); }}});
  // Follows the model's state, not the press, so the warning appears once the preference has been
  // stored and the page is built again.
  if (closes) {
    all.rows.push_back(
        caption("This may sign out another device when SCC needs to end the previous session."));
  }
  return all;
}

std::vector<Row> DesktopSettingsPages::downloads() const {
  if (!model.session()) return {{.text = "Sign in to manage saved content."}};
  const auto& state = model.state();
  // Off during another change, since perform() would drop the choice without a word.
  Row limit{.kind = choice, .id = "settings-storage-limit", .text = "Storage limit", .enabled = !state.busy};
  for (const auto gigabytes : kBudgets) limit.options.push_back(std::to_string(gigabytes) + " GB");
  // The position of the current limit in the list. If the choices were 1, 5 and 10, a limit of 5
  // would give 1, while 7 would give 3, which is the index of no option.
  limit.chosen = static_cast<std::size_t>(std::ranges::find(kBudgets, state.budgetGB) - kBudgets.begin());
  // Translates the index back into gigabytes. The state keeps the old limit until the vault has
  // accepted the new one.
  limit.onChoose = [&model = model](std::size_t index) { model.setBudget(kBudgets.at(index)); };
  return {
      framed({pair("Storage used", {.text = formats.storage(state.usedBytes), .style = "digits"}),
              {.kind = divider},
              pair("Storage limit", std::move(limit))}),
      action("settings-saved-offline", "Open Saved Offline…", openSavedOffline),
      caption("What you saved and the results of Computer Use open without a network. They are kept when the "
              "storage limit changes.")};
}

std::vector<Row> DesktopSettingsPages::updates() const {
  std::vector<Row> all = {framed({pair("Velmor.Law", {.text = "Version " + std::string(build::kVersion)})})};
  // Without manual updates there is no status to ask for and nothing to check, so the page ends
  // with a hint. The code below relies on this return when it reads through the optional.
  if (!model.manualUpdates()) {
    all.push_back({.id = "settings-update-status",
                   .text = "To update Velmor.Law, quit the app and replace it with the latest version "
                           "from Velmor.Law."});
    return all;
  }
  const bool signedIn = model.session().has_value();
  const bool checking = model.state().checkingUpdates;
  // The status is asked for anew whenever the page is built. The row has the same id as the hint
  // above, so the status goes by one name in both cases.
  all.push_back({.kind = alert,
                 .id = "settings-update-status",
                 .text = updateStatusText(model.manualUpdates()->status(), model.online(), signedIn)});
  // The same conditions as in the model's checkForUpdates(), which would otherwise ignore the
  // press in silence.
  Row check{.kind = line,
            .spacing = 8,
            .rows = {action(
                "settings-check-updates", "Check for Updates…", [&model = model] { model.checkForUpdates(); },
                signedIn && model.online() && !checking)}};
  // Signing out resets checkingUpdates with the rest of the state, so the spinner doesn't stay for
  // the next account.
  if (checking) check.rows.push_back({.kind = spinner});
  all.push_back(std::move(check));
  all.push_back(
      {.kind = link, .id = "settings-approval", .text = "Device approval…", .onPress = openAdvanced});
  return all;
}

std::vector<Row> DesktopSettingsPages::advanced() const {
  // The explanation can be read without an account, but the export needs a session, because the
  // request names the account.
  Row approval = framed({{.kind = heading, .text = "Device approval", .style = "headline"},
                         {.text = "Your administrator may need an approval request to enable application "
                                  "updates on this computer.",
                          .style = "secondary"},
                         action("settings-export-approval", "Export approval request…", exportEnrollment,
                                model.session().has_value())});
  return {std::move(approval), caption("The request contains public device details and your account "
                                       "identifier. It contains no passwords or private keys.")};
}

}  // namespace velmor
