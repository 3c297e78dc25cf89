#pragma once

#include <string>
#include <utility>
#include <vector>

#include "browser/scc_tab.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"

namespace velmor::test {

/// An address of the research site.
inline std::string onSite(const std::string& path) {
  return "https://" + std::string(build::kResearchHost) + path;
}

/// A tab whose pages the test plays. Loads end at once unless `loading` is set afterwards.
class PlayedTab : public SCCTab {
 public:
  PlayedTab() = default;
  explicit PlayedTab(std::string url) : url(std::move(url)) {}

  std::optional<Url> address() const override { return Url::parse(url); }
  bool isLoading() const override { return loading; }
  bool isErrorPage() const override { return isError; }
  bool hasFailed() const override { return failed; }
  std::string title() const override { return name; }
  void load(const std::string& address) override {
    loads.push_back(address);
    url = address;
    failed = false;
  }
  Task<Json> call(Json message) override {
    calls.push_back(message);
    if (closed) throw DesktopFailure::cancelled();
    co_return co_await answer(std::move(message));
  }
  void stop() override { ++stops; }
  void reload() override { ++reloads; }
  void go(bool back) override { steps += back ? -1 : 1; }
  void close() override {
    closed = true;
    url.clear();
  }

  /// Empty for a page that has not come yet.
  std::string url;
  std::string name;
  bool loading = false;
  bool isError = false;
  bool failed = false;
  /// The page's script.
  AsyncFunction<Json(Json)> answer = [](Json) -> Task<Json> { co_return Json::object(); };

  std::vector<std::string> loads;
  std::vector<Json> calls;
  int stops = 0;
  int reloads = 0;
  int steps = 0;
  bool closed = false;
};

}  // namespace velmor::test
