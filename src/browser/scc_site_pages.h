#pragma once

#include <string>

#include "core/build_settings.h"

/// The pages of the research site by their paths, which are compared letter by letter.
namespace velmor::scc_pages {

inline constexpr auto kSearch = "/Members/Search.aspx";
inline constexpr auto kResults = "/Members/SearchResult.aspx";
inline constexpr auto kCitation = "/Members/FindByCitation.aspx";
inline constexpr auto kJudgement = "/Members/NoteView.aspx";
inline constexpr auto kPrintView = "/Members/Print.aspx";

inline std::string addressOf(const std::string& path) {
  return "https://" + std::string(build::kResearchHost) + path;
}

}  // namespace velmor::scc_pages
