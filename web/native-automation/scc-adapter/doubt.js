// How far a citation may be another case's. Words that lead to others, as "confirmed in" does, have no end: whatever
// stands before a citation counts, unless it tells of the case itself.

import { wording } from "./wording.js";
import { sentenceWords, tidy } from "./text.js";
import { CITATION, citationsIn, DATE } from "./citations.js";

// "Customs, Excise and …" is the name of one court, and so is "ITAT, Rajkot Bench".
const COMMA = "(?<!\\b(?:itat|ce[gs]t?at|ncla?t)),(?! \\S+ (?:and|&) )";
const BETWEEN_FACTS = new RegExp(`\\s*(?:[|·•;»›>]|(?<!\\S):(?!\\S)|${COMMA})\\s*|\\s[–—/-]\\s`, "i");
// A year, and what printed pages have at their top
const NO_FACT = / \((1[89]|20)\d\d\)|https?:\/\/\S+|\bpage \d+ of \d+/gi;
/** Facts in a line, with dots, commas or dashes between them. */
export const factsIn = (text) => text.replace(CITATION, "|").replace(DATE, "|").replace(NO_FACT, "|")
  .split(BETWEEN_FACTS).filter(Boolean);

/** Whether a text leads to a name in it, as "Confirmed by the Supreme Court" does. */
export const leadsToName = (text) => text.split(/ (?=\p{Lu})/u).some((piece) => wording.leadsOn.test(piece));

export function isCourt(text) {
  const name = text.replace(wording.inThe, "").replace(/^the /i, "");
  // "Tribunal" alone is a word in a menu.
  const isName = name.includes(" ") && text.length < 100 && !/\d/.test(name) && !wording.noCourt.test(name);
  // "Court: Supreme Court" leads to a name, "High Court of Orissa: Cuttack" is one.
  const [, before = name] = /^(.*)\bcourt\b/i.exec(name) ?? [];
  return isName && wording.court.test(name) && !sentenceWords(name.replace(/-/g, "")).length && !leadsToName(before);
}

/** The cell of a table in which a part of the page stands. On old pages one cell holds all. */
export function cellOf(part) {
  const cell = part.closest("table tr > :is(td, th)");
  return cell?.textContent.length < 500 ? cell : null;
}

/** The cells that name a table's columns: its head, or a first row with the word "Citation" above one. */
function columnsOf(cell) {
  const { tHead, rows: [first, second] } = cell.closest("table");
  const isHead = [...first.cells].some((each, place) => wording.labels.citation.test(tidy(each.textContent)) &&
    citationsIn(second?.cells[place]?.textContent ?? "").length > 0);
  return [...(tHead?.rows[0] ?? (isHead ? first : null))?.cells ?? []];
}

export function isColumnName(part) {
  const cell = cellOf(part);
  return Boolean(cell) && columnsOf(cell).includes(cell);
}
export function columnName(part) {
  const cell = cellOf(part);
  return tidy((cell && columnsOf(cell)[cell.cellIndex]?.textContent) ?? "");
}

/** What stands before a part: the term that it explains, or the names of the columns and the cells to its left. */
function besideIn(part) {
  for (let term = part.closest("dd"); term; term = term.previousElementSibling) {
    if (term.matches("dt")) return term.textContent;
  }
  const cell = cellOf(part);
  // Pairs of names and facts can share a row.
  const name = tidy(cell?.previousElementSibling?.textContent ?? "");
  if (wording.labels.citation.test(name) && !citationsIn(name).length) return name;
  const cells = cell ? [...columnsOf(cell), ...[...cell.parentElement.cells].slice(0, cell.cellIndex)] : [];
  return cells.map((each) => each.textContent).join(" | ");
}

/** The line above, or above the list that a line stands in, if it may be a name for what follows. */
function nameAbove(lines, index) {
  const item = lines[index].block.closest("li");
  const isAbove = ({ block }) => block.closest("li") === item || !item?.parentElement.contains(block);
  const above = lines.slice(0, index).findLast(isAbove)?.text ?? "";
  return /\d/.test(above) ? "" : above;
}

/** What in a text is neither one of the parties in the title nor a day, a citation or a name for one. */
function strangeIn(text, title) {
  const wordsIn = (some) => some.toLowerCase().match(/[\p{L}\p{M}]+/gu) ?? [];
  const own = new Set(wordsIn(title));
  return factsIn(text).flatMap((each) => each.split(/[:()[\]]/)).map(tidy).filter((each) =>
    wordsIn(each.replace(wording.labels.citation, "")).some((word) => !own.has(word) && !wording.beside.test(word)));
}

// A warning or an arrow, which can stand alone for "overruled by"
const SIGN = /\p{So}|[\u2190-\u21ff]/u;
/** A picture right before a citation can say the same. */
const followsPicture = (citation, block) => [...block.querySelectorAll("img, svg, [role=img]")].some((picture) => {
  const behind = new Range();
  behind.setStartAfter(picture);
  behind.setEndAfter(block.lastChild);
  return tidy(String(behind)).startsWith(citation);
});

// Not the number in "MANU/SC/1845/2003"
export const yearIn = (text) => /(?<!\/)\b(1[89]|20)\d\d\b/.exec(text)?.[0];

/**
 * The citations in what lines say of a case, the likeliest to be its own with the least doubt:
 * 0 if it stands alone,
 * 1 behind a court, which can be that of the judgement under appeal, before other words, or below a line that may be a
 *   name for others,
 * 2 behind anything else,
 * 3 if that leads to the citation, or if it is a link, as to the next case in the volume.
 * `address` is where the title of the case leads, `date` the day of the decision.
 */
export function citedIn(lines, texts, { title, address, date }) {
  // No report is older than its judgement.
  const isOlder = (citation) => yearIn(citation) < yearIn(date);
  const doubtOf = (citation, before, { text, block }, above) => {
    const isStrange = (each) => strangeIn(each, title).some((fact) => !isCourt(fact));
    const leadsAway = (link) => link.href !== address && tidy(link.textContent).includes(citation);
    const leading = `${besideIn(block)} | ${before}`;
    if ([leading, above].some((each) => isStrange(each) && wording.leadsOn.test(each))) return 3;
    if ([...block.querySelectorAll("a[href]:not([href^='#'])")].some(leadsAway)) return 3;
    if (isStrange(leading) || SIGN.test(leading) || followsPicture(citation, block)) return 2;
    if (!strangeIn(leading, title).length && !isStrange(above) && !isStrange(text)) return 0;
    return isOlder(citation) ? 2 : 1;
  };
  const cited = texts.flatMap((text, index) => [...text.matchAll(CITATION)].map(({ 0: citation, index: at }) => {
    const line = lines[index];
    return { citation, line, doubt: doubtOf(citation, text.slice(0, at), line, nameAbove(lines, index)) };
  }));
  // The day can be another case's, too: then nothing else is left.
  const hasOther = cited.some(({ citation, doubt }) => doubt < 2 && !isOlder(citation));
  return cited.map((each) => (hasOther && !each.doubt && isOlder(each.citation) ? { ...each, doubt: 2 } : each));
}

/** The same texts without those that belong to a less likely citation: the court and the day in its line or row. */
export function likelyOf(lines, texts, cited) {
  const least = Math.min(...cited.map(({ doubt }) => doubt));
  const rowOf = (line) => line.block.closest("tr") ?? line;
  const others = cited.filter(({ doubt }) => doubt > least).map(({ line }) => rowOf(line));
  return texts.map((text, index) => (others.includes(rowOf(lines[index])) ? "" : text));
}
