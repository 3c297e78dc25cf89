#include "desktop/row_view.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include <utility>

#include "desktop/focus.h"
#include "desktop/scrolling.h"
#include "support/picture.h"
#include "support/widgets.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using enum Row::Kind;

/// A form for a case, in a window.
class RowViewTest : public testing::Test {
 protected:
  RowViewTest() {
    makeStill();
    adw_init();
    window = Ref<GtkWindow>::keep(GTK_WINDOW(adw_window_new()));
    view = std::make_unique<RowView>([this] { return screen(); });
    gtk_widget_set_size_request(view->widget(), 480, -1);
    adw_window_set_content(ADW_WINDOW(window.get()), view->widget());
    gtk_window_present(window.get());
    drawn(view->widget());
  }
  ~RowViewTest() override { gtk_window_destroy(window.get()); }

  Row screen() {
    std::vector<Row> rows;
    for (const auto& above : notes) rows.push_back({.text = above});
    rows.push_back({.kind = entry,
                    .id = "name",
                    .text = name,
                    .placeholder = "Name",
                    .onPress = [this] { heard += " return"; },
                    .onText = [this](const auto& text) { name = text; }});
    rows.push_back({.kind = choice,
                    .id = "court",
                    .text = "Hear it in",
                    .options = {"Any court", "High Court", "Supreme Court"},
                    .chosen = court,
                    .onChoose = [this](std::size_t index) { heard += " court " + std::to_string(index); }});
    rows.push_back({.kind = toggle, .id = "alerts", .text = "Alerts", .on = alerts, .onPress = [this] {
                      heard += " alerts";
                    }});
    if (!sent) {
      rows.push_back(
          {.kind = button, .id = "send", .text = "Send", .enabled = !name.empty(), .onPress = [this] {
             sent = true;
           }});
    } else {
      rows.push_back({.kind = entry, .id = "code", .placeholder = "Code"});
    }
    return {.kind = card, .enabled = !busy, .spacing = 12, .rows = rows};
  }
  void change(const std::function<void()>& step) {
    step();
    view->redraw();
    runReady();
  }
  GtkWidget* find(const std::string& id) const { return named(view->widget(), id); }
  GtkWidget* focus() const {
    GtkWidget* text = gtk_root_get_focus(GTK_ROOT(window.get()));
    return text ? gtk_widget_get_parent(text) : nullptr;
  }

  std::vector<std::string> notes;
  std::string name;
  std::size_t court = 1;
  bool alerts = false;
  bool sent = false;
  bool busy = false;
  std::string heard;

  Ref<GtkWindow> window;
  std::unique_ptr<RowView> view;
};

}  // namespace

TEST_F(RowViewTest, LetsAPersonTypeOnWhileTheScreenChanges) {
  GtkWidget* entry = find("name");
  gtk_widget_grab_focus(entry);
  for (const char* letter : {"A", "d", "a"}) {
    int caret = gtk_editable_get_position(GTK_EDITABLE(entry));
    gtk_editable_insert_text(GTK_EDITABLE(entry), letter, -1, &caret);
    gtk_editable_set_position(GTK_EDITABLE(entry), caret);
    change([&] { notes.insert(notes.begin(), letter); });
  }
  EXPECT_EQ(name, "Ada");
  EXPECT_EQ(find("name"), entry);
  EXPECT_EQ(focus(), entry);
  EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(entry)), 3);
  EXPECT_TRUE(gtk_widget_is_sensitive(find("send")));

  // An operation takes the whole form for a while.
  gtk_editable_set_position(GTK_EDITABLE(entry), 1);
  change([&] { busy = true; });
  EXPECT_EQ(focus(), nullptr);
  change([&] { busy = false; });
  EXPECT_EQ(focus(), entry);
  EXPECT_EQ(gtk_editable_get_position(GTK_EDITABLE(entry)), 1);

  change([&] { name = "Grace"; });
  EXPECT_STREQ(gtk_editable_get_text(GTK_EDITABLE(entry)), "Grace");
  EXPECT_EQ(heard, "");
}

