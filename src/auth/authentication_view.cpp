/*
 * Builds the sign-in screens as trees of `Row` from the state of a shared flow, and hands presses
 * and typed text back to that flow. `rows_` gets its tree from `rows()`, which puts the card
 * between the brand and the footer; the card holds the current step, the place for a message and
 * the links. When the flow reports a change, the rows are drawn first and the focus is moved after
 * that, as the entries to focus are looked up among the drawn widgets. `DesktopAuthenticationView`
 * makes the flow, gives it to the view and cancels it at the end.
 */
#include "auth/authentication_view.h"

#include <adwaita.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "auth/authentication_layout.h"
#include "desktop/focus.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr int kColumnWidth = 448;
constexpr auto kMessage = "native-auth-message";
/// Where the message appears.
constexpr auto kMessagePlace = "native-auth-message-place";

Row notice(const std::string& text, const char* id = "") {
  return {
      .kind = column, .id = id, .style = "notice", .rows = {{.kind = alert, .text = text, .centred = true}}};
}

Row textButton(const std::string& id, const std::string& text, std::function<void()> onPress) {
  return {.kind = button, .id = id, .text = text, .style = "text", .onPress = std::move(onPress)};
}

/// One in the middle, or two as far apart as they can be.
Row links(const std::shared_ptr<NativeAuthenticationFlow>& flow, const AuthenticationScreen& screen) {
  // A lone link is centred by the line itself. With two, the loop yields link, wide empty row,
  // link, and the wide row takes the free space between them.
  Row all{.kind = line, .style = "links", .centred = screen.links.size() == 1, .spacing = 6};
  for (const auto& link : screen.links) {
    if (!all.rows.empty()) all.rows.push_back({.wide = true});
    // A link with a step leads there; one without a step asks for the code again. The step is
    // copied into the handler, as `screen` is only a local of `card()`.
    all.rows.push_back(textButton(link.id, link.label,
                                  [flow, step = link.step] { step ? flow->go(*step) : flow->resendCode(); }));
  }
  return all;
}

Row footer(const std::shared_ptr<NativeAuthenticationFlow>& flow) {
  return {
      .kind = line,
      .style = "footer",
      .centred = true,
      .spacing = 24,
      .rows = {
          textButton("native-auth-terms", "Terms", [flow] { flow->openPage("/legal/evaluation-terms"); }),
          textButton("native-auth-privacy", "Privacy", [flow] { flow->openPage("/legal/privacy-policy"); })}};
}

}  // namespace

