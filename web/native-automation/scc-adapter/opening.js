// Opens a result as a person does, and reads the judgement wherever it comes.

import { wording } from "./wording.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { paths } from "./navigation.js";
import { linesOf, shown, textOf } from "./text.js";
import { controlNamed, costs, near } from "./controls.js";
import { documentReader } from "./fetching.js";
import { keysOf, withoutCitations } from "./citations.js";
import { openDocument } from "./judgement.js";
import { isBusy, moment, readResults, settle } from "./results.js";
import { entries } from "./entries.js";
import { linesIn, opensCase } from "./rows.js";
import { readDocument } from "./document.js";
import { untilAlone, watchPerson } from "./person.js";
import { isInRowOf, partShownSince, readingPane, toolsPart } from "./pane.js";
import { agrees, expectation, hasParties, identityOf, judgmentOf, ownKeys } from "./identity.js";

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

const textHere = () => (readingPane() ? textOf(readingPane()) : "");

/** Does something after which the judgement on screen may go on, and tells whether it does. */
async function goesOn(act, seconds, isMore) {
  const before = textHere();
  if (!before) return false;
  const hasCome = () => isMore(before);
  act();
  if (!await until(hasCome, seconds) && !(isBusy() && await until(hasCome, 10))) return false;
  const age = ageOf(textHere);
  await until(() => age() > moment(), 10);
  return textHere() !== "";
}

/** The judgement on screen, also if it comes page by page or as one scrolls, until `isOver`. */
async function readWhole(isOver) {
  const end = performance.now() + 60_000;
  const isInTime = () => performance.now() < end;
  let read = openDocument();
  while (isInTime() && await goesOn(scrollOn, 3, (before) => textHere().length > before.length + 30)) {
    if (isOver()) return read;
    read = openDocument();
  }
  // The person can have closed it.
  if (!textHere()) return null;
  const pages = [copyOf(readingPane())];
  const next = () => {
    const control = controlNamed(wording.nextPage, toolsPart() ?? document.body);
    return control && !costs(control) && !near(control, wording.price, 300) && control;
  };
  while (next() && isInTime() && await goesOn(() => next().click(), 5, (before) => textHere() !== before) && !isOver()) {
    pages.push(copyOf(readingPane()));
  }
  if (pages.length === 1) return read;
  // The name of the case can stand above each page.
  const isHead = ({ text }) => text.includes(read.title) && !withoutCitations(text.replace(read.title, "")).trim();
  const whole = document.createElement("div");
  whole.append(...pages);
  return { ...read, paragraphs: readDocument(whole).paragraphs.filter((each) => !isHead(each)) };
}

/** Reads a judgement on its own page, without leaving the list. */
async function readPage(page, { doi, title }) {
  const read = await documentReader(() => true)(page);
  if (read) memory.opened = { doi, title, page };
  return read && { ...read, documentId: read.documentId || doi };
}

/** Gives what tells whether the part on screen has begun with another judgement of the list. */
function anotherBegins(title, list) {
  const others = list.map((each) => each.title).filter((each) => each !== title);
  const isNamed = () => readingPane() && linesOf(readingPane()).some(({ text }) => others.includes(text));
  return isNamed() ? () => false : isNamed;
}

// Where the judgement of each result has been shown, by what opens it: several can stay open in their rows.
const places = new WeakMap();

/** Gives what tells whether the judgement of a result is on screen, now that something is about to open it. */
function awaited({ open, doi, title, citation }, expected, before) {
  const findPart = partShownSince(open);
  const known = new Set(before?.paragraphs.map(({ text }) => text));
  memory.opened = { doi, title, citation };
  return () => {
    memory.opened.part = findPart();
    const read = memory.opened.part && openDocument();
    if (!read?.paragraphs.length) return false;
    // The name can come before the text.
    const isOld = read.paragraphs.filter(({ text }) => known.has(text)).length >= read.paragraphs.length / 2;
    return !isOld && (read.title !== before?.title || agrees(read, expected));
  };
}

