#include "browser/scc_controls.h"

#include <utility>

#include "core/run_queue.h"

namespace velmor {

SCCControls::SCCControls(const Collaborators& with)
    : with_(with),
      research_(with.workflow, with.site, with.saved.captures),
      pdfSaving_(with.workflow, with.saved.captures, with.transitFolder),
      saved_(with.saved),
      actions_(actions()) {}

SCCToolbarActions SCCControls::actions() {
  auto& state = with_.workflow.state;
  auto& tabs = state.tabs;
  return {
      .go =
          [this, &state, &tabs](bool back) {
            if (state.isHeld()) return refuse();
            if (tabs.active()) tabs.active()->go(back);
          },
      .cancel = [this] { with_.operations.cancel(true); },
      .selectTab =
          [this, &tabs](const auto& tab) {
            if (isFree()) tabs.activate(tab);
          },
      .closeTab = [this] { closeTab(); },
      .type = [this](const auto& text) { with_.stage.change([&](auto& texts) { texts.input = text; }); },
      .search =
          [this] {
            start([this, query = with_.stage.texts().input](OfflineAccount account) -> Task<> {
              co_await research_.search(query, options_, account);
            });
          },
      .showOptions =
          [this] {
            if (sheet_) return;
            start([this](OfflineAccount account) -> Task<> { co_await showOptions(account); });
          },
      .findCitation =
          [this] {
            start([this, citation = with_.stage.texts().input](OfflineAccount account) -> Task<> {
              co_await research_.findCitation(citation, account);
            });
          },
      .savePDF =
          [this] { start([this](OfflineAccount account) -> Task<> { co_await pdfSaving_.save(account); }); },
      .showSavedContent = [this] { showSavedContent(); },
      .skipSearch = with_.skipSearch,
      .showQueue = with_.showQueue,
      .showWorkspace = with_.showMainWindow};
}

void SCCControls::start(AsyncFunction<void(OfflineAccount account)> work) {
  if (!with_.stage.account()) return;
  with_.stage.personAsks();
  with_.site.signIn.personAsks();
  if (!isFree()) return;
  with_.operations.start(
      [work = std::move(work), account = *with_.stage.account()]() -> Task<> { co_await work(account); });
}

bool SCCControls::isFree() {
  const bool isBusy = with_.workflow.state.isBusy();
  if (isBusy) refuse();
  return !isBusy;
}

/// Beside what the window says of the work: it may tell the person what to do for it.
void SCCControls::refuse() {
  with_.stage.change([](auto& texts) {
    if (!texts.status.starts_with(kBrowserBusy)) texts.status = kBrowserBusy + (" " + texts.status);
  });
}

void SCCControls::closeTab() {
  if (!isFree()) return;
  auto& tabs = with_.workflow.state.tabs;
  tabs.close(tabs.active());
  if (tabs.all().empty()) with_.reset();
}

void SCCControls::showSavedContent() {
  spawn([this]() -> Task<> {
    const auto shown = co_await outcome(saved_.showSavedContent());
    co_await stopIfCancelled();
    if (!shown.succeeded()) with_.stage.say(userText(shown.failure(), OfflineError::locked().text()));
  });
}

Task<> SCCControls::showOptions(OfflineAccount account) {
  const auto status = with_.stage.texts().status;
  const auto facets = co_await research_.facets(account);
  // In place of what was refused meanwhile.
  with_.stage.say(status);
  sheet_ = std::make_shared<SCCOptionsSheet>(
      Ref<GtkWindow>::keep(with_.stage.window()->window()), options_, facets,
      [this](Json options, bool now) { apply(std::move(options), now); }, [this] { closeOptions(); });
}

void SCCControls::apply(Json options, bool now) {
  options_ = std::move(options);
  closeOptions();
  if (!now) return;
  start([this, query = with_.stage.texts().input](OfflineAccount account) -> Task<> {
    co_await research_.saveFilteredResults(query, options_, account);
  });
}

void SCCControls::closeOptions() {
  // Later, because the sheet itself may have asked.
  post([closed = std::exchange(sheet_, nullptr)] {});
}

void SCCControls::close() {
  closeOptions();
  saved_.closeAll();
  options_ = Json::object();
}

}  // namespace velmor
