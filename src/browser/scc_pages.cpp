#include "browser/scc_pages.h"

#include <utility>

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"

namespace velmor {
namespace {

constexpr std::chrono::milliseconds kBetweenLooks{250};
constexpr int kMostPages = 20;

void collect(const Json& reply, std::vector<std::string>& warnings) {
  const auto found = reply.find("warnings");
  if (found == reply.end() || !found->is_array()) return;
  std::vector<std::string> added;
  for (const auto& warning : *found) {
    if (!warning.is_string()) return;
    added.push_back(warning.get<std::string>());
  }
  warnings.insert(warnings.end(), added.begin(), added.end());
}

/// Sites note behind "#" which judgement stands beside the list.
std::string_view pageOf(std::string_view address) { return address.substr(0, address.find('#')); }

}  // namespace

void SCCPages::ensureCurrent(const SCCHolder& holder) const {
  accounts_.ensureCurrent(holder.account);
  if (holder.id && !state_.isHeldBy(*holder.id)) throw DesktopFailure::cancelled();
}

Task<> SCCPages::until(std::function<bool()> holds, SCCHolder holder, Clock::Duration limit) {
  const auto deadline = clock_.now() + limit;
  while (true) {
    ensureCurrent(holder);
    if (holds()) co_return;
    if (clock_.now() >= deadline) throw DesktopFailure::timeout();
    co_await clock_.sleep(kBetweenLooks);
  }
}

Task<Json> SCCPages::send(std::string command, Json payload, SCCHolder holder) {
  ensureCurrent(holder);
  const auto tab = state_.tabs.active();
  if (holder.id && tab && tab->isLoading()) {
    co_await until([&] { return tab == state_.tabs.active() && !tab->isLoading(); }, holder);
  }
  const auto address = tab ? tab->address() : std::nullopt;
  if (!DesktopPolicy::isResearchSiteURL(address) || tab->isLoading()) {
    throw DesktopFailure::manual("Wait for SCC to finish loading, then retry.");
  }

  const Sent sent{tab, address->text(), command, state_.tabs.popupCount()};
  payload["type"] = std::move(command);
  Json reply;
  try {
    reply = co_await tab->call(std::move(payload));
    ensureReplyPage(sent);
  } catch (const DesktopFailure& failure) {
    traceFailure(sent.command, std::current_exception());
    ensureCurrent(holder);
    // Nobody has cancelled the run: the site moved on by itself, as where it signs somebody out.
    const bool hasMoved = failure.kind() == DesktopFailure::Kind::cancelled && state_.isHeldByRun();
    if (hasMoved) throw DesktopFailure::timeout();
    throw;
  }
  ensureCurrent(holder);
  if (!reply.is_object()) throw DesktopFailure::unsupported();
  collect(reply, warnings_);
  co_return reply;
}

Task<Json> SCCPages::sendAcross(std::string command, Json payload, SCCHolder holder) {
  payload["pressed"] = Json::array();
  for (int page = 0; page < kMostPages; ++page) {
    auto reply = co_await send(command, payload, holder);
    if (!reply.contains("pressed")) co_return reply;
    payload["pressed"] = reply["pressed"];
    co_await clock_.sleep(kBetweenLooks);
  }
  throw DesktopFailure::timeout();
}

Task<> SCCPages::navigate(std::string path, SCCHolder holder) {
  ensureCurrent(holder);
  const auto tab = state_.tabs.active();
  if (!tab) throw DesktopFailure::unsupported();
  tab->load(scc_pages::addressOf(path));
  co_await until([&] { return !tab->isLoading() && (isAt(tab, path) || tab->hasFailed()); }, holder);
  if (tab->hasFailed()) throw DesktopFailure::timeout();
}

bool SCCPages::isResultsPageReady() const {
  const auto tab = state_.tabs.active();
  return isAt(tab, scc_pages::kResults) && !tab->isLoading();
}

/// A reply counts only where the command may have led: the person can click meanwhile, and the site can move
/// on by itself.
void SCCPages::ensureReplyPage(const Sent& sent) const {
  const auto address = sent.tab->address();
  const auto shown = state_.tabs.active();
  const bool isThere = DesktopPolicy::isResearchSiteURL(address) && state_.tabs.has(sent.tab) &&
                       (pageOf(address->text()) == pageOf(sent.url) || mayMoveTo(*address, sent.command));
  const bool isShown =
      shown == sent.tab || (state_.tabs.popupCount() > sent.popupCount && mayOpen(shown, sent.command));
  if (!isThere || !isShown) throw DesktopFailure::cancelled();
}

bool SCCPages::mayMoveTo(const Url& address, const std::string& command) const {
  const auto path = address.path().value_or("");
  // A PDF can have any address.
  if (command == "SCC_TRIGGER_PDF") return state_.awaitsPDF();
  if (command == "SCC_OPEN_STORED_SOURCE" && path == scc_pages::kJudgement) return true;
  // Sites note in the address what narrows and orders the results, and which judgement is on screen.
  const bool isOfResults = command == "SCC_RUN_KEYWORD_SEARCH" || command == "SCC_SEARCH_WITHIN_RESULTS" ||
                           command == "SCC_APPLY_FACETS" || command == "SCC_APPLY_SORT" ||
                           command == "SCC_LOAD_MORE_RESULTS" || command == "SCC_EXTRACT_RESULTS" ||
                           command == "SCC_READ_EXECUTION_PROGRESS" || command == "SCC_OPEN_STORED_SOURCE";
  if (isOfResults) return path == scc_pages::kResults;
  // The form can stand outside the members' pages, and ask for the password on a page after that for the
  // name.
  return command == "SCC_LOGIN" || (command == "SCC_CLOSE_PREVIOUS_SESSION" && path.starts_with("/Members"));
}

bool SCCPages::mayOpen(const SCCTabs::Tab& popup, const std::string& command) const {
  const auto address = popup ? popup->address() : std::nullopt;
  const bool isBlank = !address || address->text() == "about:blank";
  if (command == "SCC_FIND_BY_CITATION") return isBlank || isAt(popup, scc_pages::kJudgement);
  return command == "SCC_TRIGGER_PDF" && state_.awaitsPDF() &&
         (isBlank || isAt(popup, scc_pages::kJudgement) || isAt(popup, scc_pages::kPrintView));
}

}  // namespace velmor
