#include "desktop/row_piece.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "core/text.h"
#include "desktop/announcement.h"
#include "desktop/document_piece.h"
#include "desktop/focus.h"
#include "desktop/list_piece.h"
#include "desktop/long_words.h"
#include "desktop/one_line.h"
#include "desktop/scrolling.h"
#include "desktop/secret_entry.h"
#include "desktop/wrapping_line.h"

namespace velmor {
namespace {

using enum Row::Kind;

GtkWidget* widgetWithRole(GType type, GtkAccessibleRole role) {
  return static_cast<GtkWidget*>(g_object_new(type, "accessible-role", role, nullptr));
}

void setStyle(GtkWidget* widget, const std::string& style, void (*change)(GtkWidget*, const char*)) {
  for (const auto name : split(style, ' ')) {
    if (!name.empty()) change(widget, std::string(name).c_str());
  }
}

/// For a widget that can't have the focus any longer: a disabled entry would go on blinking, and GTK would
/// move on from a removed one by itself, later.
void takeFocusFrom(GtkWidget* widget) {
  if (holdsFocus(widget)) gtk_root_set_focus(gtk_widget_get_root(widget), nullptr);
}

/// What the widget is called for whoever can't see it: the row's label, or else what it shows.
void setSpokenName(GtkWidget* widget, const Row& row, const std::string& shown) {
  const auto& name = row.label.empty() ? shown : row.label;
  gtk_accessible_update_property(GTK_ACCESSIBLE(widget), GTK_ACCESSIBLE_PROPERTY_LABEL, name.c_str(), -1);
}

/// An icon and a text, of which either may be missing.
class Caption {
 public:
  explicit Caption(GtkAccessibleRole role = GTK_ACCESSIBLE_ROLE_LABEL)
      : text_(GTK_LABEL(widgetWithRole(GTK_TYPE_LABEL, role))) {
    breakLongWords(text_);
    // Beside something taller the text would otherwise take as many lines as that has room for.
    gtk_label_set_natural_wrap_mode(text_, GTK_NATURAL_WRAP_NONE);
    gtk_widget_set_hexpand(GTK_WIDGET(text_), TRUE);
    gtk_box_append(GTK_BOX(box_), icon_);
    gtk_box_append(GTK_BOX(box_), GTK_WIDGET(text_));
  }

  GtkWidget* widget() const { return box_; }
  /// For a button, which would otherwise take the narrowest form that its height allows.
  void keepOneLine() const { gtk_label_set_wrap(text_, FALSE); }
  void show(const Row& row) const {
    // Only a long text gives way to what is beside it.
    const bool mayCut = !gtk_label_get_wrap(text_) && row.text.size() > kShortText;
    gtk_label_set_ellipsize(text_, mayCut || row.lines > 0 ? PANGO_ELLIPSIZE_END : PANGO_ELLIPSIZE_NONE);
    gtk_label_set_lines(text_, row.lines > 0 ? row.lines : -1);
    if (!row.icon.empty()) gtk_image_set_from_icon_name(GTK_IMAGE(icon_), row.icon.c_str());
    gtk_widget_set_visible(icon_, !row.icon.empty());
    gtk_label_set_text(text_, row.text.c_str());
    gtk_label_set_xalign(text_, row.centred ? 0.5F : 0);
    gtk_label_set_justify(text_, row.centred ? GTK_JUSTIFY_CENTER : GTK_JUSTIFY_LEFT);
    gtk_widget_set_visible(GTK_WIDGET(text_), !row.text.empty());
    gtk_label_set_selectable(text_, row.selectable);
  }

 private:
  static constexpr std::size_t kShortText = 30;

  GtkWidget* box_ = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 8);
  GtkWidget* icon_ = gtk_image_new();
  GtkLabel* text_;
};

class TextPiece : public RowPiece {
 public:
  TextPiece(GtkAccessibleRole role, const Used& used) : TextPiece(Caption(role), used) {}

