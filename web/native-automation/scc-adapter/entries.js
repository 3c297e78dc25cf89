// The results on the page, and the lists in which they stand.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { DIALOGS, HEADINGS, isProse, linesIn, linesOf, MARGIN, pageLines, textOf } from "./text.js";
import { all, around, follows, isEnabled, nameOf, PRESSED } from "./controls.js";
import { tellsOfMoreThan, tellsOfNone } from "./amounts.js";
import { findRows, NAMED, REPORTED } from "./rows.js";

const isHeading = ({ start }) => Boolean(start.parentElement.closest(HEADINGS));

/** What groups results begins no other list. */
const isGroup = (text) => text.length < 60 && (wording.court.test(text) || wording.group.test(text));

/** Whether a line names a list that nobody has searched for, and not a link or button that leads to it. */
function namesSuggested(line, row) {
  if (!wording.suggested.test(line.text)) return false;
  if (!isHeading(line) && line.start.parentElement.closest(PRESSED)) return false;
  // It says no more beside the row. Without an element of its own it stands among the rows.
  if (line.block.contains(row)) return true;
  let part = line.block;
  while (!part.parentElement.contains(row)) part = part.parentElement;
  return textOf(part) === line.text;
}

/** Results can stand beside the judgement on screen. */
function isInMargin([row]) {
  const margin = (row.closest ? row : row.parentElement).closest(MARGIN);
  return Boolean(margin) && !wording.resultList.test(margin.ariaLabel ?? "");
}

/** Whether nobody has searched for a list, because it has a name such as "Latest judgments". */
function isSuggested([row], above) {
  for (let part = row; part; part = part.parentElement) {
    if (wording.suggested.test(part.getAttribute?.("aria-label") ?? "")) return true;
  }
  const heading = Math.max(0, above.findLastIndex(isHeading));
  return above.slice(heading).some((line) => namesSuggested(line, row));
}

/** Whether a list that nobody has searched for is a row itself, with its name above the title, unlike "Newly added". */
const hasOwnName = ({ title, row }) => linesIn(row).some((line) =>
  wording.suggested.test(line.text) && (isHeading(line) || wording.several.test(line.text)) &&
  !title.contains(line.start) && follows(line.start, title));

/**
 * The list of a row that the site itself puts among the results. What is "Featured" can have been searched for, too:
 * alone in its list, its judgement tells.
 */
function listOfOwn({ row }) {
  const says = (pattern) => linesIn(row).some(({ text }) => pattern.test(text) && !isProse(text));
  if (says(wording.sponsored)) return { isSuggested: true };
  return says(wording.singled) ? { isSuggested: false } : null;
}

/**
 * Rows in their order, each with its `list`. A heading begins another one, and so does any word between rows that stand
 * in different parts of the page.
 */
function listed(found) {
  const rows = new Map(found.flatMap((entry) => entry.row.map((node) => [node, entry])));
  const seen = new Set();
  let last = null;
  let above = [];
  for (const line of pageLines()) {
    let node = line.start;
    while (node && !rows.has(node)) node = node.parentNode;
    const entry = rows.get(node);
    if (!entry && !line.block.closest(MARGIN) && !isGroup(line.text)) above.push(line);
    if (!entry || seen.has(entry)) continue;
    seen.add(entry);
    // What stands above its name can be the judgement on screen.
    if (hasOwnName(entry)) continue;
    if (isInMargin(entry.row)) {
      entry.list = { isSuggested: true };
      continue;
    }
    const part = entry.row[0].parentElement;
    const isName = (each) => isHeading(each) || namesSuggested(each, entry.row[0]);
    const goesOn = part === last?.part ? !above.some(isName)
      : !above.length && part.parentElement === last?.part.parentElement;
    const list = goesOn ? last.list : { isSuggested: isSuggested(entry.row, above) };
    entry.list = (!list.isSuggested && listOfOwn(entry)) || list;
    last = { part, list };
    above = [];
  }
  return [...seen].filter(({ list }) => list);
}

const isResult = ({ list }) => !list.isSuggested;

function isWithin(rows, node) {
  for (let up = node; up; up = up.parentNode) if (rows.has(up)) return true;
  return false;
}

/** Whether "Close" is there for a judgement, and not for the site's news. */
function closesCase(control) {
  const isWhole = (part) => part.matches(DIALOGS) || linesOf(part).some(({ text }) => isProse(text));
  return linesOf(around(control, isWhole)).some(({ text }) => wording.parties.test(text));
}

/** What leads back to the list from a judgement that stands in its place. */
export const wayBack = () => all(PRESSED).filter(isEnabled).find((control) =>
  wording.backToResults.test(nameOf(control)) || (wording.closes.test(nameOf(control)) && closesCase(control)));

/** What the page says beside these rows, some of them results, if it shows a list and no judgement instead. */
function linesBeside(found) {
  const rows = new Set(found.flatMap(({ row }) => row));
  const lines = pageLines().filter(({ start }) => !isWithin(rows, start));
  const isList = isAt(paths.results) && !tellsOfNone(lines) && !wayBack();
  return isList ? lines : null;
}

/** Whether rows stand side by side in one list, each with its title in the same place. */
function areAlike(rows) {
  const placeOf = (title) => {
    const place = [];
    for (let each = title; each; each = each.parentElement) place.push(each.tagName);
    return place.join();
  };
  const [{ title, row: [first], list }] = rows;
  return rows.every((each) => each.list === list && each.row[0].parentNode === first.parentNode &&
    placeOf(each.title) === placeOf(title));
}

/** Without its number in the list, which can be gone beside the judgement on screen. */
const nameIn = ({ title }) =>
  linesOf(title).find(({ text }) => wording.parties.test(text))?.text.replace(/^[^\p{L}]+/u, "");

// The names of the cases that were listed last
let names = new Set();
const areListed = (entries) => entries.filter((entry) => names.has(nameIn(entry))).length > names.size / 2;

/** The last list, if only its titles have stayed beside the judgement on screen, or around it. */
function titlesLeft(known) {
  const all = names.size > 1 && !areListed(known) ? listed(findRows(NAMED)) : [];
  return names.size > 1 && areListed(all) ? all : null;
}

/**
 * Sites can tell no more of a case than its parties. Excerpts can give a citation and a date to some of many, too. Where
 * no number tells that there are more, they must look alike.
 */
const listings = untilChanged(() => {
  const reported = listed(findRows(REPORTED));
  const known = reported.filter(isResult);
  const left = titlesLeft(known);
  if (left) return left;
  const beside = linesBeside(reported);
  const hasMore = beside && tellsOfMoreThan(known.length, beside);
  if (!beside || (!hasMore && tellsOfMoreThan(0, beside))) return reported;
  const all = listed(findRows(NAMED));
  const results = all.filter(isResult);
  const titles = new Set(results.map(({ title }) => title));
  const isPart = results.length > Math.max(known.length, 1) && known.every(({ title }) => titles.has(title));
  const isNamed = (hasMore && !known.length) || (isPart && areAlike(results));
  return isNamed ? all : reported;
});
export const entries = untilChanged(() => {
  const results = listings().filter(isResult);
  if (results.some((each) => !names.has(nameIn(each)))) names = new Set(results.map(nameIn));
  return results;
});

export const entryRows = untilChanged(() => new Set(listings().flatMap(({ row }) => row)));

export const isInEntry = (node) => isWithin(entryRows(), node);
