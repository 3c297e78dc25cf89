#pragma once

#include <webkit/webkit.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "browser/scc_script_runtime.h"
#include "browser/scc_tab.h"
#include "core/clock.h"
#include "core/spawn.h"
#include "platform/gobject.h"

namespace velmor {

/// What all tabs of an account have in common, made once for them.
struct SCCTabConfiguration {
  SCCTabConfiguration(Ref<WebKitNetworkSession> accountSession, std::string pageScript);

  Ref<WebKitNetworkSession> session;
  std::string adapter;
  Ref<WebKitWebContext> context;
  Ref<WebKitSettings> settings;
  Ref<WebKitUserContentManager> content;
};

/// A tab with a web view of its own.
class SCCWebTab final : public SCCTab {
 public:
  using Configuration = std::shared_ptr<const SCCTabConfiguration>;

  explicit SCCWebTab(Configuration configuration, Clock& clock = Clock::system());
  ~SCCWebTab() override;
  SCCWebTab(const SCCWebTab&) = delete;

  std::optional<Url> address() const override;
  bool isLoading() const override;
  void load(const std::string& url) override;
  Task<Json> call(Json message) override;
  void stop() override;
  void reload() override;
  void close() override;

  GtkWidget* widget() const { return GTK_WIDGET(view_.get()); }

 private:
  void connectSignals();
  template <class Signature>
  void on(gpointer object, const char* signal, std::function<Signature> handler) {
    connections_.push_back(connectWhile<Signature>(object, signal, std::move(handler)));
  }
  void loadBegins();
  Task<> endStandstill();
  void processDied();

  const Configuration configuration_;
  Clock& clock_;
  const Ref<WebKitWebView> view_;
  SCCScriptRuntime scripts_;
  std::vector<std::unique_ptr<Connection>> connections_;
  bool closed_ = false;

  /// The library's own word is not enough: after `stop` it may say for ever that it is loading.
  bool givenUp_ = false;
  Clock::Instant lastProgress_;
  Held<> standstill_;
  std::optional<Clock::Instant> lastDeath_;
  Held<> revival_;
};

}  // namespace velmor
