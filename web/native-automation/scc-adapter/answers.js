// What the program is told, and how much of it.

// The program shows these texts as they stand, and one general text for any other.
export const failures = {
  passwordForm: "SCC password login form was not visible.",
  loginButton: "SCC login button was not found.",
  otherAccount: "SCC remembers another account. Log out in SCC before retrying the saved login.",
  searchPage: "SCC keyword search page is not loaded.",
  citationPage: "SCC Find by Citation page is not loaded.",
  citationButton: "Find by Citation submit button was not found.",
  pageState: "Timed out waiting for SCC page state.",
  results: "Timed out waiting for SCC results.",
  noneShown: "SCC showed none of the judgements that it lists.",
  sold: "SCC takes a payment or credits for these judgements, so none was opened.",
  soldPdf: "SCC takes a payment or credits for this PDF, so it wasn't saved. See the page below.",
  unreadable: "SCC can't read this search. See the page below.",
};

export const limits = { results: 500, paragraphs: 400, headnotes: 200, text: 30_000, shortest: 30 };

export const remarks = (warnings) => (warnings.length ? { warnings } : {});
