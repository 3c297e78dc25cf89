// Whatever a saved capture holds, a person can read something, and new findings either take over its PDFs or
// are refused as damaged.

#include <algorithm>
#include <cstdlib>

#include "content/share_file_policy.h"
#include "core/offline_error.h"
#include "core/text.h"
#include "research/capture_record.h"
#include "research/scc_saved_presentation.h"

using namespace velmor;

namespace {

/// One PDF for each source that names one.
std::vector<ContentAsset> pdfsOf(const Json::array_t& sources) {
  std::vector<ContentAsset> pdfs;
  for (const Json& source : sources) {
    if (const auto id = optionalText(source, "pdfAsset")) {
      pdfs.push_back({.id = *id, .role = captures::kPdfRole, .mimeType = ShareFilePolicy::kPdf});
    }
  }
  return pdfs;
}

void takeOver(Json earlier, Json findings) {
  const auto pdfs = pdfsOf(captures::sourcesOf(earlier));
  auto& sources = captures::sourcesOf(findings);
  const auto kept = captures::keepPdfs(sources, captures::sourcesOf(earlier), pdfs, "source-1");
  // A PDF that no source names any more would make the capture a damaged one.
  const auto named = pdfsOf(sources);
  if (!kept.empty() && std::ranges::find(named, kept.back().id, &ContentAsset::id) == named.end())
    std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    const Json capture = parseJson({reinterpret_cast<const char*>(data), size});
    if (!isUtf8(SCCSavedPresentation::text(capture, "Title"))) std::abort();
    if (capture.is_object()) takeOver(capture, capture.value("findings", capture));
  } catch (const Json::exception&) {
    return 0;
  } catch (const OfflineError& failure) {
    if (failure.kind() != OfflineError::Kind::corrupted) std::abort();
  }
  return 0;
}
