// Runs in the pages of the research site, in a script world of its own, and answers the program's page commands.
// The site's ids, class names and field names mean nothing to it: it finds things as a person does, by their wording,
// labels, roles and order. Pages take a single script, so `pack.py` joins this one with all that it imports.

import { memory } from "./scc-adapter/memory.js";
import { parseCitation } from "./scc-adapter/citations.js";
import { loadMoreResults, results } from "./scc-adapter/results.js";
import { awaitFacets, readFacets } from "./scc-adapter/filters.js";
import { applyFacets } from "./scc-adapter/narrowing.js";
import { applySort } from "./scc-adapter/order.js";
import { readCitationResult } from "./scc-adapter/judgement.js";
import { noteAddress, openStoredSource } from "./scc-adapter/opening.js";
import { extractVerifiedResults } from "./scc-adapter/findings.js";
import { confirmTruePrint, progress, triggerPdf } from "./scc-adapter/pdf.js";
import { steadySignInState } from "./scc-adapter/signed-in.js";
import { closePreviousSession, login } from "./scc-adapter/sign-in.js";
import { findByCitation } from "./scc-adapter/find-by-citation.js";
import { runKeywordSearch, searchWithinResults } from "./scc-adapter/search.js";

const commands = {
  SCC_GET_AUTH_STATE: steadySignInState,
  SCC_LOGIN: login,
  SCC_CLOSE_PREVIOUS_SESSION: closePreviousSession,
  SCC_RUN_KEYWORD_SEARCH: runKeywordSearch,
  // Results can be read without filters; whoever needs one waits longer.
  SCC_WAIT_FOR_FACET_TREE: async () => { await awaitFacets(5); },
  SCC_READ_SEARCH_OVERVIEW: async () => ({ noResults: !(await results()).length }),
  SCC_SEARCH_WITHIN_RESULTS: searchWithinResults,
  SCC_READ_FACETS: readFacets,
  SCC_APPLY_FACETS: applyFacets,
  SCC_APPLY_SORT: applySort,
  SCC_LOAD_MORE_RESULTS: loadMoreResults,
  SCC_EXTRACT_RESULTS: extractVerifiedResults,
  SCC_READ_EXECUTION_PROGRESS: progress,
  SCC_OPEN_STORED_SOURCE: openStoredSource,
  SCC_JUDGEMENT_IS_AT: noteAddress,
  SCC_PARSE_CITATION: parseCitation,
  SCC_FIND_BY_CITATION: findByCitation,
  SCC_READ_CITATION_RESULT: readCitationResult,
  SCC_TRIGGER_PDF: triggerPdf,
  SCC_CONFIRM_TRUEPRINT: confirmTruePrint,
};

window.__velmorSCC = async ({ type, ...fields }) => {
  if (!Object.hasOwn(commands, type)) throw new Error(`This script does not know the command ${type}.`);
  return (await commands[type](fields)) ?? {};
};
window.__velmorSCC.memory = memory;