 protected:
  void update() override {
    caption_.show(row());
    if (!row().label.empty()) setSpokenName(gtk_widget_get_last_child(widget()), row(), row().text);
  }

 private:
  TextPiece(const Caption& caption, const Used& used) : RowPiece(caption.widget(), used), caption_(caption) {}

  Caption caption_;
};

class AlertPiece : public TextPiece {
 public:
  explicit AlertPiece(const Used& used) : TextPiece(GTK_ACCESSIBLE_ROLE_ALERT, used) {
    bringIntoView(widget());
  }

 private:
  void update() override {
    TextPiece::update();
    announcement_.setText(row().text);
  }

  Announcement announcement_{widget()};
};

GtkInputPurpose inputPurpose(Row::Purpose purpose) {
  switch (purpose) {
    case Row::Purpose::any:
      return GTK_INPUT_PURPOSE_FREE_FORM;
    case Row::Purpose::name:
      return GTK_INPUT_PURPOSE_NAME;
    case Row::Purpose::email:
      return GTK_INPUT_PURPOSE_EMAIL;
    case Row::Purpose::digits:
      return GTK_INPUT_PURPOSE_DIGITS;
  }
  __builtin_unreachable();
}

class EntryPiece : public RowPiece {
 public:
  EntryPiece(GtkWidget* entry, const Used& used)
      : RowPiece(entry, used), entry_(gtk_editable_get_delegate(GTK_EDITABLE(entry))) {
    pasteOneLine(entry);
    onUse<GtkEditable*>(entry, "changed",
                        [this] { act(row().onText, std::string(gtk_editable_get_text(entry_))); });
    onUse<GtkWidget*>(entry, "activate", [this] {
      if (row().onPress) return act(row().onPress);
      gtk_widget_child_focus(GTK_WIDGET(gtk_widget_get_root(widget())), GTK_DIR_TAB_FORWARD);
    });
  }
  static GtkWidget* plain() {
    GtkWidget* entry = gtk_entry_new();
    g_object_set(entry, "input-hints", GTK_INPUT_HINT_PRIVATE | GTK_INPUT_HINT_NO_SPELLCHECK, nullptr);
    return entry;
  }

 private:
  void update() override {
    g_object_set(widget(), "placeholder-text", row().placeholder.c_str(), nullptr);
    setSpokenName(widget(), row(), row().placeholder);
    if (row().kind == entry) g_object_set(widget(), "input-purpose", inputPurpose(row().purpose), nullptr);
    if (row().text != gtk_editable_get_text(entry_)) gtk_editable_set_text(entry_, row().text.c_str());
  }

  GtkEditable* entry_;
};

class ButtonPiece : public RowPiece {
 public:
  ButtonPiece(GtkAccessibleRole role, const Used& used)
      : RowPiece(widgetWithRole(GTK_TYPE_BUTTON, role), used), rows_(GTK_BOX(content_), used) {
    GtkWidget* either = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
    for (GtkWidget* part : {caption_.widget(), content_}) {
      gtk_box_append(GTK_BOX(either), part);
      gtk_widget_set_hexpand(part, TRUE);
      gtk_widget_set_valign(part, GTK_ALIGN_CENTER);
    }
    gtk_button_set_child(GTK_BUTTON(widget()), either);
    gtk_widget_set_halign(caption_.widget(), GTK_ALIGN_CENTER);
    caption_.keepOneLine();
    onUse<GtkButton*>(widget(), "clicked", [this] { act(row().onPress); });
  }

