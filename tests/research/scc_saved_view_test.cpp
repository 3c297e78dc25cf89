/*
 * Runs the list of saved SCC results against a real vault in a test folder. `saveAll` fills the
 * vault, `open` builds a model from what is stored at that moment, and the tests then press rows
 * as a person would. Opening and removing go on after the press, so `shows` turns the loop until
 * the detail text has arrived. Questions before a removal are caught and answered by the test. The
 * last test puts the model into a window and takes its picture in both colour schemes.
 */
#include "research/scc_saved_view.h"

#include <adwaita.h>

#include "core/completion.h"
#include "core/identifiers.h"
#include "research/capture_record.h"
#include "research/capture_world.h"
#include "support/picture.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

const std::string kParagraph =
    "The learned Judge was right in holding that the plaint discloses no cause of action against the second "
    "respondent. Section 11 of the Code bars what might and ought to have been raised in the former suit. ";

class SccSavedViewTest : public VaultTest {
 protected:
  SccSavedViewTest() { makeStill(); }
  // Previews must close and pending work must end here, while the members they use still exist.
  ~SccSavedViewTest() override {
    files.closePreviews();
    runReady();
  }

  // Stores four things, of which three are listed: the findings of a run, a PDF and the text of a
  // judgment. The checkpoint with the surface "sccJobV2" stays out of the list.
  void saveAll() {
    Json document = findings({"Ramesh Rao", "Industrial Credit Corporation"}, "");
    for (Json& source : document["sources"]) {
      source["headnotes"] = {{"blocks", {{{"text", "Res judicata - Former suit withdrawn - Effect of."}}}}};
      for (Json& paragraph : source["paragraphs"]) paragraph["text"] = kParagraph + kParagraph;
    }
    await(world.store.saveRunCapture({document, "Does a withdrawn suit bar a second one on the same cause?"},
                                     kRun, account()));
    await(world.store.savePDF(folder.write("file", pdfSaying("Judgment")), "Ramesh Rao v. State · PDF",
                              account()));
    await(world.store.saveAutomationCapture({{{"a", 1}}, "SCC execution checkpoint"}, "scc-job-1", "sccJobV2",
                                            account()));
    await(world.store.saveAutomationCapture({{{"text", "Judgment text"}}, "(2019) 4 SCC 12"}, newUuid(), {},
                                            account()));
  }
  // The model gets the list as it is now, so a test that has stored more calls this again.
  void open() {
    auto all = await(world.vault.run([](OfflineVault& opened) { return opened.list(); }));
    model = std::make_shared<SCCSavedModel>(std::move(all), account(),
                                            SCCSavedModel::Collaborators{.vault = world.vault,
                                                                         .accounts = accounts,
                                                                         .captures = world.store,
                                                                         .assets = assets,
                                                                         .files = files});
    // Keeps the last question for the test to read. `agrees` is read when the question is asked,
    // so it can change between two removals.
    model->askThrough([this](Question question) -> Task<bool> {
      asked = std::move(question);
      co_return agrees;
    });
  }
  /// The button of the item with this title.
  Row rowOf(const std::string& title, std::size_t at) const {
    for (const Row& item : model->list().rows) {
      if (item.rows[0].text == title) return at == 0 ? item.rows[0] : item.rows[1].rows[1];
    }
    throw std::runtime_error("not listed: " + title);
  }
  void press(const std::string& title) const { rowOf(title, 0).onPress(); }
  void remove(const std::string& title) const {
    rowOf(title, 1).onPress();
    runReady();  // The answer comes before anything else is pressed.
  }
  void shows(const std::string& text) const {
    runUntil([&] { return model->detail().find(text) != std::string::npos; });
  }
  // Counts every top-level window of GTK in this process, which is how a preview is noticed.
  static guint windows() { return g_list_model_get_n_items(gtk_window_get_toplevels()); }

  // The members below take their vault, store and transit folder from `world`, so it has to be
  // built first.
  CaptureWorld world{folder.path(), accounts};
  AssetOpener assets{world.vault, accounts};
  DesktopFiles files{{.accounts = accounts, .transitFolder = world.transit, .openOutside = [](const auto&) {
                        return true;
                      }}};
  std::shared_ptr<SCCSavedModel> model;
  Question asked;
  bool agrees = true;
};

}  // namespace

TEST_F(SccSavedViewTest, ListsOpensPreviewsAndRemoves) {
  saveAll();
  open();
  ASSERT_EQ(model->resources().size(), 3U);
  EXPECT_EQ(model->detail(), "Choose a saved result or PDF.");
  press("(2019) 4 SCC 12");
  shows("(2019) 4 SCC 12\n\nJudgment text");

  press("Ramesh Rao v. State · PDF");
  runUntil([] { return windows() == 1; });
  // A PDF opens in a window of its own and leaves the detail text alone.
  EXPECT_EQ(model->detail(), "(2019) 4 SCC 12\n\nJudgment text");
  files.closePreviews();

  bool couldWait = false;
  // Remembers whether the first row was disabled at any change, since it is enabled again by the
  // time the removal is over.
  model->onChange([&] { couldWait |= !model->list().rows[0].enabled; });
  remove("(2019) 4 SCC 12");
  shows("Removed from this computer.");
  EXPECT_TRUE(couldWait);
  EXPECT_EQ(model->resources().size(), 2U);
  // A new model reads the vault again, so the removal was stored and not just taken off the list.
  open();
  EXPECT_EQ(model->resources().size(), 2U);
}

