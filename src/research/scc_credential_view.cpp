#include "research/scc_credential_view.h"

#include <utility>

#include "core/failure.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr auto kNotSaved = "Your SCC login could not be saved.";

}  // namespace

Row sccContentPrivacyNotice() {
  return {
      .kind = column,
      .id = "scc-privacy",
      .style = "secondary",
      .spacing = 8,
      .rows = {
          {.text = "SCC Online results are saved on this computer",
           .icon = "security-high-symbolic",
           .style = "callout medium"},
          {.text = "Your SCC login stays in the keyring. Only a file you choose to upload goes to Documents.",
           .style = "caption"}}};
}

SCCCredentialView::SCCCredentialView(Setup setup) : setup_(std::move(setup)) {
  if (setup_.saved) username_ = setup_.saved->username;
}

Row SCCCredentialView::rows() {
  const bool isUpdate = setup_.saved.has_value();
  Row all{.kind = column, .id = "scc-login", .style = "form", .spacing = 16};
  all.rows = {
      {.kind = heading, .text = isUpdate ? "Update SCC login" : "Connect SCC Online", .style = "title"},
      {.text = "Your password is saved in this computer’s keyring.", .style = "secondary"},
      sccContentPrivacyNotice(),
      field("Username", {.kind = entry,
                         .id = "settings-scc-username",
                         .text = username_,
                         .placeholder = "SCC username",
                         .label = "SCC username",
                         .onText = [this](const auto& text) { username_ = text; }}),
      field(isUpdate ? "New password" : "Password",
            {.kind = password,
             .id = "settings-scc-password",
             .text = password_,
             .placeholder = isUpdate ? "Leave blank to keep the saved password" : "SCC password",
             .label = "SCC password",
             .onText = [this](const auto& text) { password_ = text; }})};
  if (isUpdate) {
    all.rows.push_back(
        {.text = "Leave the password blank to keep it. A different username requires its password.",
         .style = "caption secondary"});
  }
  if (error_) all.rows.push_back({.kind = alert, .text = *error_, .style = "danger"});
  all.rows.push_back(buttons());
  return all;
}

Row SCCCredentialView::field(const std::string& label, Row entry) {
  entry.enabled = !saving_.runs();
  // From the username the Return key leads on to a password that is still missing.
  if (entry.kind == password || !password_.empty()) entry.onPress = [this] { save(); };
  return {.kind = column,
          .id = "field-" + entry.id,
          .spacing = 6,
          .rows = {{.text = label, .style = "callout medium"}, std::move(entry)}};
}

Row SCCCredentialView::buttons() {
  return {.kind = line,
          .rows = {{.kind = button, .id = "scc-cancel", .text = "Cancel", .onPress = setup_.completed},
                   {.wide = true},
                   {.kind = button,
                    .id = "scc-save",
                    .text = "Save securely",
                    .style = "prominent",
                    .enabled = !saving_.runs(),
                    .onPress = [this] { save(); }}}};
}

void SCCCredentialView::save() {
  if (saving_.runs()) return;
  // Whoever asks for a save is there to unlock the keyring for it.
  OfflineKeychain::allowPrompt();
  saving_ = spawn([this]() -> Task<> { co_await saving(); });
}

Task<> SCCCredentialView::saving() {
  const bool closePrevious = setup_.saved && setup_.saved->closePreviousSession;
  const auto saved =
      co_await outcome(setup_.logins.save(username_, password_, closePrevious, setup_.account));
  co_await stopIfCancelled();
  if (saved.succeeded()) co_return setup_.completed();
  error_ = userText(saved.failure(), kNotSaved);
  setup_.redraw();
}

}  // namespace velmor
