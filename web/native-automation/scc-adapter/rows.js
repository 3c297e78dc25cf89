// Which parts of the page list a document. The row of each is a list of nodes side by side: one element, or as many as
// stand between two titles.

import { wording } from "./wording.js";
import { DIALOGS, HEADINGS, isBlock, isElement, linesIn, pageLines } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { citationsIn, datesIn } from "./citations.js";
import { isColumnName } from "./doubt.js";
import { namesCase, saysOpen } from "./openers.js";

const ROWS = "li, tr, article, [role=listitem], [role=row], [role=article]";

/** "Remove A v. B" is no title beside "A v. B". */
const saysMoreThan = (control, name) => nameOf(control).slice(1).includes(name);

const tabsAround = (control) => control.closest("ul, ol, [role=tablist]");
/** Tabs with judgements, or the way to one that is on screen: "Results" is among them, and leads back. */
const judgementTabs = () => all(PRESSED).filter((control) => wording.listTab.test(nameOf(control)))
  .map(tabsAround).filter(Boolean);

const hasHand = (element) => getComputedStyle(element).cursor === "pointer" || Boolean(element.closest("tr[onclick]"));

/** Cards and rows that open a case wherever they are pressed: the pointer tells, or what an old table does. */
function cardsWithout(titles) {
  const cards = new Map();
  for (const line of pageLines().filter(({ text }) => wording.parties.test(text))) {
    let card = line.start.parentElement;
    // A label ticks its box.
    if (!hasHand(card) || card.closest("label")) continue;
    while (card.parentElement && hasHand(card.parentElement)) card = card.parentElement;
    cards.set(card, [...(cards.get(card) ?? []), line]);
  }
  const isTool = (title, named) =>
    named.some(({ text, start }) => !title.contains(start) && saysMoreThan(title, text));
  return [...cards.keys()].filter((card) => !titles.some((title) =>
    title.contains(card) || ((card.closest(ROWS) ?? card).contains(title) && !isTool(title, cards.get(card)))));
}

// What rows can tell of a case: a report's citation and a date, or the parties alone
const CITED = 1, DATED = 2;
export const REPORTED = CITED | DATED, NAMED = 4;
const traitsIn = (text) => (citationsIn(text).length && CITED) | (datesIn(text).length && DATED) |
  ((wording.parties.test(text) || wording.versus.test(text)) && NAMED);
const has = (traits, needed) => (traits & needed) === needed;

/** What each part of the page tells of cases. */
function traitsOfParts() {
  const holds = new Map();
  for (const { text, block } of pageLines()) {
    const traits = traitsIn(text);
    for (let each = block; each && (holds.get(each) & traits) !== traits; each = each.parentElement) {
      holds.set(each, holds.get(each) | traits);
    }
  }
  return holds;
}

const tells = (row, needed) => has(traitsIn(linesIn(row).map(({ text }) => text).join("\n")), needed);

/** The rows in a part of the page that its titles divide, each from the line of a title to the next. */
function rowsBetween(titles, part, needed) {
  // Styles can put links that follow each other into lines of their own.
  const isBeside = (node) => Boolean(node) && !isBlock(node) && !titles.some((title) => node.contains(title));
  const first = new Map(titles.toReversed().map((title) => {
    let node = title;
    while (node.parentNode !== part) node = node.parentNode;
    while (!isBlock(node) && isBeside(node.previousSibling)) node = node.previousSibling;
    return [node, title];
  }));
  const rank = titles[0].closest(HEADINGS)?.tagName ?? "H7";
  const rows = [];
  let row = null;
  for (const node of part.childNodes) {
    if (first.has(node)) rows.push({ title: first.get(node), row: row = [] });
    else if (isElement(node) && node.matches(HEADINGS) && node.tagName <= rank) row = null;
    row?.push(node);
  }
  // Nobody knows what ends the last one: it is as long as the others, and alone as long as it must be.
  const last = rows.at(-1).row;
  const lengths = rows.slice(0, -1).map((each) => each.row.length);
  if (!lengths.length) lengths.push(last.findIndex((_, index) => tells(last.slice(0, index + 1), needed)) + 1);
  last.splice(Math.max(1, ...lengths));
  for (const each of rows) while (each.row.length > 1 && !linesIn(each.row.slice(-1)).length) each.row.pop();
  return rows;
}

/**
 * The rows in a part of the page that several titles share, if each of them tells there what is needed. They look
 * alike, unlike the cases that an excerpt speaks of.
 */
function dividedRows(part, own, titles, needed) {
  const formOf = (title) => {
    const form = [];
    for (let each = title; each !== part; each = each.parentElement) if (isBlock(each)) form.push(each.tagName);
    return form.join();
  };
  const inside = titles.filter((title) => part.contains(title));
  // An element without lines of its own, such as the font of the page, can hold all.
  let list = inside[0].parentElement;
  while (!inside.every((title) => list.contains(title))) list = list.parentElement;
  return [...new Set(own.map(formOf))]
    .map((form) => rowsBetween(inside.filter((title) => formOf(title) === form), list, needed))
    .find((rows) => rows.filter(({ title, row }) => own.includes(title) && tells(row, needed)).length > 1);
}

