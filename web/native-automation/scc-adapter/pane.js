// Where a page of results shows a judgement: beside the list, below it, over it, in one of its rows or in its place.

import { wording } from "./wording.js";
import { memory } from "./memory.js";
import { isAt, paths } from "./navigation.js";
import { isProse, linesOf, pageLines, shown, textOf } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { citationsIn } from "./citations.js";
import { sameParties } from "./parties.js";
import { entries, entryRows, isInEntry } from "./entries.js";
import { facets } from "./filters.js";
import { sortChoices } from "./order.js";

const isName = ({ text }) => wording.parties.test(text) && !isProse(text);
const hasProse = (lines) => lines.some(({ text }) => isProse(text));

/** As much of the page around an element as has nothing of the list in it. */
function besideList(element, rows) {
  const { body } = element.ownerDocument;
  const list = [...rows, ...facets().map(({ box }) => box), ...sortChoices()];
  const holdsMore = (part) => list.some((each) => !part.contains(each) && part.parentElement.contains(each));
  let part = element;
  while (part !== body && !holdsMore(part)) part = part.parentElement;
  return part;
}
const resultRows = () => entries().flatMap(({ row }) => row);

/** Whether a part of the page is still there, as is the frame around it. */
export const isOnScreen = (part) => part.isConnected && Boolean(part.ownerDocument.defaultView) && shown(part);

/** What the frames of the page show. */
const framedLines = () => all("iframe, frame").map((frame) => frame.contentDocument?.body).filter(Boolean)
  .map((body) => linesOf(body));

const lengthOf = (lines) => lines.reduce((length, { text }) => length + (isProse(text) ? text.length : 0), 0);

/** The smallest part of the page that holds most of the text of these lines: news can have moved meanwhile. */
function partOf(lines) {
  const held = new Map();
  for (const line of lines) {
    const length = lengthOf([line]);
    for (let part = line.start.parentElement; part; part = part.parentElement) {
      held.set(part, length + (held.get(part) ?? 0));
    }
  }
  const { body } = lines[0].block.ownerDocument;
  const holdsMost = (part) => held.get(part) > 0.8 * held.get(body);
  let part = body;
  for (let child = body; child; child = [...child.children].find(holdsMost)) part = child;
  return part;
}

const namesOpened = (line) => isName(line) && sameParties(line.text, memory.opened.title);

/** The part of the page that shows a judgement, from that of its text. */
function partAround(text, rows) {
  const place = besideList(text, rows);
  const upTo = (isFound) => {
    let part = text;
    while (part !== place && !linesOf(part).some(isFound)) part = part.parentElement;
    return linesOf(part).some(isFound) ? part : null;
  };
  // A judgement names others, too, which can stand in a line of their own.
  const named = upTo(namesOpened) ?? upTo(isName);
  const cited = upTo((line) => citationsIn(line.text).length > 0);
  // In its row, only the row can name the case.
  let part = (named && cited?.contains(named) ? cited : named ?? cited) ?? place;
  // What stays when its next page comes, without the controls of the list
  const isAlone = ({ parentElement }) => textOf(parentElement) === textOf(part) &&
    all(PRESSED, parentElement).every((control) => part.contains(control));
  while (part !== place && isAlone(part)) part = part.parentElement;
  return part;
}

/** Gives what finds the part of the page that shows the longest new text since now, but not in the row of another case. */
export function partShownSince(opener) {
  // By their words: some pages make all of their elements anew.
  const listed = new Set(pageLines().map(({ text }) => text));
  const known = listed.union(new Set(framedLines().flat().map(({ text }) => text)));
  // The judgement before can look like a result, as with a link to its own page.
  const { part: last } = memory.opened;
  const before = resultRows().filter((row) => !last?.contains(row));
  // The list can come once more, in a frame with the judgement. Unlike "More from this court" it has that, too.
  const isInList = ({ block }, text) => {
    let part = block;
    while (!part.parentElement.contains(text)) part = part.parentElement;
    return !part.contains(text) && linesOf(part).some(namesOpened);
  };
  const listedAgain = (text) => linesOf(text.ownerDocument.body)
    .filter((line) => isName(line) && listed.has(line.text) && !namesOpened(line) && isInList(line, text))
    .map(({ block }) => block);
  return () => {
    // The list can have come anew, too.
    const left = before.filter((row) => row.isConnected);
    const rows = left.length ? left : resultRows();
    const parts = Map.groupBy(pageLines(), ({ start }) => rows.find((row) => row.contains(start)));
    if (opener.isConnected) for (const row of rows) if (!row.contains(opener)) parts.delete(row);
    const fresh = [...parts.values(), ...framedLines()].map((lines) => lines.filter(({ text }) => !known.has(text)));
    const [longest] = fresh.sort((one, other) => lengthOf(other) - lengthOf(one));
    if (!longest || !lengthOf(longest)) return null;
    const text = partOf(longest);
    return partAround(text, text.ownerDocument === document ? rows : listedAgain(text));
  };
}

/** Where a judgement is being read. */
export function readingPane() {
  const { part } = memory.opened;
  if (part && isOnScreen(part)) return part;
  // Its frame has gone on to something else. What the page itself shows is another judgement.
  if (part && part.ownerDocument !== document) return undefined;
  const opener = all(PRESSED).find((control) =>
    !isInEntry(control) && [wording.fullScreen, wording.saveDocument].some((name) => name.test(nameOf(control))));
  const named = pageLines().filter(({ text, start }) =>
    text.length < 250 && wording.parties.test(text) && !isInEntry(start)).map(({ block }) => block);
  // Its tools can stand apart from it, and so can its name.
  const panes = [...new Set([...(opener ? [opener] : []), ...named].map((each) => besideList(each, entryRows())))];
  return panes.find((pane) => hasProse(linesOf(pane))) ?? panes[0];
}

/** The part of the page with the tools of the judgement on screen. */
export function toolsPart() {
  if (isAt(paths.document)) return document.body;
  const pane = isAt(paths.results) && readingPane();
  return pane ? besideList(pane, resultRows()) : null;
}