TEST_F(RowViewTest, ShowsWhatTheScreenSaysAndNotWhatWasAskedFor) {
  gtk_drop_down_set_selected(GTK_DROP_DOWN(find("court")), 2);
  auto* alert = GTK_SWITCH(findWidget(find("alerts"), [](auto* widget) { return GTK_IS_SWITCH(widget); }));
  gtk_switch_set_active(alert, TRUE);
  EXPECT_FALSE(gtk_switch_get_active(alert));
  runReady();
  EXPECT_EQ(gtk_test_accessible_check_state(GTK_ACCESSIBLE(alert), GTK_ACCESSIBLE_STATE_CHECKED,
                                            GTK_ACCESSIBLE_TRISTATE_FALSE),
            nullptr);
  EXPECT_EQ(heard, " court 2 alerts");
  EXPECT_EQ(gtk_drop_down_get_selected(GTK_DROP_DOWN(find("court"))), 1U);

  change([&] {
    court = 2;
    alerts = true;
  });
  EXPECT_EQ(gtk_drop_down_get_selected(GTK_DROP_DOWN(find("court"))), 2U);
  EXPECT_TRUE(gtk_switch_get_active(alert));
  EXPECT_EQ(heard, " court 2 alerts");
  // A screen reader reads the part that has the focus, or the whole list in its place.
  for (GtkWidget* part : {find("court"), gtk_widget_get_first_child(find("court"))}) {
    EXPECT_FALSE(GText(gtk_test_accessible_check_property(GTK_ACCESSIBLE(part), GTK_ACCESSIBLE_PROPERTY_LABEL,
                                                          "Hear it in: Supreme Court")));
  }
}

TEST_F(RowViewTest, HasAnAlertReadWithWhateverHasTheFocus) {
  if (!gtk_check_version(4, 14, 0)) GTEST_SKIP() << "GTK announces it itself";
  std::string problem;
  RowView form([&] {
    Row all{.kind = card,
            .enabled = !busy,
            .rows = {{.kind = entry, .id = "phone", .placeholder = "Phone"}, {.kind = entry, .id = "name"}}};
    if (!problem.empty()) all.rows.push_back({.kind = alert, .text = problem});
    return all;
  });
  adw_window_set_content(ADW_WINDOW(window.get()), form.widget());
  drawn(form.widget());
  gtk_widget_grab_focus(named(form.widget(), "phone"));
  const auto isRead = [&](const char* text) {
    return !GText(gtk_test_accessible_check_property(GTK_ACCESSIBLE(named(form.widget(), "phone")),
                                                     GTK_ACCESSIBLE_PROPERTY_DESCRIPTION, text));
  };
  const auto show = [&](const std::string& text, bool disabled) {
    problem = text;
    busy = disabled;
    form.redraw();
    drawn(form.widget());
  };
  show("The number is not valid.", false);
  EXPECT_TRUE(isRead("The number is not valid."));
  // It may come while nothing can have the focus.
  show("Couldn’t send a code.", true);
  EXPECT_FALSE(isRead("Couldn’t send a code."));
  show("Couldn’t send a code.", false);
  EXPECT_TRUE(isRead("Couldn’t send a code."));
  // Whoever comes back to it may go on elsewhere.
  gtk_widget_set_visible(form.widget(), FALSE);
  gtk_widget_set_visible(form.widget(), TRUE);
  gtk_widget_grab_focus(named(form.widget(), "name"));
  drawn(form.widget());
  show("", false);
  EXPECT_FALSE(isRead("Couldn’t send a code."));
}

