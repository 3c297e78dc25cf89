#include "browser/scc_page_dialogs.h"

#include <string>

#include "core/text.h"
#include "desktop/printing.h"
#include "desktop/question.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestMessage = 1000;
constexpr int kMostLines = 12;
constexpr int kMostInARow = 2;
constexpr std::chrono::seconds kQuiet{3};
constexpr std::chrono::seconds kBetweenAnswers{1};
constexpr std::chrono::milliseconds kBetweenLooks{250};

/// What of a page's text has room on a screen, with the buttons below it.
std::string readable(const char* message) {
  std::string text(firstCharacters(message ? message : "", kLongestMessage));
  int lines = 1;
  for (char& each : text) {
    if (each == '\r' || (each == '\n' && ++lines > kMostLines)) each = ' ';
  }
  return text;
}

/// Lets the page go on; what nobody agreed to is refused.
void answerPage(WebKitScriptDialog* dialog) {
  webkit_script_dialog_close(dialog);
  webkit_script_dialog_unref(dialog);
}

}  // namespace

void SCCPageDialogs::take(WebKitScriptDialog* dialog) {
  const bool wasQuiet = clock_.now() - state_.latestDialog >= kQuiet;
  state_.dialogsInARow = wasQuiet ? 1 : state_.dialogsInARow + 1;
  const Dialog open(webkit_script_dialog_ref(dialog), &answerPage);
  answer_ = spawn([this, open]() -> Task<> {
    co_await answer(open);
    state_.latestDialog = clock_.now();
  });
}

void SCCPageDialogs::refuse() {
  if (answer_.runs()) state_.latestDialog = clock_.now();
  answer_.cancel();
}

void SCCPageDialogs::closePrinting() const {
  if (window()) closePrintDialogs(window());
}

void SCCPageDialogs::closePrintingIfLeft() const {
  if (isLeft()) closePrinting();
}

bool SCCPageDialogs::awaitPerson() const { return answer_.runs() && state_.dialogsInARow <= kMostInARow; }

/// None while another tab is shown.
GtkWindow* SCCPageDialogs::window() const {
  auto* root = gtk_widget_get_root(page_);
  return root && GTK_IS_WINDOW(root) ? GTK_WINDOW(root) : nullptr;
}

bool SCCPageDialogs::mayWait() const {
  return !state_.isHeld() && window() && gtk_widget_get_visible(GTK_WIDGET(window()));
}

Task<> SCCPageDialogs::answer(Dialog dialog) {
  const auto type = webkit_script_dialog_get_dialog_type(dialog.get());
  const bool isAlert = type == WEBKIT_SCRIPT_DIALOG_ALERT;
  if (state_.dialogsInARow > kMostInARow) co_return co_await clock_.sleep(kBetweenAnswers);
  if (!isAlert && type != WEBKIT_SCRIPT_DIALOG_CONFIRM) co_return;
  // A question that simply appeared would take the person's typing in another window for its answer.
  while (!window() || !isWatched_()) {
    if (!mayWait()) co_return;
    co_await clock_.sleep(kBetweenLooks);
  }

  const Part<> watch([this]() -> Task<> { co_await refuseOnceLeft(); });
  const bool agreed = co_await ask(Ref<GtkWindow>::keep(window()),
                                   {.text = readable(webkit_script_dialog_get_message(dialog.get())),
                                    .refusal = isAlert ? "" : "Cancel",
                                    .consent = isAlert ? "OK" : "Continue",
                                    .isGrave = false});
  if (!isAlert) webkit_script_dialog_confirm_set_confirmed(dialog.get(), agreed);
}

/// The person may go away, and work may begin, while the question is open.
Task<> SCCPageDialogs::refuseOnceLeft() {
  do {
    co_await clock_.sleep(kBetweenAnswers);
  } while (!isLeft());
  refuse();
}

}  // namespace velmor
