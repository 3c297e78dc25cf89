// The judgement on screen: opened from the list or by the program.

import { wording } from "./wording.js";
import { failures, limits } from "./answers.js";
import { memory } from "./memory.js";
import { until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { pageLines } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { documentReader } from "./fetching.js";
import { citationsIn, keysOf } from "./citations.js";
import { sameParties } from "./parties.js";
import { entryRows, isInEntry } from "./entries.js";
import { idsIn, readResults, settle } from "./results.js";
import { facets } from "./filters.js";
import { sortChoices } from "./order.js";
import { readDocument } from "./document.js";
import { agrees, expectation, hasParties, identityOf, judgmentOf, ownKeys } from "./identity.js";

/** Where a judgement is being read beside the list of results, or in its place. */
function readingPane() {
  const opener = all(PRESSED).find((control) =>
    !isInEntry(control) && [wording.fullScreen, wording.saveDocument].some((name) => name.test(nameOf(control))));
  let pane = opener ?? pageLines().find(({ text, start }) =>
    text.length < 250 && wording.parties.test(text) && !isInEntry(start))?.block;
  const list = [...entryRows(), ...facets().map(({ box }) => box), ...sortChoices()];
  while (pane && pane.parentElement !== document.body &&
         !list.some((part) => !pane.contains(part) && pane.parentElement.contains(part))) {
    pane = pane.parentElement;
  }
  return pane;
}

/** The document on screen, if this is a page that shows one. */
export function openDocument() {
  const root = isAt(paths.document) ? document.body : isAt(paths.results) ? readingPane() : null;
  const read = root && readDocument(root);
  if (!read?.title && !read?.citation) return null;
  const pressed = sameParties(memory.opened.title, read.title) ? memory.opened.doi : "";
  return { ...read, documentId: read.documentId || (isAt(paths.document) ? idsIn([location.href])[0] : pressed) };
}

/** Shows a judgement beside the list or in its place. */
async function showHere({ open }, expected) {
  const before = openDocument()?.title;
  open.click();
  const isThere = (read) => read?.paragraphs.length && (read.title !== before || agrees(read, expected));
  await until(() => isThere(openDocument()), 30, failures.pageState);
  await settle(() => openDocument()?.paragraphs.length);
  return openDocument();
}

/** Reads a judgement on its own page, without leaving the list. */
async function readPage({ link, doi }) {
  const read = await documentReader(() => true)(link);
  if (read) memory.opened.page = link;
  return read && { ...read, documentId: read.documentId || doi };
}

export async function openStoredSource(source) {
  const expected = expectation(source);
  const list = await readResults();
  const keys = keysOf(expected.citation);
  const entry = list.find(({ doi }) => doi === expected.documentId) ??
    list.find((each) => hasParties(each.title, expected) && ownKeys(each).some((key) => keys.includes(key)));
  if (!entry) return {};
  memory.opened = { doi: entry.doi, title: entry.title };
  const hasPage = entry.link && new URL(entry.link).pathname === paths.document;
  const read = (hasPage && await readPage(entry)) || await showHere(entry, expected);
  const identity = identityOf(read, expected);
  // To be shown, its page follows the answer. From another one, nobody would find back to the list.
  const { page } = memory.opened;
  if (page && identity.verified && !source.includeJudgment) setTimeout(() => location.assign(page));
  return { identity, ...(source.includeJudgment ? judgmentOf(read, identity.documentId) : {}) };
}

/** A judgement in a window of its own can still be on its way, and its text can come after its title. */
export async function awaitDocument() {
  const length = () => openDocument()?.paragraphs.length;
  if (isAt(paths.document) && !length() && await until(length, 10)) await settle(length);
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