TEST_F(RowViewTest, TellsAPasswordToNobodyButTheForm) {
  std::string typed;
  RowView form([&] {
    return Row{
        .kind = password, .id = "secret", .text = typed, .onText = [&](const auto& text) { typed = text; }};
  });
  adw_window_set_content(ADW_WINDOW(window.get()), form.widget());
  drawn(form.widget());
  // What GTK tells a screen reader when asked.
  auto* entry = GTK_EDITABLE(named(form.widget(), "secret"));
  gtk_editable_set_text(entry, "Pä1");
  EXPECT_STREQ(gtk_editable_get_text(entry), "●●●");
  EXPECT_EQ(typed, "Pä1");
  gtk_text_set_visibility(GTK_TEXT(gtk_editable_get_delegate(entry)), TRUE);
  EXPECT_STREQ(gtk_editable_get_text(entry), "Pä1");
}

TEST_F(RowViewTest, ShowsAnAlertToWhoeverHasScrolledAway) {
  std::string problem;
  RowView page([&] {
    Row all{.kind = column, .rows = {{.text = "Account"}}};
    if (!problem.empty()) all.rows.push_back({.kind = alert, .text = problem});
    for (int i = 0; i < 100; ++i) all.rows.push_back({.text = "A line."});
    return all;
  });
  GtkWidget* scroller = scrolling(page.widget());
  adw_window_set_content(ADW_WINDOW(window.get()), scroller);
  drawn(page.widget());
  GtkAdjustment* place = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scroller));
  gtk_adjustment_set_value(place, 1000);
  drawn(page.widget());
  ASSERT_GT(gtk_adjustment_get_value(place), 100);
  problem = "Couldn’t save.";
  page.redraw();
  runUntil([&] { return gtk_adjustment_get_value(place) < 100; });
}

TEST_F(RowViewTest, KeepsAnOpenChoiceAndLeadsOnToTheNextEntry) {
  change([&] { name = "Ada"; });
  GtkWidget* popover = findWidget(find("court"), [](auto* widget) { return GTK_IS_POPOVER(widget); });
  gtk_widget_activate(find("court"));
  runUntil([&] { return gtk_widget_get_mapped(popover) == TRUE; });
  const auto says = [](const std::string& text) {
    return [text](auto* widget) {
      return GTK_IS_LABEL(widget) && gtk_label_get_text(GTK_LABEL(widget)) == text;
    };
  };
  // The arrow keys begin at what is chosen.
  EXPECT_TRUE(findWidget(gtk_root_get_focus(GTK_ROOT(window.get())), says("High Court")));
  change([&] { notes.emplace_back("a note"); });
  EXPECT_TRUE(gtk_widget_get_mapped(popover));
  GtkWidget* first = findWidget(popover, says("Any court"));
  GtkWidget* item = gtk_widget_get_parent(gtk_widget_get_parent(first));
  EXPECT_FALSE(GText(
      gtk_test_accessible_check_property(GTK_ACCESSIBLE(item), GTK_ACCESSIBLE_PROPERTY_LABEL, "Any court")));
  gtk_popover_popdown(GTK_POPOVER(popover));
  drawn(view->widget());

  gtk_widget_grab_focus(find("send"));
  g_signal_emit_by_name(find("send"), "clicked");
  runReady();
  runUntil([&] { return focus() == find("code"); });
}

TEST_F(RowViewTest, LeavesTheFocusToTheViewWhereThePersonIs) {
  RowView header([&] { return Row{.kind = button, .id = "back", .text = "Back", .enabled = !busy}; });
  adw_window_set_content(ADW_WINDOW(window.get()), nullptr);
  GtkWidget* both = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_append(GTK_BOX(both), header.widget());
  gtk_box_append(GTK_BOX(both), view->widget());
  adw_window_set_content(ADW_WINDOW(window.get()), both);
  drawn(both);

  gtk_widget_grab_focus(named(both, "back"));
  header.redraw();
  runReady();
  gtk_widget_grab_focus(find("name"));
  busy = true;
  view->redraw();
  header.redraw();
  runReady();
  busy = false;
  header.redraw();
  view->redraw();
  runReady();
  EXPECT_EQ(focus(), find("name"));
}

