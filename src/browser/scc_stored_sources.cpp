#include "browser/scc_stored_sources.h"

#include <algorithm>
#include <utility>

#include "browser/scc_site_pages.h"
#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/worker.h"
#include "platform/files.h"
#include "research/facet_paths.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr std::size_t kMostSearches = 8;

struct EndOfHold {
  SCCSignIn& signIn;
  const std::string& id;
  ~EndOfHold() { signIn.releaseRun(id); }
};

/// One saved search leads nowhere without its courts; another may.
std::optional<Json> pathsFor(const Json& constraints, const Json& facets) {
  try {
    return SCCRunPolicy::facetPaths(constraints, objectsAt(facets, "facets"));
  } catch (const SCCExecutionFailure& failure) {
    if (failure.kind() != SCCExecutionFailure::Kind::noMatchingSources) throw;
    return std::nullopt;
  }
}

/// The ids by which the results may have a source. A list can know its cases by their names alone.
std::vector<std::string> idsIn(const Json& items, const SCCStoredSource& source) {
  std::vector<std::string> ids;
  for (const auto& item : items) {
    const auto listed = optionalText(item, "doi");
    const auto id = listed == "" ? source.doi : listed.value_or("");
    if (source.isDocument(id) && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
  }
  return ids;
}

}  // namespace

Task<std::optional<SCCJudgment>> SCCStoredSources::openStoredSource(Json source, std::vector<Json> queries,
                                                                    Json constraints, OfflineAccount account,
                                                                    bool verify) {
  const Lookup lookup{
      SCCStoredSource(std::move(source)), std::move(constraints), verify, {std::move(account), newUuid()}};
  const auto& holder = lookup.holder;
  by_.signIn.hold(holder);
  const EndOfHold release{by_.signIn, *holder.id};
  const auto signedIn = co_await outcome(by_.signIn.ensureSignedIn(holder));
  auto opened = signedIn.succeeded() ? co_await outcome(openSignedIn(lookup, queries)) : signedIn.failure();
  co_await stopIfCancelled();
  // Whoever took the browser away meanwhile has said so there.
  if (with_.state.isHeldBy(*holder.id)) {
    if (verify) with_.window.showActivity({});
    if (!opened.succeeded()) {
      with_.window.say(userText(opened.failure(), DesktopFailure::unsupported().text()));
      // There the person can sign in, or look for it.
      if (!verify || !signedIn.succeeded()) attempt([&] { with_.window.show(holder.account, true); });
    }
  }
  co_return std::move(opened).value().judgment;
}

Task<SCCStoredSources::Opened> SCCStoredSources::openSignedIn(const Lookup& lookup,
                                                              const std::vector<Json>& queries) {
  const auto& holder = lookup.holder;
  with_.window.say(lookup.verify ? "Checking the full judgement on SCC…" : "Opening the saved SCC source…");
  co_return co_await by_.signIn.signedIn<Opened>(
      holder, [&]() -> Task<Opened> { co_return co_await open(lookup, queries); });
}

Task<SCCStoredSources::Opened> SCCStoredSources::open(const Lookup& lookup,
                                                      const std::vector<Json>& queries) {
  if (lookup.verify) {
    with_.window.showActivity(lookup.source.citation);
    if (auto found = co_await openFromResults(lookup)) co_return *std::move(found);
  }
  if (auto found = co_await openByCitation(lookup)) co_return *std::move(found);
  for (std::size_t i = 0; i < std::min(queries.size(), kMostSearches); ++i) {
    if (auto found = co_await findStoredSource(lookup, queries[i])) co_return *std::move(found);
  }
  throw DesktopFailure::manual(
      lookup.verify ? "SCC did not provide a complete, verified judgement for this citation. Your saved "
                      "excerpts are unchanged."
                    : "SCC could not reopen this saved source. Its saved excerpts and headnotes remain "
                      "available on this computer.");
}

/// The results that are on the screen may list the source.
Task<SCCStoredSources::Found> SCCStoredSources::openFromResults(const Lookup& lookup) {
  if (!isAt(with_.state.tabs.active(), scc_pages::kResults)) co_return std::nullopt;
  for (const auto& id : lookup.source.documentIDs()) {
    const auto payload = lookup.source.expectedSourcePayload(id, true);
    const auto reply = co_await outcome(with_.pages.send("SCC_OPEN_STORED_SOURCE", payload, lookup.holder));
    co_await stopIfCancelled();
    with_.pages.ensureCurrent(lookup.holder);
    if (!reply.succeeded() || !lookup.source.isOpen(reply.value())) continue;
    if (auto found = co_await accept(lookup, id, reply.value())) co_return found;
  }
  co_return std::nullopt;
}

