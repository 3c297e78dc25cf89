#pragma once

/// The pages of the research site by their paths, which are compared letter by letter.
namespace velmor::scc_pages {

inline constexpr auto kSearch = "/Members/Search.aspx";
inline constexpr auto kResults = "/Members/SearchResult.aspx";
inline constexpr auto kCitation = "/Members/FindByCitation.aspx";
inline constexpr auto kJudgement = "/Members/NoteView.aspx";
inline constexpr auto kPrintView = "/Members/Print.aspx";

}  // namespace velmor::scc_pages
