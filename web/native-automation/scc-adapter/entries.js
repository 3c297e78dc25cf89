// Which parts of the page are results. The row of each is a list of nodes side by side: one element, or as many as stand
// between two titles.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";
import { paths } from "./navigation.js";
import { BLOCKS, HEADINGS, linesOf, MARGIN, pageLines, shown, SILENT, textOf } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { citationsIn, datesIn } from "./citations.js";
import { leadsToAnother } from "./facts.js";

const ROWS = "li, tr, article, [role=listitem], [role=row], [role=article]";

const isElement = (node) => node.nodeType === Node.ELEMENT_NODE;
const isBlock = (node) => isElement(node) && node.matches(BLOCKS);

export const linesIn = (row) => linesOf(row[0].parentElement, shown, row);

/** What stands in the line of a link on one side of it. */
function besideIn(link, side) {
  let text = "";
  for (let node = link; ;) {
    while (!node[side]) if (isBlock(node = node.parentNode)) return text;
    node = node[side];
    if (isBlock(node)) return text;
    text = side === "previousSibling" ? node.textContent + text : text + node.textContent;
  }
}

/** Whether a link opens a document, and is no reference in the middle of a sentence. */
function isTitle(link) {
  const name = nameOf(link);
  if (wording.fullScreen.test(name) || wording.saveDocument.test(name)) return false;
  const leads = link.pathname === paths.document || wording.parties.test(name) || citationsIn(name).length ||
    link.closest(HEADINGS);
  if (!leads) return false;
  const before = besideIn(link, "previousSibling");
  const around = before + besideIn(link, "nextSibling");
  return (around.match(/\b[a-z]{2,}\b/g) ?? []).length < 12 && !/^(…|\.\.\.)/.test(before.trim()) &&
    !leadsToAnother(before);
}

const CITED = 1, DATED = 2, WHOLE = CITED | DATED;
const traitsIn = (text) => (citationsIn(text).length && CITED) | (datesIn(text).length && DATED);

/** What each part of the page holds: a citation, a date, or both. */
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

