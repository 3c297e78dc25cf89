/*
 * Opens a window on the saved research at each request and keeps it under a number of its own
 * until it asks to close.
 */
#include "browser/scc_saved_windows.h"

#include "core/run_queue.h"

namespace velmor {

Task<> SCCSavedWindows::showSavedContent() {
  const auto account = with_.accounts.requireAccount();
  auto saved = co_await with_.vault.run([](OfflineVault& vault) { return vault.list(); });
  with_.accounts.ensureCurrent(account);
  std::erase_if(saved, [](const auto& each) { return each.manifest.resource.kind != "automationCapture"; });
  const int window = ++last_;
  views_[window] = std::make_shared<SCCSavedView>(
      std::make_shared<SCCSavedModel>(std::move(saved), account, with_), [this, window] { close(window); });
}

void SCCSavedWindows::close(int window) {
  // Taking the view out of the map first makes a second request to close the same window do
  // nothing.
  const auto view = views_.extract(window);
  // Later, because the window itself has asked.
  if (view) post([closed = view.mapped()] {});
}

}  // namespace velmor