Task<SCCStoredSources::Found> SCCStoredSources::openByCitation(const Lookup& lookup) {
  const auto start = with_.state.tabs.active();
  const auto before = with_.state.tabs.all();
  auto found = co_await outcome(readCitation(lookup));
  // Otherwise the person reads there.
  if (lookup.verify) with_.state.tabs.closeWorkflowTabs(start, before);
  co_return std::move(found).value();
}

/// A lookup that fails, for whatever reason, leaves the searches to be tried.
Task<SCCStoredSources::Found> SCCStoredSources::readCitation(const Lookup& lookup) {
  const auto& [source, constraints, verify, holder] = lookup;
  const auto reply = co_await outcome(lookUp(lookup));
  co_await stopIfCancelled();
  with_.pages.ensureCurrent(holder);
  if (!reply.succeeded() || optionalFlag(reply.value(), "found") != true ||
      optionalFlag(objectAt(reply.value(), "sourceIdentity"), "verified") != true) {
    co_return std::nullopt;
  }
  co_return co_await accept(lookup, source.doi, reply.value());
}

Task<Json> SCCStoredSources::lookUp(const Lookup& lookup) {
  const auto& [source, constraints, verify, holder] = lookup;
  if (!co_await by_.citations.find(source.citation, holder)) co_return Json::object();
  const auto payload = source.expectedSourcePayload(source.doi, verify);
  co_return co_await with_.pages.send("SCC_READ_CITATION_RESULT", payload, holder);
}

Task<SCCStoredSources::Found> SCCStoredSources::findStoredSource(const Lookup& lookup, Json request) {
  const auto& [source, constraints, verify, holder] = lookup;
  const auto overview = co_await by_.search.searchOverview(request, holder);
  if (optionalFlag(overview, "noResults") == true) co_return std::nullopt;
  if (!constraints.empty()) {
    auto paths = pathsFor(constraints, co_await by_.search.readFacets(holder));
    if (!paths) co_return std::nullopt;
    request["facetPaths"] = *std::move(paths);
  }
  request.update({{"maxResults", 40}, {"topDocuments", 0}, {"paragraphMode", "none"}});
  const auto results = co_await by_.search.extractResults(request, holder);
  for (const auto& id : idsIn(objectsAt(results, "items"), source)) {
    const auto payload = source.expectedSourcePayload(id, verify);
    const auto reply = co_await with_.pages.send("SCC_OPEN_STORED_SOURCE", payload, holder);
    if (!source.isOpen(reply)) continue;
    if (auto found = co_await accept(lookup, id, reply)) co_return found;
  }
  co_return std::nullopt;
}

/// The source is on the screen.
Task<SCCStoredSources::Found> SCCStoredSources::accept(const Lookup& lookup, const std::string& documentID,
                                                       const Json& reply) {
  if (!lookup.verify) {
    with_.window.say(kViewingSource);
    with_.window.show(lookup.holder.account, true);
    co_return Opened{};
  }
  if (!SCCJudgment::isVerified(lookup.source.record, documentID, reply)) {
    const bool isJudgment = !objectAt(reply, "judgment").is_null();
    g_message("SCC export skipped: %s", isJudgment ? "source mismatch" : "unverified document type");
    co_return std::nullopt;
  }
  co_return Opened{co_await fetch(lookup, documentID, reply)};
}

Task<SCCJudgment> SCCStoredSources::fetch(const Lookup& lookup, const std::string& documentID,
                                          const Json& reply) {
  const auto& [source, constraints, verify, holder] = lookup;
  const auto download = co_await by_.pdf.providerPDF(source.expectedSourcePayload(documentID, true), holder);
  with_.pages.ensureCurrent(holder);
  const auto pdf = co_await onWorker([file = download.file] {
    return std::make_shared<const Bytes>(readFile(file.path(), NativeArtifactPolicy::kMaximumDocumentBytes));
  });
  auto judgment = co_await checkedJudgment({source.record, documentID, reply, pdf, download.pages});
  with_.pages.ensureCurrent(holder);
  if (!judgment) {
    throw DesktopFailure::manual(
        "The SCC download could not be matched to this judgement. No file was added.");
  }
  co_return *std::move(judgment);
}

}  // namespace velmor