/** The element that is the row of each such part; none for what holds others, because it is a list itself. */
function rowElements(parts) {
  const lists = new Set();
  const inside = new Map();
  for (const each of parts) for (let up = each.parentElement; up; up = up.parentElement) lists.add(up);
  const single = parts.filter((each) => !lists.has(each));
  for (const each of single) for (let up = each; up; up = up.parentElement) inside.set(up, (inside.get(up) ?? 0) + 1);
  const isAlone = (part) => inside.get(part) === 1;
  // On old pages a row can hold the whole list, beside a column with filters.
  const isOneOfSeveral = (row) => isAlone(row) || [...row.parentElement.children].some((other) =>
    other !== row && other.tagName === row.tagName && inside.has(other));
  return new Map(single.map((part) => {
    const nearest = part.closest(ROWS);
    const row = nearest && isOneOfSeveral(nearest) ? nearest : null;
    // Beside others like it, it reaches as far as it is alone.
    let most = row ?? part;
    while (isAlone(most.parentElement)) most = most.parentElement;
    const isLike = (other) => other !== most && other.tagName === most.tagName && isAlone(other);
    const isOne = [...most.parentElement?.children ?? []].some(isLike);
    return [part, isOne ? most : row];
  }));
}

/**
 * All rows of the page, each with the `title` that opens its document. A row tells what is `needed`, and what tells less,
 * but stands among such rows, is one too. It can be without an element of its own, as a heading with a paragraph below
 * it: then the titles divide their list.
 */
export function findRows(needed) {
  const holds = traitsOfParts();
  const tabs = judgementTabs();
  const controls = all("a, button, input:is([type=button], [type=submit], [type=image]), [role=link], [role=button]")
    .filter((control) => !control.closest(DIALOGS) && !tabs.includes(tabsAround(control)));
  // Where a control says that it opens the case, a press elsewhere may only mark the row.
  const cards = cardsWithout(controls.filter((each) => namesCase(each) || saysOpen(each)));
  const openers = [...controls, ...cards];
  const isInCard = (each) => cards.some((card) => card !== each && card.contains(each));
  const opening = openers.filter((each) => namesCase(each) && !isInCard(each));
  // Beside a judgement on screen, "Open in new window" lists nothing.
  const named = opening.filter((each) => !wording.newWindow.test(nameOf(each)));
  // Names can stand beside what opens their cases, as in a table whose rows end with "View".
  const isNameless = (view) => !opening.some((each) => (view.closest(ROWS) ?? document).contains(each));
  // What is called "Judgment" above a column sorts it.
  const views = controls.filter((each) => saysOpen(each) && isNameless(each) && !isColumnName(each));
  // One alone can be a tool of the judgement that has taken the list's place.
  const isOfCase = (each) => [wording.newWindow, wording.textTab].some((name) => name.test(nameOf(each)));
  const isOfList = (each) => views.length > 1 || !isOfCase(each);
  const titles = new Set([...(named.length ? named : opening), ...views.filter(isOfList)]);
  const parts = Map.groupBy(titles, (title) => {
    let part = title;
    while (part && !has(holds.get(part), needed)) part = part.parentElement;
    return part;
  });
  parts.delete(null);

  /** Among others like it, a row can name several connected cases. */
  const isRow = (part, own) => {
    const row = part.closest(ROWS);
    const isLike = (each) => each !== row && each.tagName === row.tagName && has(holds.get(each), needed);
    return Boolean(row) && [...row.parentElement.children].filter(isLike).length >= own.length;
  };
  const divided = new Map();
  for (const [part, own] of parts) {
    const rows = own.length > 1 && !isRow(part, own) && dividedRows(part, own, [...titles], needed);
    if (rows) divided.set(part, rows);
  }
  const isDivided = (part) => [...divided.keys()].some((each) => each.contains(part));
  const holdsDivided = (part) => [...divided.keys()].some((each) => part.contains(each));
  const elements = rowElements([...parts.keys()].filter((part) => !isDivided(part) && !holdsDivided(part)));
  for (const [part, row] of elements) {
    if (row) continue;
    const own = parts.get(part);
    const list = own[0] === part ? part.parentElement : part;
    // Other cases can be named above the only one that is listed.
    const rows = own.map((title) => rowsBetween([title], list, needed));
    divided.set(list, rows.find(([each]) => tells(each.row, needed)) ?? rows[0]);
  }
  const lists = new Map([...elements.values()].filter(Boolean).map((row) => [row.parentElement, row.tagName]));

  const found = new Map();
  const weight = (opener) => {
    if (!titles.has(opener)) return opener.textContent.length;
    if (wording.fullText.test(nameOf(opener))) return 20_000;
    // A case is named before those that its excerpts speak of.
    if (wording.parties.test(opener.textContent)) return 10_000;
    return wording.opens.test(nameOf(opener)) ? 5000 : 1000;
  };
  const isPartOf = (opener, other) =>
    wording.parties.test(nameOf(opener)) && saysMoreThan(other, nameOf(opener));
  for (const opener of openers.filter((each) => !isDivided(each))) {
    let row = opener;
    while (row && lists.get(row.parentElement) !== row.tagName) row = row.parentElement;
    const isOne = (holds.get(row) & needed) && (titles.has(opener) || row.matches(ROWS));
    const known = found.get(row);
    if (isOne && !(known && weight(known) >= weight(opener) && !isPartOf(opener, known))) found.set(row, opener);
  }
  return [...[...divided.values()].flat(), ...[...found].map(([row, title]) => ({ title, row: [row] }))];
}
