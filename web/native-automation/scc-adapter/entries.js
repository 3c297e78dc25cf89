// Which parts of the page are results.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";
import { paths } from "./navigation.js";
import { BLOCKS, HEADINGS, MARGIN, pageLines, shown, SILENT, textOf } from "./text.js";
import { all, nameOf, PRESSED } from "./controls.js";
import { citationsIn, datesIn } from "./citations.js";
import { leadsToAnother } from "./facts.js";

/** Whether a link opens a document, and is no reference in the middle of a sentence. */
function isTitle(link) {
  const name = nameOf(link);
  if (wording.fullScreen.test(name) || wording.saveDocument.test(name)) return false;
  const leads = link.pathname === paths.document || wording.parties.test(name) || citationsIn(name).length ||
    link.closest("h1, h2, h3, h4, h5, h6, [role=heading]");
  if (!leads) return false;
  const [before, ...after] = link.closest(BLOCKS).textContent.split(link.textContent);
  const around = [before, ...after].join("");
  return (around.match(/\b[a-z]{2,}\b/g) ?? []).length < 12 && !leadsToAnother(before);
}

/**
 * The entries of the list: each holds a title that opens it, a citation and a date. What lacks one of them, but
 * stands among such entries, is one too.
 */
const listings = untilChanged(() => {
  const CITED = 1, DATED = 2;
  const holds = new Map();
  const mark = (element, trait) => {
    for (let each = element; each && !(holds.get(each) & trait); each = each.parentElement) {
      holds.set(each, holds.get(each) | trait);
    }
  };
  for (const { text, block } of pageLines()) {
    if (citationsIn(text).length) mark(block, CITED);
    if (datesIn(text).length) mark(block, DATED);
  }
  const openers = all("a, button, input[type=button], [role=link], [role=button]");
  const titles = new Set(openers.filter(isTitle));
  const whole = new Set([...titles].map((title) => {
    let around = title;
    while (around && holds.get(around) !== (CITED | DATED)) around = around.parentElement;
    return around;
  }).filter(Boolean));
  const suggested = suggestedOf(whole);
  const lists = listsOf([...whole].filter((each) => !suggested.has(each)));

  const found = new Map();
  const weight = (opener) => {
    if (!titles.has(opener)) return opener.textContent.length;
    // A case is named before those that its excerpts speak of.
    return wording.parties.test(opener.textContent) ? 10_000 : 1000 + opener.textContent.length;
  };
  for (const opener of openers) {
    let row = opener;
    while (row && lists.get(row.parentElement) !== row.tagName) row = row.parentElement;
    if (holds.get(row) && !(found.has(row) && weight(found.get(row)) >= weight(opener))) found.set(row, opener);
  }
  return { results: [...found].map(([row, title]) => ({ row, title })), suggested };
});
export const entries = () => listings().results;

/**
 * The entries that nobody has searched for: they stand in the margin, or below a heading such as "Latest judgments".
 * A list that follows another without a word between them goes on with it.
 */
function suggestedOf(entries) {
  const held = new Map();
  for (const each of entries) for (let up = each; up; up = up.parentElement) held.set(up, (held.get(up) ?? 0) + 1);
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
  return new Set([...entries].filter((each) => isSuggested(each, false)));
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

export const entryRows = untilChanged(() => new Set([...entries().map(({ row }) => row), ...listings().suggested]));

export function isInEntry(element) {
  for (let up = element; up; up = up.parentElement) if (entryRows().has(up)) return true;
  return false;
}
