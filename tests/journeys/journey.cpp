/*
 * Carries out the steps of a person by searching the widgets of the program that runs in this
 * process. A step turns the main loop until a mapped widget fits, then acts on it, and a step that
 * waits in vain reports what was on the screen instead. Steps in the page run scripts in the web
 * view of the main window. start() and quit() create and end the program, while the sandbox, the
 * data folder and the keyring belong to the test and stay.
 */
#include "journeys/journey.h"

#include "core/native_runtime.h"
#include "journeys/edition.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "support/widgets.h"

namespace velmor::test {
namespace {

/// The first widget on the screen that fits, in any window.
template <class Fits>
GtkWidget* onScreen(const Fits& fits) {
  // GTK hands over the list but not the windows in it, so only the list is freed.
  const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
  for (GList* item = windows.get(); item; item = item->next) {
    const auto shown = [&](GtkWidget* widget) { return gtk_widget_get_mapped(widget) && fits(widget); };
    if (GtkWidget* found = findWidget(GTK_WIDGET(item->data), shown)) return found;
  }
  return nullptr;
}

std::string textOnScreen() {
  std::string text;
  // The function never accepts a widget, so the search goes through all that are shown and
  // collects their text.
  onScreen([&](GtkWidget* widget) {
    if (GTK_IS_LABEL(widget)) text += std::string("\n") + gtk_label_get_text(GTK_LABEL(widget));
    return false;
  });
  return text;
}

/// Waits for the widget that fits.
template <class Fits>
GtkWidget* awaited(const std::string& what, const Fits& fits) {
  GtkWidget* found = nullptr;
  try {
    // The assignment keeps the widget of the very round that ends the waiting.
    runUntil([&] { return (found = onScreen(fits)) != nullptr; });
  } catch (const std::runtime_error&) {
    throw std::runtime_error("nobody sees " + what + ", but:" + textOnScreen());
  }
  return found;
}

bool isLabel(GtkWidget* widget, const std::string& text) {
  return GTK_IS_LABEL(widget) && text == gtk_label_get_text(GTK_LABEL(widget));
}

bool isLabelledBy(GtkWidget* widget, const std::string& text) {
  // GTK can test the relation only against a given label, so each visible label with this text is
  // tried.
  return onScreen([&](GtkWidget* label) {
           if (!isLabel(label, text)) return false;
           const GText difference(gtk_test_accessible_check_relation(
               GTK_ACCESSIBLE(widget), GTK_ACCESSIBLE_RELATION_LABELLED_BY, label, nullptr));
           // The GTK check returns null when the relation holds, and otherwise a description that
           // has to be freed.
           return !difference;
         }) != nullptr;
}

bool isReadOutAs(GtkWidget* widget, const std::string& name) {
  const GText difference(gtk_test_accessible_check_property(GTK_ACCESSIBLE(widget),
                                                            GTK_ACCESSIBLE_PROPERTY_LABEL, name.c_str()));
  return !difference;
}

std::string placeholderOf(GtkWidget* entry) {
  char* text = nullptr;
  g_object_get(entry, "placeholder-text", &text, nullptr);
  // g_object_get() hands over a copy, which is freed after the result has been built. It is null
  // if there is no placeholder.
  const GText owned(text);
  return text ? text : "";
}

}  // namespace

// Ends the program of a test that left it running, while the sandbox and the folders it uses still
// exist.
Journey::~Journey() {
  if (program_) quit();
}

Surroundings Journey::surroundings() {
  auto surroundings = edition(data.path() / "program", sandbox.folder());
  surroundings.googleInBrowser = googleInBrowser;
  surroundings.networkState = [this] {
    // The program owns the network state. The plain pointer is for connect(), which uses it only
    // while there is a program.
    auto network = std::make_unique<NetworkState>(connected_);
    network_ = network.get();
    return network;
  };
  surroundings.openOutside = [this](const std::string& url) {
    opened.push_back(url);
    return true;
  };
  return surroundings;
}

void Journey::start(const std::string& address) {
  // A running program is kept, so a second call reaches it like a second launch would.
  if (!program_) program_ = std::make_unique<DesktopApp>(surroundings());
  auto* application = g_application_get_default();
  GlibCheck error;
  // Activating and opening need a registered application. Normally run() sees to that, but here it
  // is called only by quit().
  g_application_register(application, nullptr, error);
  error.raise();
  if (address.empty()) return g_application_activate(application);
  const auto file = Ref<GFile>::adopt(g_file_new_for_uri(address.c_str()));
  GFile* files[] = {file.get()};
  g_application_open(application, files, 1, "");
}

void Journey::quit() {
  g_action_group_activate_action(G_ACTION_GROUP(g_application_get_default()), "quit", nullptr);
  // run() returns once the program has shut down, so work that it finishes while quitting is done
  // after this line.
  EXPECT_EQ(program_->run(0, nullptr), 0);
  program_.reset();
}

void Journey::restart() {
  quit();
  start();
}

void Journey::connect(bool connected) {
  // Remembered as well, so that the next start begins in this state.
  connected_ = connected;
  if (program_) network_->set(connected);
}

void Journey::type(const std::string& label, const std::string& text) const {
  auto* entry = awaited("an entry for " + label, [&](GtkWidget* widget) {
    // An entry contains a GtkText that is editable too; leaving it out makes the entry itself the
    // match.
    return GTK_IS_EDITABLE(widget) && !GTK_IS_TEXT(widget) && gtk_widget_is_sensitive(widget) &&
           (placeholderOf(widget) == label || isReadOutAs(widget, label) || isLabelledBy(widget, label));
  });
  gtk_editable_set_text(GTK_EDITABLE(entry), text.c_str());
}

void Journey::flip(const std::string& label) const {
  auto* found = awaited("a switch for " + label, [&](GtkWidget* widget) {
    return GTK_IS_SWITCH(widget) && gtk_widget_is_sensitive(widget) && isLabelledBy(widget, label);
  });
  gtk_switch_set_active(GTK_SWITCH(found), gtk_switch_get_active(GTK_SWITCH(found)) == FALSE);
}

void Journey::choose(const std::string& option) const {
  guint place = 0;
  auto* found = awaited("a list with " + option, [&](GtkWidget* widget) {
    if (!GTK_IS_DROP_DOWN(widget) || !gtk_widget_is_sensitive(widget)) return false;
    auto* options = GTK_STRING_LIST(gtk_drop_down_get_model(GTK_DROP_DOWN(widget)));
    // The search may look at several lists, so the count begins anew for each. With the options A
    // and B, choosing B leaves 1 here.
    place = 0;
    // Past the last option GTK returns null, which ends the loop.
    while (const char* text = gtk_string_list_get_string(options, place)) {
      if (option == text) return true;
      ++place;
    }
    return false;
  });
  gtk_drop_down_set_selected(GTK_DROP_DOWN(found), place);
}

void Journey::press(const std::string& button) const {
  auto* found = awaited(button, [&](GtkWidget* widget) {
    // A button that cannot be pressed yet does not fit, so the step waits until it can.
    return GTK_IS_BUTTON(widget) && gtk_widget_is_sensitive(widget) &&
           findWidget(widget, [&](GtkWidget* part) { return isLabel(part, button); });
  });
  g_signal_emit_by_name(found, "clicked");
}

void Journey::sees(const std::string& text) const {
  // The whole label has to match, whereas reads() is content with a part of the page's text.
  awaited(text, [&](GtkWidget* widget) { return isLabel(widget, text); });
}
bool Journey::seesNow(const std::string& text) const {
  return onScreen([&](GtkWidget* widget) { return isLabel(widget, text); }) != nullptr;
}

GtkWidget* Journey::page() const {
  // Web views in other windows do not count, nor does the page before its runtime is ready.
  return awaited("the page", [this, window = GTK_ROOT(program_->window().get())](GtkWidget* widget) {
    return WEBKIT_IS_WEB_VIEW(widget) && gtk_widget_get_root(widget) == window &&
           services().runtime.isReady();
  });
}

void Journey::click(const std::string& label) const {
  // The label stands between single quotes in the script, so it must not contain one. It has to
  // equal the whole text of the button or link.
  inPage(page(), "[...document.querySelectorAll('button, a')].find((each) => each.innerText === '" + label +
                     "').click()");
}

void Journey::ask(const std::string& plugin, const std::string& method, const std::string& options) const {
  askFromPage(page(), plugin, method, options);
}
std::string Journey::answer() const { return answerInPage(page()); }

void Journey::reads(const std::string& text) const {
  // Kept outside the loop, so that the message can quote the last text of the page.
  std::string shown;
  try {
    runUntil([&] {
      shown = inPage(page(), "return document.body.innerText");
      return shown.find(text) != std::string::npos;
    });
  } catch (const std::runtime_error&) {
    throw std::runtime_error("the page does not say " + text + ", but:\n" + shown);
  }
}

int Journey::heard(const std::string& event) const {
  return std::stoi(inPage(page(),
                          "return [...document.querySelectorAll('.events h2')]"
                          ".filter((each) => each.textContent === '" +
                              event + "').length"));
}

void Journey::signIn(const std::string& email, const std::string& password) {
  type("Email", email);
  type("Password", password);
  press("Sign in");
}

void Journey::signOut() {
  click("Sign out");
  // The form shows that the sign-out is complete, so the next step can already type into it.
  sees("Sign in to your Velmor.Law account.");
}

std::string Journey::signInInBrowser() {
  runUntil([&] { return !opened.empty(); });
  HttpClient browser({.proxy = sandbox.proxy, .authorities = sandbox.authority});
  // Takes over the query with its question mark, as in "?state=1", so that the provider can match
  // the sign-in to the program's request.
  const auto query = opened.back().substr(opened.back().find('?'));
  const HttpHeaders form = {{"Content-Type", "application/x-www-form-urlencoded"}};
  const auto provider = await(browser.send({.method = "POST",
                                            .url = "https://accounts.identity.test/sign-in" + query,
                                            .headers = form,
                                            .body = bytesOf("email=ada%40firm.test&name=Ada")},
                                           1 << 20));
  // The redirects are followed by hand: the provider names one address, and the answer from there
  // names the one that ends the sign-in. Both answers need a Location header.
  return *await(browser.send({.url = *provider.header("Location")}, 1 << 20)).header("Location");
}

void Journey::openWithProgram(const std::string& address) {
  const char* const addresses[] = {address.c_str(), nullptr};
  // Sent as a D-Bus message without waiting for a reply, so the effect shows only when the main
  // loop runs on. The null stands for an empty dictionary of platform data.
  g_dbus_connection_call(g_application_get_dbus_connection(g_application_get_default()),
                         "law.velmor.desktop.journey", "/law/velmor/desktop/journey",
                         "org.freedesktop.Application", "Open",
                         g_variant_new("(^asa{sv})", addresses, nullptr), nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
                         nullptr, nullptr, nullptr);
}

}  // namespace velmor::test