 private:
  void update() override {
    caption_.show(row());
    gtk_widget_set_visible(caption_.widget(), row().rows.empty());
    gtk_widget_set_visible(content_, !row().rows.empty());
    gtk_box_set_spacing(GTK_BOX(content_), row().spacing);
    rows_.show(row().rows);
    setSpokenName(widget(), row(), row().text);
    showTip();
    auto* accessible = GTK_ACCESSIBLE(widget());
    gtk_accessible_update_state(accessible, GTK_ACCESSIBLE_STATE_SELECTED, gboolean{row().on}, -1);
    if (row().expanded) {
      gtk_accessible_update_state(accessible, GTK_ACCESSIBLE_STATE_EXPANDED, gboolean{*row().expanded}, -1);
    }
  }
  /// Any other label only puts into words what everybody sees.
  void showTip() {
    const bool explains = row().label.starts_with(row().text) && row().label != row().text;
    const auto tip = explains ? row().label : "";
    // Even the same tip would begin its wait for a resting pointer anew.
    if (tip != std::exchange(tip_, tip)) gtk_widget_set_tooltip_text(widget(), tip.c_str());
  }

  Caption caption_;
  std::string tip_;
  GtkWidget* content_ = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 0);
  RowPieces rows_;
};

class TogglePiece : public RowPiece {
 public:
  explicit TogglePiece(const Used& used) : RowPiece(gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 12), used) {
    for (GtkWidget* part : {caption_.widget(), switch_}) {
      gtk_box_append(GTK_BOX(widget()), part);
      gtk_widget_set_valign(part, GTK_ALIGN_CENTER);
    }
    gtk_accessible_update_relation(GTK_ACCESSIBLE(switch_), GTK_ACCESSIBLE_RELATION_LABELLED_BY,
                                   gtk_widget_get_last_child(caption_.widget()), nullptr, -1);
    flips_ = connectWhile<gboolean(GtkSwitch*, gboolean)>(switch_, "state-set",
                                                          [this](auto*, gboolean) -> gboolean {
                                                            if (showing()) return FALSE;
                                                            flipped();
                                                            return TRUE;
                                                          });
  }

 private:
  void update() override {
    caption_.show(row());
    gtk_switch_set_active(GTK_SWITCH(switch_), row().on);
    // A flip that was taken back, GTK tells a screen reader afterwards.
    gtk_accessible_update_state(GTK_ACCESSIBLE(switch_), GTK_ACCESSIBLE_STATE_CHECKED, gboolean{row().on},
                                -1);
    if (row().label.empty()) return;
    gtk_accessible_reset_relation(GTK_ACCESSIBLE(switch_), GTK_ACCESSIBLE_RELATION_LABELLED_BY);
    setSpokenName(switch_, row(), "");
  }
  void flipped() {
    show(Row(row()));
    act(row().onPress);
  }

  Caption caption_;
  GtkWidget* switch_ = gtk_switch_new();
  std::unique_ptr<Connection> flips_;
};

/// GTK would begin at the first option, which the Enter key would not choose.
void beginAtChosen(GtkWidget* list) {
  for (auto* part = gtk_widget_get_first_child(list); part; part = gtk_widget_get_next_sibling(part)) {
    if (gtk_widget_get_state_flags(part) & GTK_STATE_FLAG_SELECTED) {
      gtk_widget_grab_focus(part);
    } else {
      beginAtChosen(part);
    }
  }
}

class ChoicePiece : public RowPiece {
 public:
  explicit ChoicePiece(const Used& used)
      : RowPiece(gtk_drop_down_new(nullptr, nullptr), used), list_(GTK_DROP_DOWN(widget())) {
    fitting_ = connectWhile<void(GtkListItemFactory*, GtkListItem*)>(
        gtk_drop_down_get_factory(list_), "bind", [](auto*, GtkListItem* item) { fit(item); });
    connect<void(GtkWidget*)>(gtk_widget_get_last_child(widget()), "map", beginAtChosen);
    // Later versions of GTK would call the list only by what is chosen, and not say what it is chosen for.
    gtk_accessible_reset_relation(GTK_ACCESSIBLE(widget()), GTK_ACCESSIBLE_RELATION_LABELLED_BY);
    onUse<GtkDropDown*, GParamSpec*>(list_, "notify::selected", [this] {
      act(row().onChoose, std::size_t{gtk_drop_down_get_selected(list_)});
    });
  }

