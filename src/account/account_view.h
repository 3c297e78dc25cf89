#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "account/account_model.h"
#include "account/account_screen.h"
#include "account/account_section.h"
#include "core/notifications.h"
#include "desktop/bring_to_front.h"
#include "desktop/row_view.h"
#include "desktop/sheet.h"

namespace velmor {

/// The account window of one session, over another window. Changes that still run when it closes go on.
class NativeAccountView {
 public:
  struct Collaborators {
    NativeAccountModel::Collaborators account;
    std::function<bool(const std::string& url)> openOutside;
  };

  /// `close` is told when the window wants to go: the person is done, or the session is over.
  NativeAccountView(const Ref<GtkWindow>& over, const NativeAccountModel::Authorization& owner,
                    NativeAccountSection section, const Collaborators& with, std::function<void()> close);
  ~NativeAccountView();
  NativeAccountView(const NativeAccountView&) = delete;

  void bringToFront() { velmor::bringToFront(sheet_->window()); }

 private:
  Row header();
  Row body();
  std::string title() const;
  NativeAccountSection section() const;

  void open(NativeAccountSection section);
  void back();
  void showSection();
  void reload();
  void redraw();
  void done();
  bool openBilling(const std::string& url);
  void cameBack();
  void observeSession();

  const std::function<void()> close_;
  const std::shared_ptr<NativeAccountModel> model_;
  AccountScreen::Context context_;

  /// The way here from the overview.
  std::vector<NativeAccountSection> path_;
  std::unique_ptr<AccountScreen> screen_;
  /// Another section is to be shown than the screen's.
  bool leaving_ = false;
  /// Somebody went to a page where the plan can be changed.
  bool awaitingBillingReturn_ = false;
  Held<> loading_;

  std::unique_ptr<RowView> header_, body_;
  std::unique_ptr<Sheet> sheet_;
  GtkWidget* scroller_ = nullptr;
  std::vector<Observer> observers_;
};

}  // namespace velmor
