#include "journeys/journey.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/widgets.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// A person at the menu of the main window.
class Menu : public Journey {
 protected:
  Menu() { start(); }

  GtkWidget* main() const { return GTK_WIDGET(sheet().window().get()); }
  static auto says(const std::string& type, const std::string& text) {
    return [type, text](GtkWidget* widget) {
      return type == G_OBJECT_TYPE_NAME(widget) && findWidget(widget, [&](GtkWidget* part) {
               return GTK_IS_LABEL(part) && text == gtk_label_get_text(GTK_LABEL(part));
             });
    };
  }
  GtkWidget* item(const std::string& menu, const std::string& text) const {
    return findWidget(findWidget(main(), says("GtkPopoverMenuBarItem", menu)), says("GtkModelButton", text));
  }
  bool offers(const std::string& menu, const std::string& text) const {
    return gtk_widget_is_sensitive(item(menu, text));
  }
  void choose(const std::string& menu, const std::string& text) const {
    auto* popover = gtk_widget_get_ancestor(item(menu, text), GTK_TYPE_POPOVER);
    runUntil([&] {
      // It doesn't open while the display still closes the last one.
      if (!gtk_widget_get_visible(popover)) gtk_popover_popup(GTK_POPOVER(popover));
      return gtk_widget_get_mapped(popover);
    });
    gtk_widget_activate(item(menu, text));
  }
  GtkWidget* focus() const { return gtk_window_get_focus(GTK_WINDOW(main())); }
};

const std::pair<const char*, const char*> kForAnAccount[] = {{"Velmor.Law", "Account…"},
                                                             {"Velmor.Law", "Usage & billing…"},
                                                             {"Velmor.Law", "Check for Updates…"},
                                                             {"View", "Saved Offline"},
                                                             {"Computer Use", "Tasks and Activity…"},
                                                             {"Computer Use", "Connections…"},
                                                             {"Computer Use", "Saved Offline"}};
const std::pair<const char*, const char*> kAlways[] = {{"Velmor.Law", "About Velmor.Law"},
                                                       {"Velmor.Law", "Settings…"},
                                                       {"Velmor.Law", "Quit Velmor.Law"},
                                                       {"File", "Close Window"},
                                                       {"View", "Enter Full Screen"},
                                                       {"Window", "Minimize"},
                                                       {"Window", "Zoom"},
                                                       {"Window", "Main Workspace"},
                                                       {"Help", "Velmor.Law Help"},
                                                       {"Help", "Privacy Policy"},
                                                       {"Help", "Terms of Service"}};

}  // namespace

TEST_F(Menu, OffersWhatCanBeDoneNow) {
  sees("Sign in to your Velmor.Law account.");
  const auto check = [this](bool signedIn) {
    for (const auto& [menu, text] : kForAnAccount) EXPECT_EQ(offers(menu, text), signedIn) << text;
    for (const auto& [menu, text] : kAlways) EXPECT_TRUE(offers(menu, text)) << text;
  };
  check(false);
  signIn("ada@example.test");
  reads("Signed in");
  check(true);
  connect(false);
  runUntil([&] { return !offers("Velmor.Law", "Check for Updates…"); });
  EXPECT_FALSE(offers("Go", "Back"));
  choose("View", "Saved Offline");
  runUntil([&] { return offers("Go", "Back"); });
  EXPECT_FALSE(offers("Go", "Forward"));
  choose("Go", "Back");
  runUntil([&] { return offers("Go", "Forward"); });
  click("Sign out");
  reads("To sign in again you need the internet.");
  inPage(page(), "document.querySelector('dialog').close('Sign out')");
  sees("Sign in to your Velmor.Law account.");
  check(false);
  EXPECT_FALSE(offers("Go", "Forward"));
}

