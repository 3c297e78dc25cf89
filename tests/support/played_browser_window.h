#pragma once

#include <string>
#include <utility>
#include <vector>

#include "browser/scc_workflow_window.h"

namespace velmor::test {

/// The research browser's window, as a list of what a person would have seen.
class PlayedBrowserWindow : public SCCWorkflowWindow {
 public:
  void show(const OfflineAccount&, bool activate) override { isInFront = isInFront || activate; }
  std::function<void()> returnToMainWindow() override {
    return [this, before = isInFront] { isInFront = before; };
  }
  void say(std::string text) override { said.push_back(std::move(text)); }
  void sayOf(const std::string&, std::string text) override { say(std::move(text)); }
  void showActivity(std::string title) override { activity = std::move(title); }
  void offerCancelDownload(std::function<void()> cancel) override { cancelDownload = std::move(cancel); }

  bool isInFront = false;
  std::vector<std::string> said;
  std::string activity;
  std::function<void()> cancelDownload;
};

}  // namespace velmor::test
