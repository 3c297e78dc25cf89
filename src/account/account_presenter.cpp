#include "account/account_presenter.h"

#include <utility>

#include "core/run_queue.h"

namespace velmor {

bool NativeAccountPresenter::present(const std::optional<std::string>& section, const Ref<GtkWindow>& over,
                                     const NativeAccountModel::Authorization& session) {
  const auto found = accountSectionNamed(section.value_or(""));
  if (!found || !over || !with_.account.fence.isCurrent(session)) return false;
  // It may stand over another window, and somebody may be saving there.
  if (view_) view_->bringToFront();
  if (view_ || hasSheet(over.get())) return false;
  view_ = std::make_shared<NativeAccountView>(over, session, *found, with_, [this] { close(); });
  return true;
}

void NativeAccountPresenter::close() {
  // Later, because the window itself may have asked.
  post([view = std::exchange(view_, nullptr)] {});
}

}  // namespace velmor
