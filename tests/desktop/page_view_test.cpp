#include "desktop/page_view.h"

#include <adwaita.h>
#include <gtest/gtest.h>

#include "core/failure.h"
#include "platform/files.h"
#include "platform/resources.h"
#include "support/in_page.h"
#include "support/pdf.h"
#include "support/pdf_viewer.h"
#include "support/web_sheet.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// Tells its top page what came of every way to the native side that it can think of.
constexpr auto kIntruder = R"(<script>
  const ways = [() => window.webkit, () => parent.webkit, () => top.webkit].map((find) => {
    try {
      find().messageHandlers.channel.postMessage("intruder");
      return "called";
    } catch { return "refused"; }
  });
  dispatchEvent(new CustomEvent("velmor-desktop-call", {detail: "1 intruder"}));
  top.postMessage(ways.join(), "*");
</script>)";

class View : public testing::Test {
 protected:
  View() {
    adw_init();
    const auto serve = [](SchemeRequest request) {
      if (request.url().ends_with("refused")) return request.fail("refused");
      const bool isPdf = request.url().ends_with("pdf");
      const std::string text = isPdf                                 ? pdfTakingOver()
                               : request.url().ends_with("intruder") ? kIntruder
                                                                     : "<title>page</title><body>";
      const std::string type = isPdf ? "application/pdf" : "text/html";
      const auto body = Ref<GInputStream>::adopt(g_memory_input_stream_new_from_data(
          g_strdup(text.c_str()), static_cast<gssize>(text.size()), g_free));
      request.finish(body, static_cast<std::int64_t>(text.size()), type, {{"Content-Type", type}});
    };
    const auto script = [](const char* name) {
      return std::string(textOf(readFile(resource(name), 1 << 20)));
    };
    auto relay = script("desktop-relay.js");
    relay.replace(relay.find("velmorDesktop"), 13, "channel");
    relay += script("status-lines.js");
    view = std::make_unique<PageView>(PageView::Setup{
        .session = Ref<WebKitNetworkSession>::adopt(webkit_network_session_new_ephemeral()),
        .origin = "capacitor://localhost",
        .schemes = {{"capacitor", serve}, {"other", serve}},
        .scripts = {{.source = relay, .hidden = true}, {.source = script("desktop-bootstrap.js")}},
        .channel = "channel",
        .onMessage =
            [this](std::string message, PageView::Answer answer) {
              messages.push_back(std::move(message));
              answer(std::string("null"));
            },
        .onStatus = [this](const auto& text) { statuses.push_back(text); },
        .mayNavigate = [](const auto&, bool) { return true; },
        .onDocument = [this] { ++documents; },
        .onCrash = [this] { ++crashes; }});
  }

  void open(const std::string& url) {
    awaitDocument([&] { view->load(url); });
  }
  void awaitDocument(const std::function<void()>& begin) {
    const int before = documents;
    begin();
    runUntil([&] { return documents > before && !webkit_web_view_is_loading(view->view()); });
  }
  /// What the native side answers, as a text.
  std::string ask(const std::string& message) {
    return run("return String(await webkit.messageHandlers.velmorDesktop.postMessage(" + message +
               ").catch(String))");
  }
  std::string run(const std::string& script) { return inPage(view->widget(), script); }

  std::unique_ptr<PageView> view;
  std::vector<std::string> messages;
  std::vector<std::string> statuses;
  int documents = 0;
  int crashes = 0;
};

}  // namespace

TEST_F(View, OnlyTheTopPageOfItsOriginReachesTheNativeSide) {
  open("capacitor://localhost/");
  const std::string heard = R"(
    const told = new Promise((done) => addEventListener("message", (event) => done(event.data)));
    document.body.append(frame);
    return await told;)";
  EXPECT_EQ(run("const frame = document.createElement('iframe'); frame.src = 'other://localhost/intruder';" +
                heard),
            "refused,refused,refused");
  EXPECT_EQ(run("const frame = document.createElement('iframe'); frame.sandbox = 'allow-scripts';"
                "frame.src = 'capacitor://localhost/intruder';" +
                heard),
            "refused,refused,refused");
  EXPECT_TRUE(messages.empty());

  EXPECT_EQ(ask("'mine'"), "null");
  EXPECT_EQ(messages, (std::vector<std::string>{"capacitor://localhost/\n\"mine\""}));

  open("other://localhost/intruder");
  EXPECT_EQ(run("return typeof window.webkit"), "undefined");
  EXPECT_EQ(messages.size(), 1U);
}

TEST_F(View, RunsNoScriptOfAPdf) {
  const ParentWindow parent;  // Nothing is drawn unseen.
  adw_window_set_content(ADW_WINDOW(parent.window().get()), view->widget());
  view->setScripts({});  // As after each change of the appearance.
  const PdfViewer viewer(view->view());
  open("capacitor://localhost/pdf");
  EXPECT_FALSE(viewer.isTakenOver());
}

