#pragma once

#include <functional>
#include <memory>

#include "browser/scc_manual_research.h"
#include "browser/scc_operations.h"
#include "browser/scc_options_sheet.h"
#include "browser/scc_pdf_saving.h"
#include "browser/scc_saved_windows.h"
#include "browser/scc_stage.h"
#include "browser/scc_toolbar.h"

namespace velmor {

/// What a person does in the research browser's window, beside what its page offers.
class SCCControls {
 public:
  struct Collaborators {
    SCCWorkflow workflow;
    SCCWorkflows& site;
    SCCStage& stage;
    SCCOperations& operations;
    SCCSavedModel::Collaborators saved;
    /// For PDFs on their way.
    std::filesystem::path transitFolder;
    /// The last tab was closed.
    std::function<void()> reset;
    std::function<void()> skipSearch, showQueue, showMainWindow;
  };
  explicit SCCControls(const Collaborators& with);

  Row rows() const { return sccToolbar(with_.stage.texts(), with_.workflow.state.tabs, actions_); }
  /// Closes the windows that were opened from here, and forgets the options.
  void close();

 private:
  SCCToolbarActions actions();
  /// For work that belongs to the account of the window.
  void start(AsyncFunction<void(OfflineAccount account)> work);
  /// Whether the person may start something. Tells them what keeps it.
  bool isFree();
  void refuse();
  void closeTab();
  void showSavedContent();
  Task<> showOptions(OfflineAccount account);
  void apply(Json options, bool now);
  void closeOptions();

  Collaborators with_;
  SCCManualResearch research_;
  SCCPdfSaving pdfSaving_;
  SCCSavedWindows saved_;
  Json options_ = Json::object();
  std::shared_ptr<SCCOptionsSheet> sheet_;
  SCCToolbarActions actions_;
};

}  // namespace velmor
