/*
 * Opens the sign-in sheet, waits for its one answer and cleans up after it. The view resolves the
 * answer with a session, while closing the sheet or `cancel` fails it; `present` then goes on. The
 * presenter holds the sheet only weakly, since the waiting `present` owns it.
 */
#include "auth/authentication_presenter.h"

#include <utility>

#include "auth/authentication_view.h"
#include "core/auth_failure.h"
#include "core/completion.h"
#include "core/desktop_failure.h"
#include "desktop/bring_to_front.h"
#include "desktop/notice.h"
#include "desktop/sheet.h"

namespace velmor {

/// One sheet with the answer that its own caller waits for, so that none can answer another's.
struct NativeAuthenticationPresenter::Presentation {
  Presentation(SignInServices& services, const Ref<GtkWindow>& over, const std::string& mode)
      : view(services, mode, [answer = answer](const auto& session) { answer.resolve(session); }),
        sheet({.parent = over,
               .title = "Velmor.Law account",
               .content = Ref<GtkWidget>::keep(view.widget()),
               .width = 512,
               .height = 732},
              [this] { cancel(); }) {}

  void cancel() const { answer.fail(DesktopFailure::cancelled()); }
  Task<NativeSessionSnapshot> result() const { co_return co_await answer.wait(); }

  // Stays the first member: the view's callback copies it during construction.
  const Completion<NativeSessionSnapshot> answer;
  DesktopAuthenticationView view;
  Sheet sheet;
};

Task<NativeSessionSnapshot> NativeAuthenticationPresenter::present(Ref<GtkWindow> over, std::string mode) {
  // Asked before the check for an open sheet, because another may open during this wait. From that
  // check to `current_` nothing is awaited.
  const bool isKeptElsewhere = mode == "changePassword" && !co_await services_.hasPassword();
  // It may stand over another window, where nobody would look for it.
  if (isOpen()) bringToFront(current_.lock()->sheet.window());
  if (!over || isOpen()) throw NativeAuthFailure::busy();
  if (isKeptElsewhere) {
    showNotice(over.get(), "Your password belongs to Google or Apple.",
               "You signed in with one of them. Change your password there.");
    throw DesktopFailure::cancelled();
  }
  auto presentation = std::make_shared<Presentation>(services_, over, mode);
  current_ = presentation;
  const auto session = co_await outcome(presentation->result());
  presentation->cancel();  // Whatever has ended it: from now on it counts as closed.
  // Comes after `cancel`, so `isOpen` is already false for whatever this calls.
  followSession_();
  // Read while the view still exists; the sheet then goes before the notice appears.
  const bool changedPassword = session.succeeded() && presentation->view.changesPassword();
  presentation.reset();
  if (changedPassword) showNotice(over.get(), "Your password has been changed.", "");
  co_return session.value();
}

bool NativeAuthenticationPresenter::isOpen() const {
  const auto open = current_.lock();
  // A sheet with a settled answer counts as closed, even while it still exists.
  return open && !open->answer.settled();
}

void NativeAuthenticationPresenter::cancel() {
  if (const auto open = current_.lock()) open->cancel();
}

}  // namespace velmor