TEST_F(RowViewTest, LeadsBackToAButtonThatWasAwayOrDisabledWhileItWorked) {
  enum { ready, away, disabled } now = ready;
  RowView header([&] {
    Row line{.kind = Row::Kind::line, .rows = {{.kind = button, .id = "done", .text = "Done"}}};
    if (now == away) {
      line.rows.push_back({.kind = spinner});
    } else {
      line.rows.push_back({.kind = button, .id = "refresh", .text = "Refresh", .enabled = now == ready});
    }
    return line;
  });
  adw_window_set_content(ADW_WINDOW(window.get()), header.widget());
  drawn(header.widget());
  gtk_widget_grab_focus(named(header.widget(), "refresh"));
  GtkWidget* otherWindow = gtk_window_new();
  for (const bool isElsewhere : {false, true}) {
    if (isElsewhere) {
      gtk_window_present(GTK_WINDOW(otherWindow));
      runUntil([&] { return !gtk_window_is_active(window.get()); });
    }
    for (const auto working : {away, disabled}) {
      for (const auto next : {working, working, ready}) {
        now = next;
        header.redraw();
        runReady();
        drawn(header.widget());
      }
      runUntil([&] { return focusAround(header.widget()) == named(header.widget(), "refresh"); });
    }
  }
  gtk_window_destroy(GTK_WINDOW(otherWindow));
}

TEST_F(RowViewTest, LeadsOnToWhateverTakesThePlaceOfAButton) {
  const Row successors[] = {{.kind = entry, .id = "next", .text = "+91 98765 43210"},
                            {.kind = choice, .id = "next", .options = {"Grace", "Mary"}},
                            {.kind = button, .id = "next", .text = "Change"}};
  for (const Row& next : successors) {
    bool pressed = false;
    RowView form([&] {
      const Row change{.kind = button, .id = "change", .text = "Change", .onPress = [&] { pressed = true; }};
      return Row{.kind = card, .rows = {{.text = "Phone"}, pressed ? next : change}};
    });
    adw_window_set_content(ADW_WINDOW(window.get()), form.widget());
    drawn(form.widget());
    gtk_widget_grab_focus(named(form.widget(), "change"));
    g_signal_emit_by_name(named(form.widget(), "change"), "clicked");
    runReady();
    runUntil([&] {
      GtkWidget* now = gtk_root_get_focus(GTK_ROOT(window.get()));
      GtkWidget* place = named(form.widget(), "next");
      return now && (now == place || gtk_widget_is_ancestor(now, place));
    });
  }
}

TEST_F(RowViewTest, FitsLongTextsIntoItsWidth) {
  std::string longName;
  for (int i = 0; i < 40; ++i) longName += "Chancery ";
  RowView narrow([&] {
    return Row{.kind = column,
               .rows = {{.kind = choice, .id = "court", .options = {longName}},
                        {.id = "title", .text = longName, .lines = 2},
                        {.kind = line,
                         .rows = {{.text = longName, .wide = true},
                                  {.kind = button, .id = "open", .text = "View plan"}}}}};
  });
  adw_window_set_content(ADW_WINDOW(window.get()), narrow.widget());
  gtk_widget_set_size_request(narrow.widget(), 480, -1);
  drawn(narrow.widget());
  EXPECT_EQ(gtk_widget_get_width(narrow.widget()), 480);
  GtkWidget* text =
      findWidget(named(narrow.widget(), "open"), [](auto* widget) { return GTK_IS_LABEL(widget); });
  EXPECT_FALSE(pango_layout_is_ellipsized(gtk_label_get_layout(GTK_LABEL(text))));
  GtkWidget* title =
      findWidget(named(narrow.widget(), "title"), [](auto* widget) { return GTK_IS_LABEL(widget); });
  EXPECT_EQ(pango_layout_get_line_count(gtk_label_get_layout(GTK_LABEL(title))), 2);
}