/** The rows in a part of the page that its titles divide, each from the line of a title to the next. */
function rowsBetween(titles, part) {
  const first = new Map(titles.toReversed().map((title) => {
    let node = title;
    while (node.parentNode !== part) node = node.parentNode;
    while (!isBlock(node) && node.previousSibling && !isBlock(node.previousSibling)) node = node.previousSibling;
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
  // Nobody knows what ends the last one: it is as long as the others.
  rows.at(-1).row.splice(Math.max(1, ...rows.slice(0, -1).map((each) => each.row.length)));
  for (const each of rows) while (each.row.length > 1 && !linesIn(each.row.slice(-1)).length) each.row.pop();
  return rows;
}

/**
 * The rows in a part of the page that holds several titles, if each has a citation and a date. They look alike, unlike
 * the cases that an excerpt speaks of.
 */
function dividedRows(part, own, titles) {
  const formOf = (title) => {
    const form = [];
    for (let each = title; each !== part; each = each.parentElement) form.push(each.tagName);
    return form.join();
  };
  const within = titles.filter((title) => part.contains(title) && title !== part);
  for (const form of new Set(own.map(formOf))) {
    const rows = rowsBetween(within.filter((title) => formOf(title) === form), part);
    const isWhole = ({ title, row }) =>
      own.includes(title) && traitsIn(linesIn(row).map(({ text }) => text).join("\n")) === WHOLE;
    if (rows.filter(isWhole).length > 1) return rows;
  }
  return null;
}

/**
 * The rows that hold an entry: a title that opens it, a citation and a date. Hits can also stand in their list without an
 * element of their own, as a heading with a paragraph below it: then their titles divide it.
 */
function wholeRows(titles, holds) {
  const parts = Map.groupBy(titles, (title) => {
    let part = title;
    while (part && holds.get(part) !== WHOLE) part = part.parentElement;
    return part;
  });
  parts.delete(null);
  /** Among others like it, a row can name several connected cases. */
  const isRow = (part, own) => {
    const row = part.closest(ROWS);
    const others = [...row?.parentElement.children ?? []].filter((each) =>
      each !== row && each.tagName === row.tagName && holds.get(each) === WHOLE);
    return others.length >= own.length;
  };
  const divided = new Map();
  for (const [part, own] of parts) {
    const rows = own.length > 1 && !isRow(part, own) && dividedRows(part, own, titles);
    if (rows) divided.set(part, rows);
  }
  const isApart = (part) => [...divided.keys()].every((each) => !each.contains(part) && !part.contains(each));
  return [...parts.keys()].flatMap((part) => divided.get(part) ?? (isApart(part) ? [{ row: [part] }] : []));
}

/** The results, and what the site suggests. What lacks a citation or a date, but stands among entries, is one too. */
const listings = untilChanged(() => {
  const holds = traitsOfParts();
  const openers = all("a, button, input[type=button], [role=link], [role=button]");
  const titles = new Set(openers.filter(isTitle));
  const rows = wholeRows([...titles], holds);
  const suggested = suggestedOf(rows);
  const own = rows.filter((each) => !suggested.has(each));
  const divided = own.filter(({ title }) => title);
  const taken = new Set(divided.flatMap(({ row }) => [row[0].parentElement, ...row]));
  const lists = listsOf(own.filter(({ title }) => !title).map(({ row: [part] }) => part));

  const found = new Map();
  const weight = (opener) => {
    if (!titles.has(opener)) return opener.textContent.length;
    // A case is named before those that its excerpts speak of.
    return wording.parties.test(opener.textContent) ? 10_000 : 1000 + opener.textContent.length;
  };
  for (const opener of openers) {
    let row = opener;
    while (row && !taken.has(row) && lists.get(row.parentElement) !== row.tagName) row = row.parentElement;
    if (!holds.get(row) || taken.has(row)) continue;
    if (!(found.has(row) && weight(found.get(row)) >= weight(opener))) found.set(row, opener);
  }
  const follows = (one, other) => one.title.compareDocumentPosition(other.title) & Node.DOCUMENT_POSITION_PRECEDING;
  const results = [...divided, ...[...found].map(([row, title]) => ({ title, row: [row] }))];
  return { results: results.sort((one, other) => (follows(one, other) ? 1 : -1)), suggested };
});
export const entries = () => listings().results;

/**
 * The rows that nobody has searched for: they stand in the margin, or below a heading such as "Latest judgments". A list
 * that follows another without a word between them goes on with it.
 */
function suggestedOf(rows) {
  const held = new Map();
  const hold = (part) => held.set(part, (held.get(part) ?? 0) + 1);
  for (const { row } of rows) {
    row.forEach(hold);
    for (let up = row[0].parentElement; up; up = up.parentElement) hold(up);
  }
  const answers = new Map();
  const look = (part, hasWords) => {
    if (!part || part === document.body) return false;
    if (part.matches(MARGIN) || wording.suggested.test(part.getAttribute("aria-label") ?? "")) return true;
    let isApart = false;
    for (let above = part.previousElementSibling; above; above = above.previousElementSibling) {
      // What stands in the margin ends there.
      if (held.has(above) && above.matches(MARGIN)) continue;
      if (held.has(above)) {
        const isRow = held.get(above) === 1 && above.tagName === part.tagName;
        return !isApart && (isRow || !hasWords) && Boolean(answers.get(above));
      }
      if (above.matches(SILENT) || !shown(above)) continue;
      const text = above.textContent.length < 200 ? textOf(above) : "…";
      const isHeading = above.matches(HEADINGS) || above.querySelector(HEADINGS);
      // A link or button of that name leads to such a list elsewhere.
      const control = above.matches(PRESSED) ? above : above.querySelector(PRESSED);
      const isControl = !isHeading && control && textOf(control) === text;
      if (!isControl && wording.suggested.test(text)) return true;
      if (isHeading) return false;
      isApart ||= Boolean(text);
    }
    return isSuggested(part.parentElement, hasWords || isApart);
  };
  const isSuggested = (part, hasWords) => {
    const answer = look(part, hasWords);
    answers.set(part, answer);
    return answer;
  };
  return new Set(rows.filter(({ row }) => {
    const answer = isSuggested(row.find(isElement), false);
    row.forEach((node) => answers.set(node, answer));
    return answer;
  }));
}

/** The lists that hold such entries, each with the kind of element that an entry is in it. */
function listsOf(entries) {
  const whole = new Set(entries);
  const inside = new Map();
  for (const each of whole) {
    for (let up = each.parentElement; up; up = up.parentElement) inside.set(up, (inside.get(up) ?? 0) + 1);
  }
  // Whatever holds another one is a list itself. An entry reaches as far as it is alone.
  const single = [...whole].filter((each) => !inside.has(each));
  return new Map(single.map((each) => {
    let row = each.closest("li, tr, article, [role=listitem], [role=row], [role=article]") ?? each;
    while (single.length > 1 && inside.get(row.parentElement) === 1) row = row.parentElement;
    return [row.parentElement, row.tagName];
  }));
}

export const entryRows = untilChanged(() =>
  new Set([...entries(), ...listings().suggested].flatMap(({ row }) => row)));

export function isInEntry(node) {
  for (let up = node; up; up = up.parentNode) if (entryRows().has(up)) return true;
  return false;
}
