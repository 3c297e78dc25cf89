// The judgement on screen: opened from the list or by the program.

import { wording } from "./wording.js";
import { failures, limits } from "./answers.js";
import { memory } from "./memory.js";
import { until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { controlNamed } from "./controls.js";
import { documentReader } from "./fetching.js";
import { citationsIn, keysOf } from "./citations.js";
import { sameParties } from "./parties.js";
import { idsIn, readResults, settle } from "./results.js";
import { partShownSince, readingPane, toolsPart } from "./pane.js";
import { readDocument } from "./document.js";
import { agrees, expectation, hasParties, identityOf, judgmentOf, ownKeys } from "./identity.js";

/** The document on screen, if this is a page that shows one. */
export function openDocument() {
  const root = isAt(paths.document) ? document.body : isAt(paths.results) ? readingPane() : null;
  const read = root && readDocument(root);
  if (!read?.title && !read?.citation) return null;
  const pressed = sameParties(memory.opened.title, read.title) ? memory.opened.doi : "";
  return { ...read, documentId: read.documentId || (isAt(paths.document) ? idsIn([location.href])[0] : pressed) };
}

/** Shows a judgement on the page with the list, wherever that has its place for it. */
async function showHere({ open, doi, title }, expected, seconds, failure) {
  const before = openDocument()?.title;
  memory.opened = { doi, title };
  const findPart = partShownSince();
  open.click();
  const isThere = () => {
    memory.opened.part = findPart();
    const read = openDocument();
    // In its row, a judgement can be without a name.
    const isOther = read?.title ? read.title !== before : memory.opened.part;
    return read?.paragraphs.length && (isOther || agrees(read, expected));
  };
  if (!await until(isThere, seconds, failure)) return null;
  const length = () => isThere() && openDocument().paragraphs.length;
  await settle(length);
  // Some begin with the headnotes.
  const isWhole = () => openDocument()?.paragraphs.some(({ kind }) => kind === "judgment");
  const fullText = isWhole() ? null : controlNamed(wording.fullText, toolsPart());
  fullText?.click();
  if (fullText && await until(isWhole, seconds)) await settle(length);
  return openDocument();
}

/** Reads a judgement that only a script of the page opens. */
export async function readHere({ rank, title, doi, citation, date }) {
  // The list can have given way to the one before.
  const entry = (await readResults())[rank - 1];
  if (entry?.title !== title) return null;
  const address = location.href;
  const expected = expectation({ doi, expectedCitation: citation, expectedTitle: title, expectedDate: date });
  const read = await showHere(entry, expected, 10);
  // The way back of an application that shows one page after the other
  if (!entry.open.isConnected && location.href !== address) history.back();
  return read;
}

/** Reads a judgement on its own page, without leaving the list. */
async function readPage({ link, doi, title }) {
  const read = await documentReader(() => true)(link);
  if (read) memory.opened = { doi, title, page: link };
  return read && { ...read, documentId: read.documentId || doi };
}

export async function openStoredSource(source) {
  const expected = expectation(source);
  const list = await readResults();
  const keys = keysOf(expected.citation);
  const entry = list.find(({ doi }) => doi === expected.documentId) ??
    list.find((each) => hasParties(each.title, expected) && ownKeys(each).some((key) => keys.includes(key)));
  if (!entry) return {};
  const hasPage = entry.link && new URL(entry.link).pathname === paths.document;
  const read = (hasPage && await readPage(entry)) || await showHere(entry, expected, 30, failures.pageState);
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