/** Reads all of a judgement that is on screen. */
async function readShown({ open, title }, list, isThere) {
  const length = () => isThere() && openDocument().paragraphs.length;
  await settle(length);
  places.set(open, memory.opened.part);
  // Some begin with the headnotes.
  const isWhole = () => openDocument()?.paragraphs.some(({ kind }) => kind === "judgment");
  const fullText = isWhole() ? null : controlNamed(wording.fullText, toolsPart() ?? document.body);
  if (fullText && !costs(fullText)) {
    fullText.click();
    if (await until(isWhole, 10)) await settle(length);
  }
  return readWhole(anotherBegins(title, list));
}

const mayPress = ({ open, row }) =>
  opensCase(open) && !costs(open) && !linesIn(row).some(({ text }) => wording.priceLine.test(text));

/** Presses a result, and reads the judgement that comes, unless the person presses something meanwhile. */
async function press(entry, list, expected, seconds) {
  await untilAlone();
  const { open, doi, title, citation } = entry;
  const place = places.get(open);
  if (place && isInRowOf(open, place)) memory.opened = { doi, title, citation, part: place };
  const before = openDocument();
  // Pressed again, it could close.
  if (before?.paragraphs.length && agrees(before, expected)) return before;

  const isDisturbed = watchPerson();
  const isThere = awaited(entry, expected, before);
  open.click();
  const isOver = () => memory.opened.page || isDisturbed() || isThere();
  // What comes late would be taken for the next one.
  const hasCome = (await until(isOver, seconds) ?? (isBusy() && await until(isOver, 30))) && !isDisturbed();
  const { page } = memory.opened;
  const read = hasCome && (page ? await readPage(page, entry) : await readShown(entry, list, isThere));
  if (read && !isDisturbed()) return read;
  memory.opened = { doi: "", title: "" };
  return null;
}

/** Gives what reads the judgements of a list to which no link leads, each or nothing. */
export function pressingReader() {
  let isLost = false;
  let vain = 0;
  const readPressed = async ({ title, doi, citation, date }, tries = 3) => {
    // What opens nothing twice does something else.
    if (isLost || vain > 1) return null;
    // The list can have given way to the judgement before, and not come back.
    const list = await readResults().catch(() => []);
    isLost = !list.length;
    const entry = list.find((each) => each.doi === doi && each.title === title);
    if (!entry || !mayPress(entry)) return null;
    const address = location.href;
    const expected = expectation({ doi, expectedCitation: citation, expectedTitle: title, expectedDate: date });
    const isDisturbed = watchPerson();
    const read = await press(entry, list, expected, 30);
    if (!read && isDisturbed() && tries > 1) return readPressed({ title, doi, citation, date }, tries - 1);
    vain = read ? 0 : vain + 1;
    // The way back of an application that shows one page after the other
    const isListed = entry.open.isConnected || entries().some(({ title: each }) => textOf(each) === textOf(entry.open));
    if (!isListed && location.href !== address) history.back();
    return read;
  };
  return readPressed;
}

export async function openStoredSource(source) {
  const expected = expectation(source);
  const list = await readResults();
  const keys = keysOf(expected.citation);
  const entry = list.find(({ doi }) => doi === expected.documentId) ??
    list.find((each) => hasParties(each.title, expected) && ownKeys(each).some((key) => keys.includes(key)));
  if (!entry) return {};
  const hasPage = entry.link && new URL(entry.link).pathname === paths.document;
  const read = (hasPage && await readPage(entry.link, entry)) ||
    (mayPress(entry) && await press(entry, list, expected, 30));
  if (!read) return {};
  const identity = identityOf(read, expected);
  // To be shown, its page follows the answer. From another one, nobody would find back to the list.
  const { page } = memory.opened;
  if (page && identity.verified && !source.includeJudgment) setTimeout(() => location.assign(page));
  return { identity, ...(source.includeJudgment ? judgmentOf(read, identity.documentId) : {}) };
}