TEST_F(RowViewTest, BreaksALineThatIsTooLongForItsWindow) {
  RowView toolbar([] {
    Row all{.kind = line, .spacing = 8, .rows = {{.kind = entry, .id = "query", .wide = true}}};
    for (const auto* id : {"search", "filters", "citation", "save"}) {
      all.rows.push_back({.kind = button, .id = id, .text = "Find it for me"});
    }
    return all;
  });
  GtkWidget* room = gtk_scrolled_window_new();
  gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(room), GTK_POLICY_EXTERNAL, GTK_POLICY_NEVER);
  gtk_scrolled_window_set_child(GTK_SCROLLED_WINDOW(room), toolbar.widget());
  gtk_widget_set_halign(room, GTK_ALIGN_START);
  adw_window_set_content(ADW_WINDOW(window.get()), room);
  const auto placeOf = [&](const char* id) {
    graphene_rect_t place;
    EXPECT_TRUE(gtk_widget_compute_bounds(named(room, id), toolbar.widget(), &place));
    return place;
  };
  for (const int width : {1000, 330}) {
    gtk_widget_set_size_request(room, width, -1);
    runUntil([&] { return gtk_widget_get_width(room) == width; });
    drawn(room);
    for (const auto* id : {"query", "search", "filters", "citation", "save"}) {
      const auto place = placeOf(id);
      EXPECT_LE(place.origin.x + place.size.width, static_cast<float>(width)) << id;
    }
    EXPECT_EQ(placeOf("save").origin.y > placeOf("search").origin.y + 20, width == 330);
  }
}

TEST_F(RowViewTest, ShowsALongDocumentToItsEnd) {
  std::string text("a\0b\n", 4);
  while (text.size() < 1'000'000) text += "The appeal is dismissed with costs to the respondent.\n";
  RowView reader([&] { return Row{.kind = document, .text = text}; });
  adw_window_set_content(ADW_WINDOW(window.get()), reader.widget());
  auto* page = findWidget(reader.widget(), [](auto* widget) { return GTK_IS_TEXT_VIEW(widget); });
  const auto shows = [&](std::size_t characters) {
    runUntil([&] {
      auto* buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(page));
      return std::cmp_equal(gtk_text_buffer_get_char_count(buffer), characters);
    });
  };
  shows(text.size());
  // Where a screen reader begins to read.
  int caret = -1;
  g_object_get(gtk_text_view_get_buffer(GTK_TEXT_VIEW(page)), "cursor-position", &caret, nullptr);
  EXPECT_EQ(caret, 0);
  EXPECT_TRUE(gtk_text_view_get_cursor_visible(GTK_TEXT_VIEW(page)));
  // Another one may come before the first is complete.
  text += text;
  reader.redraw();
  runReady();
  // On one line this would take GTK minutes.
  text = std::string(400'000, 'x');
  reader.redraw();
  shows(text.size() + 39);
  drawn(reader.widget());
}

TEST_F(RowViewTest, MakesOnlyWhatIsSeenOfALongList) {
  std::vector<std::string> cases;
  for (int i = 0; i < 5'000; ++i) cases.push_back("case-" + std::to_string(i));
  std::string state = "open";
  RowView reader([&] {
    Row all{.kind = list};
    for (const auto& id : cases) all.rows.push_back({.kind = button, .id = id, .text = state});
    return all;
  });
  gtk_widget_set_size_request(reader.widget(), 480, 400);
  adw_window_set_content(ADW_WINDOW(window.get()), reader.widget());
  drawn(reader.widget());
  EXPECT_EQ(findWidget(reader.widget(), isNamed("case-4000")), nullptr);

  GtkWidget* chosen = named(reader.widget(), "case-3");
  gtk_widget_grab_focus(chosen);
  cases.erase(cases.begin() + 1);
  cases.insert(cases.begin(), "case-new");
  state = "closed";
  reader.redraw();
  drawn(reader.widget());
  EXPECT_EQ(gtk_root_get_focus(GTK_ROOT(window.get())), chosen);
  EXPECT_EQ(findWidget(reader.widget(), isNamed("case-1")), nullptr);
  for (const auto* id : {"case-new", "case-3"}) {
    auto* text = findWidget(named(reader.widget(), id), [](auto* widget) { return GTK_IS_LABEL(widget); });
    EXPECT_STREQ(gtk_label_get_text(GTK_LABEL(text)), "closed");
  }

  auto* room = findWidget(reader.widget(), [](auto* widget) { return GTK_IS_SCROLLED_WINDOW(widget); });
  auto* place = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(room));
  gtk_adjustment_set_value(place, gtk_adjustment_get_upper(place));
  drawn(reader.widget());
  EXPECT_TRUE(gtk_widget_get_mapped(named(reader.widget(), "case-4999")));
}

