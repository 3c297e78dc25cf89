#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "content/asset_opener.h"
#include "content/desktop_files.h"
#include "core/formats.h"
#include "core/ongoing.h"
#include "core/spawn.h"
#include "desktop/question.h"
#include "desktop/row.h"
#include "research/scc_capture_store.h"

namespace velmor {

/// What a window shows of the research that an account has saved. Every outcome becomes its `detail`, but a
/// PDF opens in a window of its own. The latest press counts: a slower earlier one changes that text no more.
/// Needs no display.
class SCCSavedModel : public std::enable_shared_from_this<SCCSavedModel> {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    SCCCaptureStore& captures;
    const AssetOpener& assets;
    DesktopFiles& files;
  };

  /// Lists the captures in the order given, but not what runs keep about themselves.
  SCCSavedModel(std::vector<SavedResource> captures, OfflineAccount account, const Collaborators& with);

  /// Called after each change that no press of a row has made at once.
  void onChange(std::function<void()> changed) { changed_ = std::move(changed); }
  /// By whom the person is asked before anything is removed. Without one, nothing is.
  void askThrough(AsyncFunction<bool(Question)> ask) { ask_ = std::move(ask); }

  const std::vector<SavedResource>& resources() const { return resources_; }
  const std::string& detail() const { return detail_; }

  void open(const SavedResource& capture);
  /// Once the person is sure, it goes on when the window closes.
  void remove(const SavedResource& capture);

  /// The captures, each with its buttons.
  Row list();

 private:
  Row rowOf(const SavedResource& capture);
  Task<> opening(SavedResource capture);
  Task<std::string> textOf(SavedResource capture);
  Task<> preview(SavedResource capture);
  Task<> removing(ContentResource capture);
  Task<std::string> release(ContentResource capture);
  void show(std::string detail);

  const OfflineAccount account_;
  const Collaborators with_;
  const Formats formats_;
  std::vector<SavedResource> resources_;
  std::string detail_ = "Choose a saved result or PDF.";
  std::function<void()> changed_ = [] {};
  AsyncFunction<bool(Question)> ask_ = [](Question) -> Task<bool> { co_return false; };
  Ongoing asking_;
  std::set<std::string> leaving_;  // by storage key
  int lastPress_ = 0;
  Held<> opening_;
};

}  // namespace velmor