 private:
  void update() override {
    // A new list would close the one that a person is looking at.
    if (options_ != row().options) {
      options_ = row().options;
      std::vector<const char*> texts;
      for (const auto& option : options_) texts.push_back(option.c_str());
      texts.push_back(nullptr);
      const auto list = Ref<GtkStringList>::adopt(gtk_string_list_new(texts.data()));
      gtk_drop_down_set_model(list_, G_LIST_MODEL(list.get()));
    }
    gtk_drop_down_set_selected(list_, static_cast<guint>(row().chosen));
    const std::string name = row().label.empty() ? row().text : row().label;
    const std::string chosen = row().chosen < options_.size() ? options_[row().chosen] : "";
    const std::string spoken = name.empty() || chosen.empty() ? name + chosen : name + ": " + chosen;
    // The focus is on the button within. Later versions of GTK call it by the list's name, others by its own.
    for (GtkWidget* part : {widget(), gtk_widget_get_first_child(widget())}) {
      gtk_accessible_update_property(GTK_ACCESSIBLE(part), GTK_ACCESSIBLE_PROPERTY_LABEL, spoken.c_str(), -1);
    }
  }

  /// A long text would otherwise widen all that is around the list, and a short list cut the others.
  static void fit(GtkListItem* item) {
    constexpr int kWidest = 48;
    constexpr int kReadable = 12;
    auto* text = GTK_LABEL(gtk_widget_get_first_child(gtk_list_item_get_child(item)));
    const bool inList = gtk_widget_get_ancestor(GTK_WIDGET(text), GTK_TYPE_POPOVER) != nullptr;
    const auto length = static_cast<int>(g_utf8_strlen(gtk_label_get_text(text), -1));
    // The row around it has no name of its own.
    gtk_accessible_update_property(GTK_ACCESSIBLE(gtk_widget_get_parent(gtk_list_item_get_child(item))),
                                   GTK_ACCESSIBLE_PROPERTY_LABEL, gtk_label_get_text(text), -1);
    gtk_label_set_ellipsize(text, PANGO_ELLIPSIZE_MIDDLE);
    gtk_label_set_max_width_chars(text, kWidest);
    gtk_label_set_width_chars(text, std::min(length, inList ? kWidest : kReadable));
  }

  GtkDropDown* list_;
  std::unique_ptr<Connection> fitting_;
  std::vector<std::string> options_;
};

class ProgressPiece : public RowPiece {
 public:
  explicit ProgressPiece(const Used& used) : RowPiece(gtk_progress_bar_new(), used) {}

 private:
  void update() override {
    gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(widget()), row().fraction);
    setSpokenName(widget(), row(), row().text);
  }
};

/// Spinners and dividers.
class PlainPiece : public RowPiece {
 public:
  PlainPiece(GtkWidget* widget, const Used& used) : RowPiece(widget, used) {}
  static GtkWidget* spinner() {
    GtkWidget* made = gtk_spinner_new();
    gtk_spinner_start(GTK_SPINNER(made));
    return made;
  }

 private:
  void update() override {}
};

class GroupPiece : public RowPiece {
 public:
  GroupPiece(GtkWidget* box, const Used& used) : RowPiece(box, used), rows_(GTK_BOX(box), used) {}

 private:
  void update() override {
    row().kind == line ? setSpacing(widget(), row().spacing)
                       : gtk_box_set_spacing(GTK_BOX(widget()), row().spacing);
    rows_.show(row().rows);
  }

  RowPieces rows_;
};

/// What doesn't grow with what is around it unless it is asked to.
bool keepsSize(const Row& row) {
  constexpr Row::Kind kKinds[] = {button, link, choice, spinner};
  return !row.wide && std::ranges::find(kKinds, row.kind) != std::end(kKinds);
}

GtkAlign across(const Row& row) {
  if (row.centred) return GTK_ALIGN_CENTER;
  return keepsSize(row) ? GTK_ALIGN_START : GTK_ALIGN_FILL;
}

}  // namespace