TEST_F(RowViewTest, ExplainsAButtonToThoseWhoSeeItAsWell) {
  std::string label;
  RowView form([&] { return Row{.kind = button, .id = "skip", .text = "Skip", .label = label}; });
  adw_window_set_content(ADW_WINDOW(window.get()), form.widget());
  for (const auto& [name, tip] : std::initializer_list<std::pair<const char*, const char*>>{
           {"Skip. Keep the rest.", "Skip. Keep the rest."}, {"Skip", nullptr}, {"To skip", nullptr}}) {
    label = name;
    form.redraw();
    runReady();
    EXPECT_STREQ(gtk_widget_get_tooltip_text(named(form.widget(), "skip")), tip);
  }
}

TEST_F(RowViewTest, LeadsOnWhenTheChosenRowOfAListGoes) {
  std::vector<std::string> cases = {"lease", "appeal", "will"};
  RowView reader([&] {
    Row all{.kind = list};
    for (const auto& id : cases) all.rows.push_back({.kind = button, .id = id, .text = id});
    return all;
  });
  gtk_widget_set_size_request(reader.widget(), 480, 400);
  adw_window_set_content(ADW_WINDOW(window.get()), reader.widget());
  drawn(reader.widget());
  const auto goesOnAfter = [&](const std::string& gone) -> std::string {
    gtk_widget_grab_focus(named(reader.widget(), gone));
    std::erase(cases, gone);
    reader.redraw();
    drawn(reader.widget());
    GtkWidget* next = gtk_root_get_focus(GTK_ROOT(window.get()));
    return next ? gtk_widget_get_name(next) : "nowhere";
  };
  EXPECT_EQ(goesOnAfter("appeal"), "will");
  EXPECT_EQ(goesOnAfter("will"), "lease");
}

TEST_F(RowViewTest, LeadsIntoTheRowsOfAList) {
  RowView reader([] {
    Row all{.kind = list};
    for (const std::string id : {"lease", "appeal"}) {
      all.rows.push_back({.kind = column, .id = id, .rows = {{.kind = button, .id = "open-" + id}}});
    }
    return all;
  });
  adw_window_set_content(ADW_WINDOW(window.get()), reader.widget());
  drawn(reader.widget());
  gtk_widget_grab_focus(named(reader.widget(), "open-lease"));
  // The arrow keys give the focus to the next row as a whole.
  GtkWidget* row = named(reader.widget(), "appeal");
  while (!GTK_IS_LIST_VIEW(gtk_widget_get_parent(row))) row = gtk_widget_get_parent(row);
  gtk_widget_grab_focus(row);
  EXPECT_EQ(gtk_root_get_focus(GTK_ROOT(window.get())), named(reader.widget(), "open-appeal"));
}

TEST_F(RowViewTest, TakesANameThatADocumentBreaksInTwo) {
  int place = 0;
  gtk_editable_insert_text(GTK_EDITABLE(find("name")), "State of Goa v.\r\nAda Rao\n", -1, &place);
  EXPECT_EQ(name, "State of Goa v. Ada Rao");
}

TEST_F(RowViewTest, MayGoWithWhatARowDoes) {
  name = "Ada";
  auto gone = std::make_unique<RowView>(
      [&] { return Row{.kind = button, .id = "close", .text = "Close", .onPress = [&] { view.reset(); }}; });
  view.swap(gone);
  gone.reset();
  const auto close = Ref<GtkWidget>::keep(find("close"));
  g_signal_emit_by_name(close.get(), "clicked");
  runReady();
  EXPECT_EQ(view, nullptr);
}
