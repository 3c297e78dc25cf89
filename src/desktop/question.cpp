#include "desktop/question.h"

#include <adwaita.h>

#include <optional>

#include "core/completion.h"
#include "desktop/announcement.h"

namespace velmor {
namespace {

constexpr auto kRefuse = "refuse";
constexpr auto kConsent = "consent";

/// Goes with this object.
class Dialog {
 public:
  Dialog(const Ref<GtkWindow>& over, const Question& question)
      : window_(Ref<GtkWindow>::keep(
            GTK_WINDOW(adw_message_dialog_new(over.get(), question.title.c_str(), question.text.c_str())))) {
    auto* dialog = ADW_MESSAGE_DIALOG(window_.get());
    if (!question.refusal.empty()) adw_message_dialog_add_response(dialog, kRefuse, question.refusal.c_str());
    adw_message_dialog_add_response(dialog, kConsent, question.consent.c_str());
    adw_message_dialog_set_response_appearance(
        dialog, kConsent, question.isGrave ? ADW_RESPONSE_DESTRUCTIVE : ADW_RESPONSE_SUGGESTED);
    adw_message_dialog_set_default_response(dialog, question.isGrave ? kRefuse : kConsent);
    adw_message_dialog_set_close_response(dialog, kRefuse);
    gtk_window_set_application(window_.get(), gtk_window_get_application(over.get()));

    response_ = connectWhile<void(AdwMessageDialog*, const char*)>(
        dialog, "response", [answer = answer_](auto*, const char* response) {
          answer.resolve(g_str_equal(response, kConsent) == TRUE);
        });
    // A dialog that goes with the window below gives no response.
    end_ = connectWhile<void(GtkWidget*)>(over.get(), "unrealize",
                                          [answer = answer_](auto*) { answer.resolve(false); });
    // Later versions of GTK have the text read with the title.
    if (gtk_check_version(4, 14, 0)) text_.emplace(GTK_WIDGET(window_.get())).setText(question.text);
    gtk_window_present(window_.get());
  }
  ~Dialog() {
    text_.reset();
    gtk_window_destroy(window_.get());
  }
  Dialog(const Dialog&) = delete;

  auto answer() const { return answer_.wait(); }

 private:
  Completion<bool> answer_;
  Ref<GtkWindow> window_;
  std::optional<Announcement> text_;
  std::unique_ptr<Connection> response_, end_;
};

}  // namespace

Task<bool> ask(Ref<GtkWindow> over, Question question) {
  const Dialog dialog(over, question);
  co_return co_await dialog.answer();
}

}  // namespace velmor
