#pragma once

#include <functional>
#include <string>

#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// What the status line says until the site's page has come.
inline constexpr auto kLoadingSite = "Loading SCC…";
/// And once it is there.
inline constexpr auto kSiteIsReady = "SCC is ready.";
/// Until the person leaves it.
inline constexpr auto kViewingSource = "Viewing the saved SCC source.";

/// The research browser's window as the workflows see it, so that a test can play it.
class SCCWorkflowWindow {
 public:
  virtual ~SCCWorkflowWindow() = default;

  /// Makes sure that there is a window with a tab for this account. With `activate` it comes to the front
  /// unless the person is in another program, or has typed in another window since they asked for the work.
  /// Otherwise one that isn't on the screen is there minimised, or unseen where the desktop can't do that,
  /// and one that is stays where it is. Throws `OfflineError::accountChanged`, and `NativeAuthFailure::busy`
  /// while the site is being disconnected.
  virtual void show(const OfflineAccount& account, bool activate) = 0;

  /// To be asked before a workflow that may bring the window to the front for a while. What it returns hides
  /// the window again and shows the main one, if the person works in it now and did not before. It does
  /// nothing once there is another window.
  virtual std::function<void()> returnToMainWindow() = 0;

  /// The status line.
  virtual void say(std::string text) = 0;
  /// The same for what a search came to. Names its words if the search field says something else by now.
  virtual void sayOf(const std::string& words, std::string text) = 0;
  /// Names what is being worked on, in place of all that was told of a run.
  virtual void showActivity(std::string title) = 0;
  /// Offers "Cancel download" until it is given nothing.
  virtual void offerCancelDownload(std::function<void()> cancel) = 0;
};

}  // namespace velmor
