// Opens a result as a person does, and reads the judgement wherever it comes.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { memory } from "./memory.js";
import { until } from "./waiting.js";
import { paths } from "./navigation.js";
import { linesOf, shown, textOf } from "./text.js";
import { controlNamed, costs } from "./controls.js";
import { documentReader } from "./fetching.js";
import { keysOf, withoutCitations } from "./citations.js";
import { openDocument } from "./judgement.js";
import { readResults, settle } from "./results.js";
import { opensCase } from "./rows.js";
import { readDocument } from "./document.js";
import { partShownSince, readingPane, toolsPart } from "./pane.js";
import { agrees, expectation, hasParties, identityOf, judgmentOf, ownKeys } from "./identity.js";

const MOST_PAGES = 100;

/** The program tells where a script of the page has led, and keeps the page. */
export function noteAddress({ address }) {
  memory.opened.page = address;
}

/** Goes to the end of what has come of the judgement on screen. */
function scrollOn() {
  for (let box = linesOf(readingPane()).at(-1)?.block; box; box = box.parentElement) {
    box.scrollTop = box.scrollHeight;
    // Nothing tells of it by itself while the window is closed.
    box.dispatchEvent(new Event("scroll"));
  }
}

/** A copy of what is seen of a part of the page. */
function copyOf(part) {
  const copy = part.cloneNode(true);
  const copied = [...copy.querySelectorAll("*")];
  for (const [place, each] of part.querySelectorAll("*").entries()) if (!shown(each)) copied[place].remove();
  return copy;
}

/** Does something after which the judgement on screen may go on, and tells whether it does. */
async function goesOn(act) {
  const text = () => textOf(readingPane());
  const before = text();
  act();
  if (!await until(() => text() !== before, 0.5)) return false;
  await settle(text);
  return true;
}

/** The judgement on screen, also if it comes page by page or as one scrolls. */
async function readWhole() {
  for (let steps = 0; steps < MOST_PAGES && await goesOn(scrollOn); ++steps);
  const pages = [copyOf(readingPane())];
  const next = () => controlNamed(wording.nextPage, toolsPart());
  while (next() && pages.length < MOST_PAGES && await goesOn(() => next().click())) pages.push(copyOf(readingPane()));
  const read = openDocument();
  if (pages.length === 1) return read;
  // The name of the case can stand above each page.
  const isHead = ({ text }) => text.includes(read.title) && !withoutCitations(text.replace(read.title, "")).trim();
  const whole = document.createElement("div");
  whole.append(...pages);
  const { paragraphs, ...facts } = readDocument(whole);
  return { ...facts, paragraphs: paragraphs.filter((each) => !isHead(each)), documentId: read.documentId };
}

/** Reads a judgement on its own page, without leaving the list. */
async function readPage(page, { doi, title }) {
  const read = await documentReader(() => true)(page);
  if (read) memory.opened = { doi, title, page };
  return read && { ...read, documentId: read.documentId || doi };
}

// Where the judgement of each result has been shown, by what opens it: several can stay open.
const places = new WeakMap();

/** Presses a result, and reads the judgement that comes. */
async function press(entry, expected, seconds, failure) {
  const { open, doi, title, citation } = entry;
  memory.opened = { doi, title, citation, part: places.get(open) };
  const before = openDocument();
  // Pressed again, it could close.
  if (before?.paragraphs.length && agrees(before, expected)) return before;
  const findPart = partShownSince(open);
  open.click();
  const isThere = () => {
    memory.opened.part = findPart();
    const read = openDocument();
    return read?.paragraphs.length && (read.title !== before?.title || agrees(read, expected));
  };
  if (!await until(() => memory.opened.page || isThere(), seconds, failure)) return null;
  if (memory.opened.page) return readPage(memory.opened.page, entry);
  const length = () => isThere() && openDocument().paragraphs.length;
  await settle(length);
  places.set(open, memory.opened.part);
  // Some begin with the headnotes.
  const isWhole = () => openDocument()?.paragraphs.some(({ kind }) => kind === "judgment");
  const fullText = isWhole() ? null : controlNamed(wording.fullText, toolsPart());
  fullText?.click();
  if (fullText && await until(isWhole, seconds)) await settle(length);
  return readWhole();
}

/** Reads a judgement to which no link leads. */
export async function readPressed({ title, doi, citation, date }) {
  // The list can have given way to the one before.
  const entry = (await readResults()).find((each) => each.doi === doi && each.title === title);
  if (!entry || !opensCase(entry.open) || costs(entry.open)) return null;
  const address = location.href;
  const expected = expectation({ doi, expectedCitation: citation, expectedTitle: title, expectedDate: date });
  const read = await press(entry, expected, 10);
  // The way back of an application that shows one page after the other
  if (!entry.open.isConnected && location.href !== address) history.back();
  return read;
}

export async function openStoredSource(source) {
  const expected = expectation(source);
  const list = await readResults();
  const keys = keysOf(expected.citation);
  const entry = list.find(({ doi }) => doi === expected.documentId) ??
    list.find((each) => hasParties(each.title, expected) && ownKeys(each).some((key) => keys.includes(key)));
  if (!entry) return {};
  const hasPage = entry.link && new URL(entry.link).pathname === paths.document;
  const read = (hasPage && await readPage(entry.link, entry)) || await press(entry, expected, 30, failures.pageState);
  const identity = identityOf(read, expected);
  // To be shown, its page follows the answer. From another one, nobody would find back to the list.
  const { page } = memory.opened;
  if (page && identity.verified && !source.includeJudgment) setTimeout(() => location.assign(page));
  return { identity, ...(source.includeJudgment ? judgmentOf(read, identity.documentId) : {}) };
}