TEST_F(View, KeepsThePageWhenTheNextOneIsRefused) {
  open("capacitor://localhost/");
  run("window.mark = 'kept'");
  view->load("capacitor://localhost/refused");
  runUntil([&] { return !webkit_web_view_is_loading(view->view()); });
  EXPECT_EQ(run("return window.mark + location.pathname"), "kept/");
  EXPECT_EQ(view->url(), "capacitor://localhost/");
}

TEST_F(View, GoesBackToAPageThatStartsAnew) {
  open("capacitor://localhost/first");
  run("window.mark = 'old'");
  open("capacitor://localhost/second");
  awaitDocument([&] { webkit_web_view_go_back(view->view()); });
  EXPECT_EQ(run("return window.mark + location.pathname"), "undefined/first");
}

TEST_F(View, AnswersADocumentThatWritesItselfAnew) {
  open("capacitor://localhost/");
  run("document.open(); document.write('<title>anew</title>'); document.close()");
  EXPECT_EQ(ask("'mine'"), "null");
  EXPECT_EQ(messages.size(), 1U);
}

TEST_F(View, HearsWhatIsNewInTheStatusLines) {
  open("capacitor://localhost/");
  const auto focus = [&](const char* has) {
    inPage(view->widget(),
           std::string("document.hasFocus = () => ") + has + "; dispatchEvent(new Event('focus'))",
           "velmor-desktop");
  };
  focus("true");
  run(R"(
    document.body.innerHTML = `<p id="line" role="status"></p><p id="off" role="status" aria-live="off"></p>
      <p id="plain"></p><div id="part" hidden><p id="within" role="status"></p></div>`;
    await 0;
    window.write = async (id, text) => {
      document.getElementById(id).textContent = text;
      await 0;
    };
    await write("line", "Not saved.");
    await write("line", "Not saved.");
    for (const other of ["off", "plain", "within"]) await write(other, "Search 2 of 3");
    await write("line", "");
    await write("line", "Not saved.");
    await write("within", "Ready.");
    document.getElementById("part").hidden = false;
    await write("line", "Saved.");)");
  focus("false");
  run("await write('line', 'Waits for you.'); await write('line', 'Ended.')");
  focus("true");
  runUntil([&] { return !statuses.empty() && statuses.back() == "Ended."; });
  EXPECT_EQ(statuses, (std::vector<std::string>{"Not saved.", "Not saved.", "Ready.", "Saved.", "Ended."}));
}

TEST_F(View, LeavesNoRoomForEndlessMessages) {
  open("capacitor://localhost/");
  EXPECT_EQ(ask("'x'.repeat(26 << 20)"), "Error: Unauthorized native request");
  EXPECT_TRUE(messages.empty());
}

TEST_F(View, KeepsTheFocusBehindTheLastFieldOfAPage) {
  const auto window = Ref<GtkWidget>::keep(gtk_window_new());
  GtkWidget* page = GTK_WIDGET(view->view());
  gtk_window_set_child(GTK_WINDOW(window.get()), page);
  gtk_window_present(GTK_WINDOW(window.get()));
  gtk_widget_grab_focus(page);
  gtk_widget_child_focus(window.get(), GTK_DIR_TAB_FORWARD);
  EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window.get())), page);
  gtk_window_destroy(GTK_WINDOW(window.get()));
}

TEST_F(View, LeavesTheTabKeyToThePage) {
  const auto window = Ref<GtkWidget>::keep(gtk_window_new());
  GtkWidget* page = GTK_WIDGET(view->view());
  GtkWidget* beside = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_append(GTK_BOX(beside), gtk_button_new());
  gtk_box_append(GTK_BOX(beside), page);
  gtk_window_set_child(GTK_WINDOW(window.get()), beside);
  gtk_window_present(GTK_WINDOW(window.get()));
  gtk_widget_grab_focus(page);
  // What the library's text field, which sees each key first, makes of a Tab.
  GtkWidget* keys = gtk_widget_get_first_child(page);
  while (keys && !GTK_IS_TEXT_VIEW(keys)) keys = gtk_widget_get_next_sibling(keys);
  ASSERT_NE(keys, nullptr);
  g_signal_emit_by_name(keys, "move-focus", GTK_DIR_TAB_FORWARD);
  EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window.get())), page);
  gtk_window_destroy(GTK_WINDOW(window.get()));
}

TEST_F(View, SavesNoFiles) {
  open("capacitor://localhost/");
  const auto download =
      Ref<WebKitDownload>::adopt(webkit_web_view_download_uri(view->view(), "capacitor://localhost/file"));
  int failure = 0;
  connect<void(WebKitDownload*, GError*)>(download.get(), "failed",
                                          [&](auto*, GError* error) { failure = error->code; });
  runUntil([&] { return failure != 0; });
  EXPECT_EQ(failure, WEBKIT_DOWNLOAD_ERROR_CANCELLED_BY_USER);
}

TEST_F(View, ReportsThatThePageDiedAndRevivesWithTheNextLoad) {
  open("capacitor://localhost/");
  webkit_web_view_terminate_web_process(view->view());
  runUntil([&] { return crashes == 1; });
  open("capacitor://localhost/");
  EXPECT_EQ(run("return document.title"), "page");
}
