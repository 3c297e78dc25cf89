// Opens a result as a person does, and reads the judgement wherever it comes.

import { failures } from "./answers.js";
import { wording } from "./wording.js";
import { memory } from "./memory.js";
import { until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { linesOf, textOf } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { documentReader } from "./fetching.js";
import { catchAnswers, isFormAnswer } from "./form-answers.js";
import { keysOf } from "./citations.js";
import { entries } from "./entries.js";
import { openDocument } from "./judgement.js";
import { isBusy, settle } from "./loading.js";
import { fullTextIn, mayFetch, openerOf } from "./openers.js";
import { isSold } from "./prices.js";
import { linesBesideRows, readResults } from "./results.js";
import { untilAlone, watchPerson } from "./person.js";
import { isOnScreen, partShownSince, readingPane, toolsPart } from "./pane.js";
import { readWhole } from "./whole.js";
import { agrees, expectation, hasParties, identityOf, judgmentOf, ownKeys } from "./identity.js";

/** Whether the site says beside its list that it takes something to open a judgement. Courts speak of sums, too. */
export const sellsAll = () => linesBesideRows()
  .filter(({ text, start }) => text.length < 200 && !wording.legend.test(text) && !readingPane()?.contains(start))
  .flatMap(({ text }) => text.replace(wording.balance, "").split(/(?<=[.!?;])(?<!\brs\.) |\|/i))
  .some((said) => wording.opensEach.test(said) && wording.price.test(said));

/** The program tells where a script of the page has led, and keeps the page. */
export function noteAddress({ address }) {
  memory.opened.page = address;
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

// Where the judgement of each result has been shown, by what opens it: several can stay open.
const places = new WeakMap();

const lengthOf = (paragraphs) => paragraphs.reduce((length, { text }) => length + text.length, 0);

/** What leads to the text of the judgement on screen, where that shows something else of it. */
const textControl = () => {
  // The list can come once more in a frame with the judgement, and have columns of such names.
  const parts = [readingPane(), toolsPart()].filter(Boolean);
  return parts.map(fullTextIn).find(Boolean);
};

/** Gives what looks for the judgement of a result on screen, now that something is about to open it. */
function awaited({ open, doi, title, citation }, expected, before) {
  const findPart = partShownSince(open);
  const known = new Set(before?.paragraphs.map(({ text }) => text));
  memory.opened = { doi, title, citation, open };
  const length = () => {
    memory.opened.part = findPart();
    return memory.opened.part ? textOf(memory.opened.part).length : 0;
  };
  const isThere = () => {
    const read = length() ? openDocument() : null;
    if (!read) return false;
    // Some have no headnotes, but open with the tab for them.
    if (!read.paragraphs.length) return agrees(read, expected) && Boolean(textControl());
    // The name can come before the text.
    const isOld = lengthOf(read.paragraphs.filter(({ text }) => known.has(text))) >= lengthOf(read.paragraphs) / 2;
    return !isOld && (read.title !== before?.title || agrees(read, expected));
  };
  return { length, isThere };
}

/** Reads all of a judgement that came after so many seconds. */
async function readShown(entry, list, length, seconds) {
  await settle(length);
  places.set(entry.open, memory.opened.part);
  // Some begin with the headnotes, and can have the text on a page of its own.
  const isWhole = () => memory.opened.page ||
    (length() && openDocument()?.paragraphs.some(({ kind }) => kind === "judgment"));
  const fullText = isWhole() ? null : textControl();
  fullText?.click();
  if (fullText && await until(isWhole, 10) && !memory.opened.page) await settle(length);
  const { page, part } = memory.opened;
  const read = page && await readPage(page, entry);
  memory.opened.part = part;
  return read || readWhole(anotherBegins(entry.title, list), seconds);
}

// The result that was pressed without an answer: its text can still come, and would stand below the name of the next one.
let unanswered = null;

/** Presses a result, and reads the judgement that comes, unless the person presses something meanwhile. */
async function readAnswer(entry, list, expected, before) {
  const { open, doi, title, citation } = entry;
  const isDisturbed = watchPerson();
  const { length, isThere } = awaited(entry, expected, before);
  const start = performance.now();
  const release = catchAnswers(open, isDisturbed);
  open.click();
  const isOver = () => memory.opened.page || isDisturbed() || isThere();
  // Any text is an answer, such as that this judgement isn't subscribed to.
  const isAnswered = () => memory.opened.part && !isBusy();
  const hasCome = await until(isOver, 10) ?? (!isAnswered() && await until(isOver, 20));
  release();
  const seconds = (performance.now() - start) / 1000;
  const { page } = memory.opened;
  const read = hasCome && !isDisturbed() &&
    (page ? await readPage(page, entry) : await readShown(entry, list, length, seconds));
  if (read && !isDisturbed()) return read;
  const isNamed = ({ text }) => [title, citation].some((name) => name && text.includes(name));
  unanswered = !isAnswered() && linesBesideRows().some(isNamed) ? { doi, isThere } : null;
  memory.opened = { doi: "", title: "" };
  return null;
}

/** Opens a result, unless it is on screen already, and reads its judgement. */
async function press(entry, list, expected) {
  await untilAlone();
  const { open, doi, title, citation } = entry;
  if (unanswered && unanswered.doi !== doi) await until(unanswered.isThere, 10);
  unanswered = null;
  const place = places.get(open);
  if (place && isOnScreen(place)) memory.opened = { doi, title, citation, open, part: place };
  const before = openDocument();
  memory.listHasPages ||= all(PRESSED).some((each) =>
    wording.nextPage.test(nameOf(each)) && !toolsPart()?.contains(each));
  // Pressed again, it could close.
  const isOpen = before?.paragraphs.length && agrees(before, expected);
  return isOpen ? readWhole(anotherBegins(title, list), 1) : readAnswer(entry, list, expected, before);
}

/** Gives what reads the judgements of a list to which no link leads, each or nothing. */
export function pressingReader() {
  let isLost = false;
  let vain = 0;
  const readPressed = async ({ title, doi, citation, doubtful, date }, tries = 3) => {
    // What opens nothing twice does something else.
    if (isLost || vain > 1) return null;
    // The list can have given way to the judgement before, and not come back.
    const list = await readResults().catch(() => []);
    isLost = !list.length;
    // Beside a judgement only the titles can be left of the list.
    const shown = list.find((each) => each.title === title && (each.doi === doi || !each.doi));
    const entry = shown && { ...shown, doi, citation };
    const open = entry && openerOf(entry);
    if (!open) return null;
    const address = location.href;
    const expected =
      expectation({ doi, expectedCitation: citation || doubtful[0], expectedTitle: title, expectedDate: date });
    const isDisturbed = watchPerson();
    const read = await press({ ...entry, open }, list, expected);
    if (!read && isDisturbed() && tries > 1) return readPressed(entry, tries - 1);
    vain = read ? 0 : vain + 1;
    // The way back of an application that shows one page after the other, unlike one that makes its list anew
    const isListed = () => isAt(paths.results) &&
      (open.isConnected || entries().some((each) => textOf(each.title) === textOf(entry.open)));
    if (!isListed() && location.href !== address) {
      history.back();
      // The address changes later, and the list can come later still.
      await until(() => location.href === address && isListed(), 5);
    }
    return read;
  };
  return readPressed;
}

export async function openStoredSource(source) {
  const expected = expectation(source);
  const list = await readResults();
  const keys = keysOf(expected.citation);
  const named = list.filter(({ title }) => hasParties(title, expected));
  const shown = list.find(({ doi }) => doi && doi === expected.documentId) ??
    named.find((each) => ownKeys(each).some((key) => keys.includes(key))) ?? named.find(({ doi }) => !doi);
  if (!shown) return {};
  if (sellsAll() || isSold(shown)) throw new Error(failures.sold);
  const entry = { ...shown, doi: shown.doi || expected.documentId };
  const hasPage = mayFetch(entry) && new URL(entry.link).pathname === paths.document;
  const open = openerOf(entry);
  const read = (hasPage && await readPage(entry.link, entry)) ||
    (open && await press({ ...entry, open }, list, expected));
  if (!read) return {};
  const identity = identityOf(read, expected);
  // To be shown, its page follows the answer. From another one, nobody would find back to the list.
  const { page, part } = memory.opened;
  if (identity.verified && !source.includeJudgment) {
    if (page) setTimeout(() => location.assign(page));
    else if (isFormAnswer(part)) setTimeout(() => open.click());
  }
  return { identity, ...(source.includeJudgment ? judgmentOf(read, identity.documentId) : {}) };
}
