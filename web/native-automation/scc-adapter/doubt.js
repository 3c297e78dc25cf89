// How far a citation may be another case's. Words that lead to others, as "confirmed in" does, have no end: whatever
// stands before a citation counts, unless it tells of the case itself.

import { wording } from "./wording.js";
import { sentenceWords, tidy } from "./text.js";
import { CITATION, DATE } from "./citations.js";

/** The facts in a line, with dots, commas or dashes between them. Some courts deal with "Customs, Excise and …". */
export const factsIn = (text) => text.replace(CITATION, "|").replace(DATE, "|")
  .split(/\s*(?:[|·•;]|,(?! \S+ and ))\s*|\s[–—-]\s/).filter(Boolean);

export const isCourt = (text) =>
  text.length < 100 && wording.court.test(text) && !/\d/.test(text) && !sentenceWords(text).length;

/** The row that names the columns of a table. It may be the first one, which then names the citation but gives none. */
export function headRow(table) {
  const [first] = table.rows;
  const namesCitation = [...first.cells].some((cell) => wording.labels.citation.test(tidy(cell.textContent)));
  return table.tHead?.rows[0] ?? (namesCitation && !/\d/.test(first.textContent) ? first : null);
}

/** What a table or a list of terms says of a line: the names of its columns and the cells to its left, or its term. */
function namesBeside({ block }) {
  const cell = block.closest("td, th, dd");
  // Old pages stand in a table as a whole.
  if (!cell || cell.textContent.length > 500) return "";
  if (cell.matches("dd")) {
    let term = cell;
    while (term && !term.matches("dt")) term = term.previousElementSibling;
    return term?.textContent ?? "";
  }
  const row = cell.parentElement;
  const names = headRow(row.closest("table"))?.cells ?? [];
  return [...names, ...[...row.cells].slice(0, cell.cellIndex)].map((each) => each.textContent).join(" | ");
}

/** The line above, or above the list that a line stands in, if it may be a name for what follows. */
function nameAbove(lines, index) {
  const item = lines[index].block.closest("li");
  const isAbove = ({ block }) => block.closest("li") === item || !item?.parentElement.contains(block);
  const above = lines.slice(0, index).findLast(isAbove)?.text ?? "";
  return /\d/.test(above) ? "" : above;
}

/** What in a text tells neither the parties in the title nor a day, a citation or a name for one. */
function strangeIn(text, title) {
  const wordsIn = (some) => some.toLowerCase().match(/[\p{L}\p{M}]+/gu) ?? [];
  const own = new Set(wordsIn(title));
  return factsIn(text).flatMap((each) => each.split(/[:()[\]]/)).map(tidy).filter((each) =>
    wordsIn(each.replace(wording.labels.citation, "")).some((word) => !own.has(word) && !wording.beside.test(word)));
}

/**
 * 0 for a citation that stands alone, 1 below a line that may be its name, or behind a court, which can be that of the
 * judgement under appeal, and 2 for any other, also if it is a link, as to the next case in the volume. `before` is
 * the line up to the citation.
 */
export function doubtOf(citation, before, lines, index, title) {
  const links = [...lines[index].block.querySelectorAll("a[href]:not([href^='#'])")];
  if (links.some((link) => tidy(link.textContent).includes(citation))) return 2;
  const beside = strangeIn(`${namesBeside(lines[index])} | ${before}`, title);
  const above = nameAbove(lines, index);
  const isNamed = strangeIn(above, title).some((each) => !isCourt(each));
  if (beside.some((each) => !isCourt(each)) || (isNamed && wording.leadsOn.test(above))) return 2;
  return beside.length || isNamed ? 1 : 0;
}
