#pragma once

#include <memory>
#include <optional>
#include <string>

#include "account/account_view.h"

namespace velmor {

/// Opens the account window, one at a time.
class NativeAccountPresenter {
 public:
  explicit NativeAccountPresenter(NativeAccountView::Collaborators with) : with_(std::move(with)) {}

  /// At the section of that name, as a sheet. Whether it opened: not for an unknown section, a session that
  /// is over, or a window that has a sheet already, nor while it is open, when it only comes to the front.
  bool present(const std::optional<std::string>& section, const Ref<GtkWindow>& over,
               const NativeAccountModel::Authorization& session);
  void close();

 private:
  NativeAccountView::Collaborators with_;
  std::shared_ptr<NativeAccountView> view_;
};

}  // namespace velmor
