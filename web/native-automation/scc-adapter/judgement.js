// The judgement on screen: opened from the list or by the program.

import { limits } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { pageLines } from "./text.js";
import { citationsIn } from "./citations.js";
import { sameParties } from "./parties.js";
import { isInEntry } from "./entries.js";
import { isBusy, PART } from "./loading.js";
import { idsIn } from "./results.js";
import { readingPane } from "./pane.js";
import { readDocument } from "./document.js";
import { expectation, identityOf, judgmentOf } from "./identity.js";

/** The document on screen, if this is a page that shows one. */
export function openDocument() {
  const root = isAt(paths.document) ? document.body : isAt(paths.results) ? readingPane() : null;
  const read = root && readDocument(root);
  const { opened } = memory;
  // There, the row names the case.
  if (read && isInEntry(root)) {
    read.title ||= opened.title;
    read.citation ||= opened.citation;
  }
  if (!read?.title && !read?.citation) return null;
  const pressed = sameParties(opened.title, read.title) ? opened.doi : "";
  return { ...read, documentId: read.documentId || (isAt(paths.document) ? idsIn([location.href])[0] : pressed) };
}

/** A judgement in a window of its own can still be on its way, and its text can come after its title, part by part. */
export async function awaitDocument() {
  const isThere = () => openDocument()?.paragraphs.length > 0;
  if (isAt(paths.document) && (isBusy() || !isThere()) && await until(isThere, 10)) {
    const age = ageOf(() => pageLines().length);
    await until(() => age() > (isBusy() ? PART : 300), 30);
  }
  return openDocument();
}

export async function readCitationResult(source) {
  const read = await awaitDocument();
  // A PDF that is being saved gets its name from here or from the print view.
  const named = ({ citation, doubtful }) => ({ citation: citationsIn(citation)[0] ?? (citation || doubtful[0] || "") });
  if (!read?.isJudgement) return { found: false, ...(isAt(paths.print) ? named(readDocument(document.body)) : {}) };
  const sourceIdentity = identityOf(read, expectation(source));
  const own = read.paragraphs.filter(({ kind }) => kind === "judgment");
  const texts = own.map(({ number, text }) => (number ? `${number}. ${text}` : text));
  const text = texts.slice(0, limits.paragraphs).join("\n\n");
  return {
    found: true,
    sourceIdentity,
    ...judgmentOf(read, sourceIdentity.documentId),
    ...named(read),
    partyName: read.title,
    court: read.court,
    caseNumber: read.caseNumber,
    date: read.date,
    summary: read.paragraphs.filter(({ kind }) => kind === "headnote").map((each) => each.text).join("\n\n")
      .slice(0, limits.text),
    text: text.slice(0, limits.text),
    truncated: !read.isWhole || texts.length > limits.paragraphs || text.length > limits.text,
  };
}
