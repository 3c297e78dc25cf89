#pragma once

#include <map>
#include <memory>

#include "research/scc_saved_view.h"

namespace velmor {

/// The windows with saved research. Each shows what there was when it opened.
class SCCSavedWindows {
 public:
  explicit SCCSavedWindows(const SCCSavedModel::Collaborators& with) : with_(with) {}

  /// Throws `OfflineError`, also when the account changes meanwhile; then no window opens.
  Task<> showSavedContent();
  void closeAll() { views_.clear(); }

 private:
  void close(int window);

  SCCSavedModel::Collaborators with_;
  std::map<int, std::shared_ptr<SCCSavedView>> views_;
  int last_ = 0;
};

}  // namespace velmor
