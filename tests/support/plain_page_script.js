// Behind the program's page script this makes one that knows no more than any does with which a web build can come:
// these commands, and of each what it gets and what it answers.
{
  const source = ["doi", "documentId", "expectedCitation", "expectedDate", "includeJudgment"];
  const document = ["partyName", "court", "caseNumber", "date", "summary", "text", "truncated"];
  const commands = {
    SCC_GET_AUTH_STATE: [[], ["state"]],
    SCC_LOGIN: [["credentials"], []],
    SCC_CLOSE_PREVIOUS_SESSION: [[], []],
    SCC_RUN_KEYWORD_SEARCH: [["request"], []],
    SCC_WAIT_FOR_FACET_TREE: [[], []],
    SCC_READ_SEARCH_OVERVIEW: [[], ["noResults"]],
    SCC_SEARCH_WITHIN_RESULTS: [["terms"], []],
    SCC_READ_FACETS: [[], ["facets"]],
    SCC_APPLY_FACETS: [["facetPaths"], []],
    SCC_APPLY_SORT: [["sortOrder"], []],
    SCC_LOAD_MORE_RESULTS: [["maxResults"], []],
    SCC_EXTRACT_RESULTS: [null, ["identity_version", "items", "resultConsolidation"]],
    SCC_READ_EXECUTION_PROGRESS: [[], ["stage", "totalSources", "currentSource", "completedSources"]],
    SCC_OPEN_STORED_SOURCE: [source, ["identity", "judgment"]],
    SCC_PARSE_CITATION: [["citation"], null],
    SCC_FIND_BY_CITATION: [["request"], []],
    SCC_READ_CITATION_RESULT: [source, ["found", "sourceIdentity", "judgment", ...document]],
    SCC_TRIGGER_PDF: [source, ["openingViewer", "verified", "clicked"]],
    SCC_CONFIRM_TRUEPRINT: [source, ["confirmed", "pages"]],
  };
  const only = (fields, object) =>
    fields ? Object.fromEntries(Object.entries(object).filter(([field]) => fields.includes(field))) : object;
  const script = window.__velmorSCC;
  window.__velmorSCC = async ({ type, ...sent }) => {
    if (!Object.hasOwn(commands, type)) throw new Error(`Unknown command ${type}`);
    const [gets, answers] = commands[type];
    const given = only(gets, sent);
    if (gets && Object.values(given).some((value) => value.length === 0 && Array.isArray(value))) {
      throw new Error(`Nothing to do for ${type}`);
    }
    return only(answers && [...answers, "warnings"], await script({ type, ...given }));
  };
}