TEST_F(Menu, LeadsOnWithTheArrowKeysWhateverItOffers) {
  sees("Sign in to your Velmor.Law account.");
  gtk_widget_activate(findWidget(main(), says("GtkPopoverMenuBarItem", "File")));
  for (const auto& [menu, text] :
       {std::pair("File", "Close Window"), std::pair("Edit", "Undo"), std::pair("View", "Saved Offline"),
        std::pair("Go", "Back"), std::pair("Computer Use", "Connections…"), std::pair("Window", "Zoom")}) {
    GtkWidget* open = gtk_widget_get_ancestor(item(menu, text), GTK_TYPE_POPOVER);
    runUntil([&] { return gtk_widget_get_mapped(open); });
    for (const auto to : {GTK_DIR_DOWN, GTK_DIR_DOWN, GTK_DIR_RIGHT}) {
      EXPECT_TRUE(gtk_widget_is_ancestor(focus(), open)) << menu;
      g_signal_emit_by_name(open, "move-focus", to);
    }
  }
}

TEST_F(Menu, EditsAnEntryAndGivesItsCaretBack) {
  runUntil([&] { return focus() && GTK_IS_TEXT(focus()); });
  type("Email", "ada@firm.test");
  auto* entry = GTK_EDITABLE(findWidget(
      main(), [](GtkWidget* widget) { return GTK_IS_TEXT(widget) && gtk_widget_get_mapped(widget); }));
  gtk_widget_grab_focus(GTK_WIDGET(entry));
  gtk_editable_select_region(entry, 3, -1);
  choose("Edit", "Cut");
  runUntil([&] { return std::string(gtk_editable_get_text(entry)) == "ada"; });
  choose("Edit", "Paste");
  runUntil([&] { return std::string(gtk_editable_get_text(entry)) == "ada@firm.test"; });
  EXPECT_EQ(focus(), GTK_WIDGET(entry));

  gtk_editable_set_position(entry, 3);
  choose("Help", "Velmor.Law Help");
  runUntil([&] { return focus() == GTK_WIDGET(entry); });
  EXPECT_EQ(gtk_editable_get_position(entry), 3);
  EXPECT_FALSE(gtk_editable_get_selection_bounds(entry, nullptr, nullptr));
}

TEST_F(Menu, EditsThePage) {
  signIn("ada@example.test");
  reads("Signed in");
  const auto text = [this] { return inPage(page(), "return document.getElementById('field').value"); };
  inPage(page(),
         "const field = document.createElement('textarea'); field.id = 'field'; field.value = 'lease';"
         "document.body.prepend(field); field.focus()");
  gtk_widget_grab_focus(page());
  choose("Edit", "Select All");
  runUntil([&] { return inPage(page(), "return String(getSelection())") == "lease"; });
  choose("Edit", "Cut");
  runUntil([&] { return text().empty(); });
  for (const std::string after : {"lease", "leaselease"}) {
    choose("Edit", "Paste");
    runUntil([&] { return text() == after; });
  }
  choose("Edit", "Undo");
  runUntil([&] { return text() == "lease"; });
  choose("Edit", "Redo");
  runUntil([&] { return text() == "leaselease"; });
  EXPECT_EQ(focus(), page());
}

TEST_F(Menu, LeadsToEveryPlace) {
  signIn("ada@example.test");
  reads("Signed in");
  choose("Velmor.Law", "Usage & billing…");
  sees("420");
  press("Done");
  runUntil([&] { return sheet().sheet() == nullptr; });
  choose("View", "Saved Offline");
  reads("What you save here opens without a network.");
  choose("Computer Use", "Tasks and Activity…");
  runUntil([&] { return heard("VelmorAutomation queueRequested") == 1; });
  for (const char* page : {"Velmor.Law Help", "Privacy Policy", "Terms of Service"}) {
    const auto before = opened.size();
    choose("Help", page);
    runUntil([&] { return opened.size() > before; });
  }
  EXPECT_EQ(opened, (std::vector<std::string>{"https://www.velmor.test/",
                                              "https://www.velmor.test/legal/privacy-policy",
                                              "https://www.velmor.test/legal/service-terms"}));
  choose("Computer Use", "Connections…");
  sees("No login saved");
  choose("Velmor.Law", "Check for Updates…");
  sees("An update is ready. Quit and reopen Velmor.Law to use it.");
}