TEST_F(SccSavedViewTest, RemovesNothingUnasked) {
  saveAll();
  open();
  const std::string question = "Does a withdrawn suit bar a second one on the same cause?";
  // A refusal must leave the list and the detail text as they were.
  agrees = false;
  remove(question);
  EXPECT_NE(asked.text.find("costs credits"), std::string::npos);
  EXPECT_EQ(asked.text.find("judgements saved with it"), std::string::npos);
  EXPECT_EQ(model->resources().size(), 3U);
  EXPECT_EQ(model->detail(), "Choose a saved result or PDF.");

  agrees = true;
  // A second reference, from a case, holds on to the findings. The removal then says that they
  // stay, and they can still be opened.
  await(world.vault.run(
      [&](OfflineVault& opened) { opened.addReference("case:1", captures::findingsOf(kRun), account()); }));
  remove(question);
  shows("This stays on this computer");
  press(question);
  shows("¶ 14");

  // Once a judgement is attached to the findings, the question has to mention it as well.
  await(world.attach(judgment("Ramesh Rao", pdfSaying("Judgment"))));
  open();
  remove("appeal");
  EXPECT_NE(asked.text.find("judgements saved with it"), std::string::npos);
}

TEST_F(SccSavedViewTest, AsksOnceForADoubleClick) {
  saveAll();
  open();
  Completion<bool> answer;
  int questions = 0;
  model->askThrough([&](Question) -> Task<bool> {
    ++questions;
    co_return co_await answer.wait();
  });
  remove("(2019) 4 SCC 12");
  // The first question is still open, so this press asks nothing.
  remove("(2019) 4 SCC 12");
  EXPECT_EQ(questions, 1);
  answer.resolve(false);
  runReady();
  // After the answer a new press asks again; a finished question does not block the next.
  remove("(2019) 4 SCC 12");
  EXPECT_EQ(questions, 2);
}

TEST_F(SccSavedViewTest, TellsAListOfResultsFromAJudgement) {
  // The empty surface stands for a judgment, whose line shows the time alone. The two others put a
  // word before it.
  for (const auto& surface :
       {std::optional<std::string>(captures::kResultsSurface), {captures::kNotFoundSurface}, {}}) {
    await(
        world.store.saveAutomationCapture({{{"text", "a"}}, "rent arrears"}, newUuid(), surface, account()));
  }
  open();
  std::set<std::string> told;
  for (const Row& item : model->list().rows) told.insert(item.rows[1].rows[0].text);
  // One time serves for all three items, which were saved in a row.
  const auto time = Formats().dateAndTime(model->resources()[0].savedAt);
  EXPECT_EQ(told, (std::set<std::string>{time, "Results · " + time, "Not found · " + time}));
}

TEST_F(SccSavedViewTest, NamesWhatHasABlankTitle) {
  // A title of spaces counts as none, so the list and the detail both fall back to "SCC capture".
  await(world.store.saveAutomationCapture({{{"text", "Judgment text"}}, " "}, newUuid(), {}, account()));
  open();
  press("SCC capture");
  shows("SCC capture\n\nJudgment text");
}

TEST_F(SccSavedViewTest, LetsTheLatestPressWin) {
  saveAll();
  open();
  const std::string run = "Does a withdrawn suit bar a second one on the same cause?";
  press(run);
  // Pressed before the first item has been shown, so the later press has to win, whichever is read
  // first.
  press("(2019) 4 SCC 12");
  shows("Judgment text");
  press(run);
  // The item is being opened when it is removed. Its text must not replace the message of the
  // removal.
  remove(run);
  shows("Removed from this computer.");
  remove("(2019) 4 SCC 12");
  // The second removal may still be running. Both have to finish: one item stays listed and one
  // preview is open.
  press("Ramesh Rao v. State · PDF");
  runUntil([&] { return model->resources().size() == 1 && windows() == 1; });
  EXPECT_EQ(model->detail(), "Removed from this computer.");
}

TEST_F(SccSavedViewTest, SaysWhatWentWrong) {
  saveAll();
  open();
  // Takes the reference away behind the model's back, so its list names something that the vault
  // no longer gives. The removal fails with a message and the list stays at three.
  await(world.vault.run([&](OfflineVault& opened) {
    opened.removeReference(captures::kReference, captures::findingsOf(kRun), account());
  }));
  remove("Does a withdrawn suit bar a second one on the same cause?");
  shows("This content is not saved on this device.");
  EXPECT_EQ(model->resources().size(), 3U);
  // The model keeps the account it was opened with, so after another one signs in a press reports
  // the change and shows nothing.
  signIn("bob");
  for (const auto* title : {"(2019) 4 SCC 12", "Ramesh Rao v. State · PDF"}) {
    press("Does a withdrawn suit bar a second one on the same cause?");
    press(title);
    shows("The account changed while this operation was running.");
  }
}

TEST_F(SccSavedViewTest, ShowsResearchInBothAppearances) {
  saveAll();
  for (const auto& [look, scheme] :
       {std::pair("light", ADW_COLOR_SCHEME_FORCE_LIGHT), std::pair("dark", ADW_COLOR_SCHEME_FORCE_DARK)}) {
    // Must precede the style manager. Calling it again in the second round does nothing.
    adw_init();
    adw_style_manager_set_color_scheme(adw_style_manager_get_default(), scheme);
    open();
    bool closed = false;
    const SCCSavedView view(model, [&] { closed = true; });
    press("Does a withdrawn suit bar a second one on the same cause?");
    shows("¶ 14");
    savePicture(view.window(), std::string("research-saved-") + look);
    // Closing has to call the view's callback at once, as the loop is not run before the check.
    gtk_window_close(view.window());
    EXPECT_TRUE(closed);
  }
}