NativeAuthenticationView::NativeAuthenticationView(std::shared_ptr<NativeAuthenticationFlow> flow)
    : flow_(std::move(flow)), root_(Ref<GtkWidget>::keep(gtk_scrolled_window_new())) {
  GtkWidget* clamp = adw_clamp_new();
  gtk_widget_add_css_class(clamp, "column");
  adw_clamp_set_maximum_size(ADW_CLAMP(clamp), kColumnWidth);
  // With the threshold equal to the maximum, the column takes the full width up to 448 and then
  // stops growing, with no range in which it grows more slowly.
  adw_clamp_set_tightening_threshold(ADW_CLAMP(clamp), kColumnWidth);
  adw_clamp_set_child(ADW_CLAMP(clamp), rows_.widget());

  auto* window = GTK_SCROLLED_WINDOW(root_.get());
  gtk_widget_add_css_class(root_.get(), "sign-in");
  gtk_widget_set_size_request(root_.get(), 420, 320);
  // Nothing scrolls sideways, so the content has to fit the width; only a column too tall for the
  // window scrolls.
  gtk_scrolled_window_set_policy(window, GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
  // `centred` keeps the bare pointer to the message's place. That is why `card()` includes this
  // row even when there is no message to put in it.
  gtk_scrolled_window_set_child(window, centred(clamp, rows_.find(kMessagePlace)));

  // The handler holds a bare `this`, and the flow is shared, so it may outlive the view; the
  // destructor takes the handler back. While the flow is busy the card is disabled, so the focus
  // waits for the change that ends it.
  flow_->onChange([this] {
    rows_.draw();
    if (!flow_->form().busy) focusNext();
  });
  // Only in a window can anything have the focus, and one that has it before it appears is no window for a
  // screen reader.
  onMap_ = connectWhile<void(GtkWidget*)>(root_.get(), "map", [this](auto*) {
    beginning_ = spawn([this]() -> Task<> {
      focusNext();
      co_return;
    });
  });
}

// An empty handler replaces the one that points to this object, before any member goes.
NativeAuthenticationView::~NativeAuthenticationView() { flow_->onChange({}); }

void NativeAuthenticationView::explain(const std::string& reason) {
  // `rows()` reads the reason while the rows are made, so it has to be set before they are drawn
  // again.
  reason_ = reason;
  rows_.redraw();
}

Row NativeAuthenticationView::rows() {
  Row all{.kind = column,
          .spacing = 18,
          .rows = {{.id = "native-auth-brand",
                    .text = "Velmor.Law",
                    .icon = "AuthBrand-symbolic",
                    .style = "brand",
                    .centred = true}}};
  // The next steps may be another person's.
  const bool begins = flow_->form().step == NativeAuthenticationForm::Step::signIn;
  // The reason stays stored during the later steps and shows again if the person returns to the
  // first one.
  if (begins && !reason_.empty()) all.rows.push_back(notice(reason_));
  all.rows.push_back(card());
  all.rows.push_back(footer(flow_));
  return all;
}

Row NativeAuthenticationView::card() {
  const auto& form = flow_->form();
  const auto screen = authenticationScreen(form);
  // The place is there with or without a message; only its content comes and goes.
  Row message{.kind = column, .id = kMessagePlace};
  if (form.message) message.rows.push_back(notice(*form.message, kMessage));
  // Disabling the card as a whole covers the entries, the buttons and the links while the flow is
  // busy. The footer is outside it and stays usable.
  return {
      .kind = Row::Kind::card, .enabled = !form.busy, .rows = {step(screen), message, links(flow_, screen)}};
}

Row NativeAuthenticationView::step(const AuthenticationScreen& screen) {
  const auto& form = flow_->form();
  // Each step has widgets of its own, so that a password shown in one is hidden in the next.
  Row all{.kind = column,
          .id = screen.title,
          .spacing = 16,
          .rows = {{.kind = heading,
                    .id = "native-auth-title",
                    .text = screen.title,
                    .style = "title",
                    .centred = true},
                   {.text = screen.prompt, .style = "prompt", .centred = true}}};
  auto& rows = all.rows;
  if (screen.providers) {
    rows.push_back(providerButton("native-auth-apple", "AuthApple-symbolic", "Continue with Apple",
                                  NativeSignInProvider::apple));
    rows.push_back(providerButton("native-auth-google", "AuthGoogle-symbolic", "Continue with Google",
                                  NativeSignInProvider::google));
    rows.push_back(
        {.kind = line,
         .style = "divider",
         .spacing = 12,
         .rows = {
             {.kind = divider, .wide = true}, {.text = "or use email"}, {.kind = divider, .wide = true}}});
  }
  // The address is shown as plain text for screens that ask for it, and left out while it is still
  // empty.
  if (screen.email && !form.email.empty())
    rows.push_back({.text = form.email, .style = "address", .centred = true});
  for (const auto& each : screen.fields) rows.push_back(field(each));
  // The fields are the last rows so far, so the size less their number is the index of the first:
  // with title, prompt, address and two fields, 5 - 2 = 3. The last row inside that one is the
  // entry itself, after its visible label. This has to come before the submit button is added, and
  // a challenge screen needs at least one field.
  if (form.challenge) {
    // Nobody asked for this step, so whoever can't see it hears with its first entry what it is for.
    rows[rows.size() - screen.fields.size()].rows.back().label += ". " + screen.prompt;
  }
  rows.push_back({.kind = button,
                  .id = "native-auth-submit",
                  .text = screen.submit,
                  .style = "prominent account",
                  .wide = true,
                  .onPress = [flow = flow_] { flow->submit(); }});
  // The last row is now the submit button, so the spinner goes inside it. Any row added between
  // the two would receive the spinner instead.
  if (form.busy) rows.back().rows.push_back({.kind = spinner, .wide = true, .centred = true});
  return all;
}

Row NativeAuthenticationView::providerButton(const char* id, const char* icon, const char* text,
                                             NativeSignInProvider provider) {
  return {.kind = button,
          .id = id,
          .text = text,
          .icon = icon,
          .style = "account",
          .wide = true,
          .onPress = [this, flow = flow_, provider] {
            // The window is looked up at the press and not when the row is made, since the rows
            // are first made before the view is in any window.
            flow->signIn(provider, Ref<GtkWindow>::keep(GTK_WINDOW(gtk_widget_get_root(widget()))));
          }};
}

Row NativeAuthenticationView::field(const AuthenticationScreen::Field& field) {
  auto& form = flow_->form();
  // The entry writes each change straight into the flow's form through a reference, so `submit`
  // needs no text passed to it. The field is copied into the handler because the screen it comes
  // from is gone once the rows are made.
  return {.kind = column,
          .spacing = 6,
          .rows = {{.text = field.label, .style = "field-label"},
                   {.kind = field.kind,
                    .id = field.id,
                    .text = field.textIn(form),
                    .placeholder = field.placeholder,
                    .purpose = field.purpose,
                    .label = field.label,
                    .onPress = [flow = flow_] { flow->submit(); },
                    .onText = [&form, field](const auto& text) { field.textIn(form) = text; }}}};
}

/// To the entry that was refused, or the first that is still empty, or else to the one where the person is,
/// with its text chosen.
void NativeAuthenticationView::focusNext() {
  const auto& form = flow_->form();
  std::vector<GtkWidget*> entries;
  for (const auto& field : authenticationScreen(form).fields) {
    entries.push_back(rows_.find(field.id));
    // A refused field wins over the others, even over an empty one before it, and ends the search
    // at once.
    if (form.refused && field.text == form.refused) {
      gtk_widget_grab_focus(entries.back());
      return;
    }
  }
  const auto isEmpty = [](GtkWidget* entry) { return *gtk_editable_get_text(GTK_EDITABLE(entry)) == 0; };
  auto next = std::ranges::find_if(entries, isEmpty);
  // Reached only when each entry has text. With an address filled in and the password empty, the
  // line above has already chosen the password.
  if (next == entries.end()) next = std::ranges::find_if(entries, holdsFocus);
  // The last entry is the fallback when all are filled and none has the focus, so the screen must
  // have at least one field. Grabbing the focus of an entry that already has it selects its text.
  gtk_widget_grab_focus(next == entries.end() ? entries.back() : *next);
}

DesktopAuthenticationView::DesktopAuthenticationView(SignInServices& services, std::string_view mode,
                                                     NativeAuthenticationFlow::Completed completed)
    : flow_(std::make_shared<NativeAuthenticationFlow>(services, mode, std::move(completed))), view_(flow_) {}

bool DesktopAuthenticationView::changesPassword() const {
  return flow_->form().step == NativeAuthenticationForm::Step::changePassword;
}

// This runs before the members are destroyed, so the view is still whole if the cancelling reports
// a change to it.
DesktopAuthenticationView::~DesktopAuthenticationView() { flow_->cancel(); }

}  // namespace velmor
