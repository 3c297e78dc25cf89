#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "browser/scc_tabs.h"
#include "core/clock.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

class SCCPdfRequest;

/// For whoever is refused because somebody else has the browser.
inline constexpr auto kBrowserBusy = "Finish or cancel what SCC is doing before you start something else.";

/// Who takes a step in the research browser: somebody who holds it, or without an id somebody who only looks
/// at a page.
struct SCCHolder {
  OfflineAccount account;
  std::optional<std::string> id;
};

/// What the parts of the research browser know in common. Main loop only.
class SCCBrowserState {
 public:
  explicit SCCBrowserState(SCCTabs all = SCCTabs()) : tabs(std::move(all)) {}

  SCCTabs tabs;

  enum class Kind { run, person };
  /// Lets a research run or a person drive the pages until `release`. Throws `NativeAuthFailure::busy` while
  /// somebody else does.
  void hold(const std::string& holderID, Kind kind);
  /// Does nothing for anybody but the holder.
  void release(const std::string& holderID);
  /// The same, whoever it is.
  void release() { holderID_.reset(); }
  bool isHeld() const { return holderID_.has_value(); }
  bool isHeldBy(const std::string& holderID) const { return holderID_ == holderID; }
  /// Its windows must not come to the front.
  bool isHeldByRun() const { return isHeld() && kind_ == Kind::run; }

  /// The one PDF of a judgement that somebody waits for; null when nobody does.
  const std::shared_ptr<SCCPdfRequest>& pdf() const { return pdf_; }
  void awaitPDF(std::shared_ptr<SCCPdfRequest> request) { pdf_ = std::move(request); }
  /// False when it was given up already.
  bool giveUpPDF(const std::shared_ptr<SCCPdfRequest>& request);
  bool awaitsPDF() const { return pdf_ != nullptr; }

  /// What the site's pages told and asked in a row, and when the last of it was answered. They count
  /// together, because each window that a page opens would begin anew. Only `SCCPageDialogs` sets them.
  int dialogsInARow = 0;
  Clock::Instant latestDialog;

  /// What a person has started in the window, from the click to its end, also before it holds the browser.
  /// Only `SCCOperations` sets it.
  std::optional<std::string> operationID;
  bool isBusy() const { return isHeld() || operationID; }
  /// Meanwhile nobody may open the site. Only `SCCBrowser` sets it.
  bool isDisconnecting = false;

 private:
  std::optional<std::string> holderID_;
  Kind kind_ = Kind::person;
  std::shared_ptr<SCCPdfRequest> pdf_;
};

}  // namespace velmor
