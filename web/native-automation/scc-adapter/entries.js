// The results on the page, and the lists in which they stand.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { HEADINGS, MARGIN, pageLines, textOf } from "./text.js";
import { controlNamed, PRESSED } from "./controls.js";
import { tellsOfMoreThan, tellsOfNone } from "./amounts.js";
import { findRows, NAMED, REPORTED } from "./rows.js";

const isHeading = ({ start }) => Boolean(start.parentElement.closest(HEADINGS));

/** What groups results by court or year begins no other list. */
const isGroup = (text) => text.length < 60 &&
  (wording.court.test(text) || /^(\p{L}+ )?(1[89]|20)\d\d( \(\d+\))?$/u.test(text));

/** Whether a line names a list that nobody has searched for, and not a link or button that leads to it. */
function namesSuggested(line, row) {
  if (!wording.suggested.test(line.text)) return false;
  if (!isHeading(line) && line.start.parentElement.closest(PRESSED)) return false;
  // It says no more beside the row.
  let part = line.block;
  while (!part.parentElement.contains(row)) part = part.parentElement;
  return textOf(part) === line.text;
}

const isInMargin = ([row]) => Boolean((row.closest ? row : row.parentElement).closest(MARGIN));

/** Whether nobody has searched for a list, because it has a name such as "Latest judgments". */
function isSuggested([row], above) {
  for (let part = row; part; part = part.parentElement) {
    if (wording.suggested.test(part.getAttribute?.("aria-label") ?? "")) return true;
  }
  const heading = Math.max(0, above.findLastIndex(isHeading));
  return above.slice(heading).some((line) => namesSuggested(line, row));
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
    if (isInMargin(entry.row)) {
      entry.list = { isSuggested: true };
      continue;
    }
    const list = entry.row[0].parentElement;
    const before = last?.row[0].parentElement;
    const goesOn = list === before ? !above.some(isHeading)
      : !above.length && list.parentElement === before?.parentElement;
    entry.list = goesOn ? last.list : { isSuggested: isSuggested(entry.row, above) };
    last = entry;
    above = [];
  }
  return [...seen];
}

const isResult = ({ list }) => !list.isSuggested;
const areAlike = (rows) => new Set(rows.map(({ row: [first] }) => first.nodeName)).size === 1;

/** Whether the page has more results than so many, and no judgement, which names other cases, in their place. */
const hasMoreThan = (count) => isAt(paths.results) && tellsOfMoreThan(count, pageLines()) &&
  !tellsOfNone(pageLines()) && !controlNamed(wording.backToResults);

/** Sites can tell no more of a case than its parties. An excerpt can give a citation and a date to one of many, too. */
const listings = untilChanged(() => {
  const reported = listed(findRows(REPORTED));
  const count = reported.filter(isResult).length;
  if (count > 1 || !hasMoreThan(count)) return reported;
  const named = listed(findRows(NAMED));
  return !count || areAlike(named.filter(isResult)) ? named : reported;
});
export const entries = untilChanged(() => listings().filter(isResult));

export const entryRows = untilChanged(() => new Set(listings().flatMap(({ row }) => row)));

export function isInEntry(node) {
  for (let up = node; up; up = up.parentNode) if (entryRows().has(up)) return true;
  return false;
}
