#include "browser/scc_stored_source.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/desktop_failure.h"
#include "research/record_fields.h"

namespace velmor {

SCCStoredSource::SCCStoredSource(Json saved) : record(std::move(saved)) {
  const auto named = optionalText(objectAt(record, "identity"), "key");
  citation = optionalText(record, "citation").value_or("");
  doi = optionalText(record, "doi").value_or("");
  if (citation.empty() || doi.empty() || !named) throw DesktopFailure::unsupported();
  key = *named;
}

std::vector<std::string> SCCStoredSource::documentIDs() const {
  std::set<std::string> others;
  for (const auto& id : textsAt(record, "documentIds")) others.insert(id.get<std::string>());
  others.erase(doi);
  std::vector<std::string> ids{doi};
  ids.insert(ids.end(), others.begin(), others.end());
  return ids;
}

bool SCCStoredSource::isDocument(const std::string& id) const {
  const auto ids = documentIDs();
  return std::ranges::find(ids, id) != ids.end();
}

bool SCCStoredSource::isOpen(const Json& reply) const {
  const auto& identity = objectAt(reply, "identity");
  return optionalFlag(identity, "verified") == true && optionalText(identity, "key") == key;
}

Json SCCStoredSource::expectedSourcePayload(const std::string& id, bool includeJudgment) const {
  return {{"doi", id},
          {"documentId", id},
          {"expectedCitation", citation},
          {"expectedTitle", optionalText(record, "title").value_or("")},
          {"expectedDate", optionalText(record, "date").value_or("")},
          {"expectedKey", key},
          {"includeJudgment", includeJudgment}};
}

}  // namespace velmor
