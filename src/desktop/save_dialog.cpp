#include "desktop/save_dialog.h"

#include "core/completion.h"
#include "core/desktop_failure.h"
#include "core/text.h"

namespace velmor {
namespace {

/// Without this the window would stay when its question is over.
void close(GtkNativeDialog* dialog) {
  gtk_native_dialog_destroy(dialog);
  g_object_unref(dialog);
}

}  // namespace

Task<std::optional<std::filesystem::path>> askWhereToSave(Ref<GtkWindow> parent, std::string name) {
  const Owned<GtkNativeDialog, close> dialog(GTK_NATIVE_DIALOG(gtk_file_chooser_native_new(
      "Save Document", parent.get(), GTK_FILE_CHOOSER_ACTION_SAVE, nullptr, nullptr)));
  auto* chooser = GTK_FILE_CHOOSER(dialog.get());
  name = singleSpaced(name);  // Many blanks would push the true ending out of sight.
  // The dialog would take a tilde for somebody's home folder. A dot hides the file, and terminals run some
  // that begin with one.
  if (name.starts_with('~') || name.starts_with('.')) name.front() = '_';
  gtk_file_chooser_set_current_name(chooser, name.c_str());

  const Completion<int> answer;
  const auto response = connectWhile<void(GtkNativeDialog*, int)>(
      dialog.get(), "response", [answer](auto*, int button) { answer.resolve(button); });
  // It would vanish with its parent without a response.
  const auto end = connectWhile<void(GtkWidget*)>(parent.get(), "unrealize",
                                                  [answer](auto*) { answer.resolve(GTK_RESPONSE_CANCEL); });
  gtk_native_dialog_set_modal(dialog.get(), TRUE);
  gtk_native_dialog_show(dialog.get());
  if (co_await answer.wait() != GTK_RESPONSE_ACCEPT) co_return std::nullopt;

  const auto file = Ref<GFile>::adopt(gtk_file_chooser_get_file(chooser));
  const GText path(file ? g_file_get_path(file.get()) : nullptr);
  if (!path) throw DesktopFailure::manual("Choose a folder on this computer.");
  co_return path.get();
}

}  // namespace velmor
