#include "auth/authentication_view.h"

#include <adwaita.h>

#include <algorithm>
#include <utility>

#include "auth/authentication_widgets.h"
#include "desktop/style_sheet.h"

namespace velmor {
namespace {

using namespace auth_widgets;

constexpr int kColumnWidth = 448;

GtkWidget* box(GtkOrientation orientation, int spacing, const char* style = nullptr) {
  GtkWidget* made = gtk_box_new(orientation, spacing);
  if (style) gtk_widget_add_css_class(made, style);
  return made;
}

void append(GtkWidget* box, std::initializer_list<GtkWidget*> children) {
  for (GtkWidget* child : children) gtk_box_append(GTK_BOX(box), child);
}

void empty(GtkWidget* box) {
  while (GtkWidget* child = gtk_widget_get_first_child(box)) gtk_box_remove(GTK_BOX(box), child);
}

GtkWidget* brand() {
  GtkWidget* row = box(GTK_ORIENTATION_HORIZONTAL, 10);
  gtk_widget_set_name(row, "native-auth-brand");
  gtk_widget_set_halign(row, GTK_ALIGN_CENTER);
  append(row, {artwork("AuthBrand-symbolic", 34), label("Velmor.Law", "brand")});
  return row;
}

GtkWidget* footer(const std::shared_ptr<NativeAuthenticationFlow>& flow) {
  GtkWidget* row = box(GTK_ORIENTATION_HORIZONTAL, 24, "footer");
  gtk_widget_set_halign(row, GTK_ALIGN_CENTER);
  append(row,
         {textButton("native-auth-terms", "Terms", [flow] { flow->openPage("/legal/evaluation-terms"); }),
          textButton("native-auth-privacy", "Privacy", [flow] { flow->openPage("/legal/privacy-policy"); })});
  return row;
}

}  // namespace

NativeAuthenticationView::NativeAuthenticationView(std::shared_ptr<NativeAuthenticationFlow> flow)
    : flow_(std::move(flow)), root_(Ref<GtkWidget>::keep(gtk_scrolled_window_new())) {
  useStyleSheet();
  form_ = box(GTK_ORIENTATION_VERTICAL, 16);
  notice_ = adw_bin_new();
  links_ = box(GTK_ORIENTATION_HORIZONTAL, 12, "links");
  card_ = box(GTK_ORIENTATION_VERTICAL, 0, "auth-card");
  append(card_, {form_, notice_, links_});

  GtkWidget* column = box(GTK_ORIENTATION_VERTICAL, 18);
  explanation_ = adw_bin_new();
  gtk_widget_set_visible(explanation_, FALSE);
  append(column, {brand(), explanation_, card_, footer(flow_)});
  GtkWidget* clamp = adw_clamp_new();
  gtk_widget_add_css_class(clamp, "column");
  adw_clamp_set_maximum_size(ADW_CLAMP(clamp), kColumnWidth);
  adw_clamp_set_tightening_threshold(ADW_CLAMP(clamp), kColumnWidth);
  adw_clamp_set_child(ADW_CLAMP(clamp), column);

  auto* window = GTK_SCROLLED_WINDOW(root_.get());
  gtk_widget_add_css_class(root_.get(), "sign-in");
  gtk_widget_set_size_request(root_.get(), 420, 480);
  gtk_scrolled_window_set_policy(window, GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
  gtk_scrolled_window_set_child(window, centred(clamp, notice_));

  render();
  flow_->onChange([this] { render(); });
  // Only in a window can anything have the focus.
  onMap_ = connectWhile<void(GtkWidget*)>(root_.get(), "map", [this](auto*) { focusNext(); });
}

NativeAuthenticationView::~NativeAuthenticationView() { flow_->onChange({}); }

void NativeAuthenticationView::render() {
  auto& form = flow_->form();
  if (auto screen = authenticationScreen(form); screen != screen_) {
    screen_ = std::move(screen);
    build();
  }
  for (std::size_t at = 0; at < entries_.size(); ++at) {
    // A copy, because the entry tells of every change on the way.
    const std::string text = screen_.fields[at].textIn(form);
    auto* entry = GTK_EDITABLE(entries_[at]);
    if (text != gtk_editable_get_text(entry)) gtk_editable_set_text(entry, text.c_str());
  }
  showNotice();
  showBusy(form.busy);
}

void NativeAuthenticationView::build() {
  for (GtkWidget* part : {form_, links_}) empty(part);
  entries_.clear();

  GtkWidget* title = heading(screen_.title, "title");
  gtk_widget_set_name(title, "native-auth-title");
  append(form_, {title, label(screen_.prompt, "prompt")});
  if (screen_.providers) addProviders();
  if (screen_.email) append(form_, {label(flow_->form().email, "address")});
  addFields();
  submit_ = wideButton("native-auth-submit", screen_.submit, [flow = flow_] { flow->submit(); });
  gtk_widget_add_css_class(submit_, "primary");
  append(form_, {submit_});
  lastEntry_ = entries_.back();
  addLinks();
}

void NativeAuthenticationView::addProviders() {
  const auto add = [this](const char* name, const char* image, const char* text, auto provider) {
    GtkWidget* button = wideButton(name, text, [flow = flow_, card = card_, provider] {
      flow->signIn(provider, Ref<GtkWindow>::keep(GTK_WINDOW(gtk_widget_get_root(card))));
    });
    GtkWidget* content = box(GTK_ORIENTATION_HORIZONTAL, 10);
    gtk_widget_set_halign(content, GTK_ALIGN_CENTER);
    append(content, {artwork(image, 18), gtk_label_new(text)});
    gtk_button_set_child(GTK_BUTTON(button), content);
    append(form_, {button});
  };
  add("native-auth-apple", "AuthApple-symbolic", "Continue with Apple", NativeSignInProvider::apple);
  add("native-auth-google", "AuthGoogle-symbolic", "Continue with Google", NativeSignInProvider::google);
  append(form_, {divider("or use email")});
}

void NativeAuthenticationView::addFields() {
  for (const auto& field : screen_.fields) {
    GtkWidget* made = entry(field);
    connect<void(GtkEditable*)>(made, "changed", [flow = flow_, field](GtkEditable* changed) {
      field.textIn(flow->form()) = gtk_editable_get_text(changed);
    });
    connect<void(GtkWidget*)>(made, "activate", [flow = flow_](auto*) { flow->submit(); });
    entries_.push_back(made);
    append(form_, {labelled(field, made)});
  }
}

void NativeAuthenticationView::addLinks() {
  for (const auto& link : screen_.links) {
    GtkWidget* button = textButton(link.id, link.label, [flow = flow_, step = link.step] {
      step ? flow->go(*step) : flow->resendCode();
    });
    gtk_widget_set_hexpand(button, TRUE);
    append(links_, {button});
  }
  if (screen_.links.size() < 2) return;
  gtk_widget_set_halign(gtk_widget_get_first_child(links_), GTK_ALIGN_START);
  gtk_widget_set_halign(gtk_widget_get_last_child(links_), GTK_ALIGN_END);
}

void NativeAuthenticationView::showNotice() {
  const auto& message = flow_->form().message;
  gtk_widget_set_visible(notice_, message.has_value());
  // GTK 4.8 announces no alert. This is read with the entry that gets the focus.
  for (GtkWidget* entry : entries_) {
    gtk_accessible_update_property(GTK_ACCESSIBLE(entry), GTK_ACCESSIBLE_PROPERTY_DESCRIPTION,
                                   message.value_or(reason_).c_str(), -1);
  }
  if (!message) return adw_bin_set_child(ADW_BIN(notice_), nullptr);
  GtkWidget* text = alert(*message, "notice");
  gtk_widget_set_name(text, "native-auth-message");
  adw_bin_set_child(ADW_BIN(notice_), text);
  bringIntoView(text);
}

void NativeAuthenticationView::explain(const std::string& reason) {
  if (reason == reason_) return;
  reason_ = reason;
  gtk_widget_set_visible(explanation_, !reason.empty());
  adw_bin_set_child(ADW_BIN(explanation_), alert(reason, "notice"));
  showNotice();
}

void NativeAuthenticationView::showBusy(bool busy) {
  if (busy) leaveEntries();
  gtk_button_set_child(GTK_BUTTON(submit_), busy ? spinner() : gtk_label_new(screen_.submit.c_str()));
  gtk_widget_set_sensitive(card_, !busy);
  if (!busy) focusNext();
}

/// An entry must not be disabled while it has the focus: it would go on blinking.
void NativeAuthenticationView::leaveEntries() {
  const auto hasFocus = [](GtkWidget* entry) {
    return (gtk_widget_get_state_flags(entry) & GTK_STATE_FLAG_FOCUS_WITHIN) != 0;
  };
  const auto found = std::ranges::find_if(entries_, hasFocus);
  lastEntry_ = found == entries_.end() ? entries_.back() : *found;
  if (auto* root = gtk_widget_get_root(card_)) gtk_root_set_focus(root, nullptr);
}

/// To the first entry that is still empty, or else to where the person was before the last operation.
void NativeAuthenticationView::focusNext() {
  const auto isEmpty = [](GtkWidget* entry) { return *gtk_editable_get_text(GTK_EDITABLE(entry)) == 0; };
  const auto found = std::ranges::find_if(entries_, isEmpty);
  gtk_widget_grab_focus(found == entries_.end() ? lastEntry_ : *found);
}

DesktopAuthenticationView::DesktopAuthenticationView(SignInServices& services, std::string_view mode,
                                                     NativeAuthenticationFlow::Completed completed)
    : flow_(std::make_shared<NativeAuthenticationFlow>(services, mode, std::move(completed))), view_(flow_) {}

DesktopAuthenticationView::~DesktopAuthenticationView() { flow_->cancel(); }

}  // namespace velmor