std::unique_ptr<RowPiece> RowPiece::of(const Row& row, const Used& used) {
  auto piece = make(row.kind, used);
  gtk_widget_set_name(piece->widget(), row.id.c_str());
  if (row.kind == card) gtk_widget_add_css_class(piece->widget(), "panel");
  if (row.kind == link) gtk_widget_add_css_class(piece->widget(), "link");
  piece->show(row);
  return piece;
}

std::unique_ptr<RowPiece> RowPiece::make(Row::Kind kind, const Used& used) {
  switch (kind) {
    case text:
      return std::make_unique<TextPiece>(GTK_ACCESSIBLE_ROLE_LABEL, used);
    case heading:
      return std::make_unique<TextPiece>(GTK_ACCESSIBLE_ROLE_HEADING, used);
    case alert:
      return std::make_unique<AlertPiece>(used);
    case document:
      return std::make_unique<DocumentPiece>(used);
    case entry:
      return std::make_unique<EntryPiece>(EntryPiece::plain(), used);
    case password:
      return std::make_unique<EntryPiece>(secretEntry(), used);
    case button:
      return std::make_unique<ButtonPiece>(GTK_ACCESSIBLE_ROLE_BUTTON, used);
    case link:
      return std::make_unique<ButtonPiece>(GTK_ACCESSIBLE_ROLE_LINK, used);
    case toggle:
      return std::make_unique<TogglePiece>(used);
    case choice:
      return std::make_unique<ChoicePiece>(used);
    case progress:
      return std::make_unique<ProgressPiece>(used);
    case spinner:
      return std::make_unique<PlainPiece>(PlainPiece::spinner(), used);
    case divider:
      return std::make_unique<PlainPiece>(gtk_separator_new(GTK_ORIENTATION_HORIZONTAL), used);
    case list:
      return std::make_unique<ListPiece>(used);
    case column:
    case card:
      return std::make_unique<GroupPiece>(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0), used);
    case line:
      return std::make_unique<GroupPiece>(wrappingLine(), used);
  }
  __builtin_unreachable();
}

bool RowPiece::fits(const Row& row) const {
  // Only a new alert is read out.
  return row.kind == row_.kind && row.id == row_.id && (row.kind != alert || row.text == row_.text);
}

void RowPiece::show(const Row& row) {
  GtkWidget* shown = widget();
  if (row.style != row_.style) {
    setStyle(shown, row_.style, gtk_widget_remove_css_class);
    setStyle(shown, row.style, gtk_widget_add_css_class);
  }
  row_ = row;
  gtk_widget_set_hexpand(shown, row.wide);
  gtk_widget_set_halign(shown, across(row));
  gtk_widget_set_valign(shown, keepsSize(row) || row.kind == divider ? GTK_ALIGN_CENTER : GTK_ALIGN_FILL);

  showing_ = true;
  update();
  showing_ = false;
  if (!row.enabled) takeFocusFrom(shown);
  gtk_widget_set_sensitive(shown, row.enabled);
}

void RowPieces::show(const std::vector<Row>& rows) {
  auto before = std::exchange(pieces_, {});
  for (const Row& row : rows) {
    const auto found = std::ranges::find_if(before, [&](const auto& piece) { return piece->fits(row); });
    if (found == before.end()) {
      pieces_.push_back(RowPiece::of(row, used_));
    } else {
      (*found)->show(row);
      pieces_.push_back(std::move(*found));
      before.erase(found);
    }
  }
  for (const auto& gone : before) {
    takeFocusFrom(gone->widget());
    gtk_box_remove(box_, gone->widget());
  }

  GtkWidget* last = nullptr;
  for (const auto& piece : pieces_) {
    GtkWidget* widget = piece->widget();
    if (!gtk_widget_get_parent(widget)) {
      gtk_box_insert_child_after(box_, widget, last);
    } else if (gtk_widget_get_prev_sibling(widget) != last) {
      gtk_box_reorder_child_after(box_, widget, last);
    }
    last = widget;
  }
}

}  // namespace velmor
