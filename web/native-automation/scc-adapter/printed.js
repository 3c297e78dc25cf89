// What a printed page leaves in the texts of a converted one: its number, its head and foot, and where each line stood.

import { wording } from "./wording.js";
import { HEADINGS, isProse, lettersIn, sentenceWords } from "./text.js";
import { citationsIn } from "./citations.js";
import { cellOf } from "./doubt.js";
import { numberOf } from "./numbers.js";
import { isSentence, QUOTATIONS, rankOf } from "./sections.js";

const [, judgment] = wording.sections.find(([section]) => section === "judgment");
const REPEATED = [judgment, wording.signature, wording.versus, wording.role];

// "11.4.2016" is a day.
export const isListed = (text) => /^[^\p{L}\p{N}]*(\d{1,3}|\p{L}|[ivx]+)[.)](?!\d{1,2}\.\d{4})/iu.test(text);

// The end of "… under Clause", below which "14.2 of the contract" is no paragraph.
const REFERENCE = new RegExp("(\\b(sections?|articles?|rules?|clauses?|nos?|points?|issues?|claims?|grounds?|items?)|" +
  "\\d,? (and|or|to))\\W*$", "i");

/** Whether a sentence goes on below the mark of a page. */
export function isCut(last, { text, block }) {
  const isApart = !last || wording.versus.test(text) || [last, { block }].some(rankOf) ||
    Boolean(last.block.closest(QUOTATIONS)) !== Boolean(block.closest(QUOTATIONS));
  // "Orchard v." and "Dr." are no ends, but "of it." is one.
  const hasEnded = /([:;?!।]|(?<!\b(\p{L}|\p{Lu}\p{L}|vs))\.)[^\p{L}\p{N}]*$/u.test(last?.text) &&
    !(/\bno\.$/.test(last?.text) && /^\d/.test(text));
  // In a sentence, "R. Thangaraj" is no item.
  const isName = /^\p{Lu}\. ?\p{Lu}/u.test(text) && isProse(last?.text ?? "");
  const isLed = REFERENCE.test(last?.text ?? "") && isProse(last.text);
  if (isApart || hasEnded || (isListed(text) && !isName && !isLed)) return false;
  return /^[\p{Ll}\p{Lo}]/u.test(text) || (/,$/.test(last.text) && last.text.length > 60) ||
    (/[\p{L}\p{N},.]$/u.test(last.text) && sentenceWords(last.text).length > 2 && !wording.delivered.test(last.text));
}

/**
 * Whether a paragraph goes on below the end of a page after a whole sentence: the site says so, or the next number is the
 * one after its own.
 */
export function goesOnBelow(last, lines, place) {
  const line = lines[place];
  if (!last || !isProse(line.text) || isListed(line.text) || rankOf(line) || !/[.”"’]$/.test(last.text.trim())) return false;
  if (last.block.closest(QUOTATIONS) !== line.block.closest(QUOTATIONS)) return false;
  const { className, style } = line.block;
  const isFlush = style?.textIndent === "0px" && last.block.style?.textIndent !== "0px";
  const next = lines.slice(place + 1).find((each) => isProse(each.text) && numberOf(each));
  return /(^|[\s_-])cont(inued|d)?($|[\s_-])/i.test(className) || isFlush ||
    (/^\p{L}/u.test(line.text) && Boolean(next) && numberOf(next).number === numberOf(last)?.number + 1);
}

/** The letters beside the lines of a printed report, which begin anew on each page. */
function lineLetters(lines) {
  const found = lines.filter(({ text }) => /^[A-H]$/.test(text));
  const isBelow = ({ text }, place) => !place || text > found[place - 1].text;
  const pages = found.filter((line, place) => !isBelow(line, place)).length + 1;
  return found.length > Math.max(3, 2 * pages) ? found : [];
}

/** How far down a line was put on its page, if each is. */
const heightOf = ({ start }) => parseFloat(start.parentElement?.closest("[style*=top]")?.style.top);

const formOf = ({ block }) => `${block.localName}.${block.className}`;

/** The lines in groups that stand apart: in another form, on another page, or with an empty line between. */
function groupsOf(lines) {
  const isApart = (line, above) =>
    line.breaks > 1 || heightOf(line) < heightOf(above) || formOf(line) !== formOf(above);
  const groups = [];
  for (const [place, line] of lines.entries()) {
    if (!place || isApart(line, lines[place - 1])) groups.push([]);
    groups.at(-1).push(line);
  }
  return groups;
}

const ITEM = /^(\(?(\d{1,2}|\p{Ll}|[ivx]+)\)|\d{1,2}\.|[•–-]) ?[\p{L}"“]/u;
// "418 THE INDIAN LAW REPORTS [VOL. LIII."
const HEAD = /^(\[[^\]]*\d\] )?\d{2,4} .*\p{Lu}{4}|\p{Lu}{4}.* \d{2,4}$/u;

// So many lines can stand between the last line of a page and the first of the next.
const MOST_BETWEEN = 16;

/** Whether a judgement comes from pages: typed or placed line by line, with their numbers, or with their head. */
function isPrinted(lines) {
  const count = Map.groupBy(lines, ({ text }) => text);
  const cuts = (line, place) => !isProse(line.text) && lettersIn(line.text).length > 8 &&
    count.get(line.text).length > 2 && /^\p{Ll}/u.test(lines[place + 1]?.text ?? "");
  const countsPages = ({ text }) => wording.volume.test(text) || wording.pageMark.test(text) ||
    (!isProse(text) && /^[-–—] ?\d+ ?[-–—] |\(\d+ of \d+\)|\b(page|image|leaf|folio) ?\d/i.test(text));
  // Between sentences, "234" and "235" count the pages, too.
  const numbers = [...count.keys()].filter((text) => /^\d{2,4}$/.test(text) && count.get(text).length === 1).map(Number);
  const areCounted = numbers.length > 1 && numbers.every((each, place) => !place || each === numbers[place - 1] + 1);
  return areCounted || lines.some(countsPages) || lines.some(cuts) ||
    lines.filter((line) => line.block.matches("pre") || heightOf(line) > 0).length > lines.length / 2;
}

/** Whether a line stands in a table of the court's own: those of a page's head have one row. */
const isInTable = ({ block }) => cellOf(block)?.closest("table").rows.length > 1;

/** Tells of lines whether they can stand at the head or foot of a page, and whether they surely do. */
function headFilters(lines) {
  // Pages differ by their numbers, and cases do, too.
  const nameOf = ({ text }) => (lettersIn(text).length > 3 && !wording.caseNumber.test(text) ? lettersIn(text) : text);
  const alike = [...Map.groupBy(lines, nameOf).values()];
  const counts = new Map(alike.flatMap((some) => some.map((line) => [line, some.length])));
  const countOf = (line) => counts.get(line);
  const goesOn = ({ text }) => /^\p{Ll}+[ ,;.]/u.test(text) && (sentenceWords(text).length > 1 || /[.;]$/.test(text));
  const says = ({ text }) => isProse(text) || (isSentence(text) && sentenceWords(text).length > 0);
  // The court can list things within a sentence.
  const canBe = (line) => wording.pageMark.test(line.text) || ((countOf(line) > 2 || !says(line)) &&
    !goesOn(line) && !ITEM.test(line.text) && !isInTable(line) && !line.block.closest(HEADINGS));
  const isRepeated = (line) =>
    wording.pageMark.test(line.text) || /^\d{1,4}( ?\/ ?\d{1,4})?$/.test(line.text) || countOf(line) > 1;
  const isHead = (line) => isRepeated(line) || wording.caseNumber.test(line.text) ||
    (HEAD.test(line.text) && !sentenceWords(line.text).length);
  const spelled = Map.groupBy(lines, ({ text }) => text);
  const isSame = ({ text }) => wording.pageMark.test(text) || /^\d{3,4}$/.test(text) ||
    (/\d{3}/.test(text) && spelled.get(text).length > 1);
  return { nameOf, canBe, isRepeated, isHead, isSame };
}

/** What stands between the halves of the sentences that end one page and begin the next. */
function betweenPages(lines, { canBe, isRepeated, isHead }) {
  const apart = new Set(groupsOf(lines).filter((group) => group.every(canBe)).flat());
  const found = [];
  for (const [place, line] of lines.entries()) {
    if (!isProse(line.text)) continue;
    const isLikeIt = (each) => heightOf(each) > 0 && formOf(each) === formOf(line);
    const below = lines.slice(place + 1, place + MOST_BETWEEN);
    const next = below.find((each) => !canBe(each) ||
      !(isRepeated(each) || (apart.has(each) && (!isLikeIt(each) || isHead(each)))));
    const between = below.slice(0, Math.max(0, below.indexOf(next)));
    if (!between.some(isHead) || !isCut(line, next)) continue;
    // A number alone can be that of the next paragraph.
    const isTyped = (next.block.matches("pre") || heightOf(next) > 0) && formOf(next) === formOf(line);
    const goesOn = /^[\p{Ll}\p{Lo}]/u.test(next.text) || (isTyped && between.some(({ text }) => /\p{L}/u.test(text)));
    if (goesOn) found.push(...between);
  }
  return found;
}

/** What stands below a sentence beside the number of a page, and is the same on others. */
const besideNumbers = (lines, isSame) => lines.flatMap((line, place) => {
  if (!isProse(line.text)) return [];
  const below = lines.slice(place + 1, place + MOST_BETWEEN);
  const same = below.slice(0, Math.max(0, below.findIndex((each) => !isSame(each))));
  return same.some(({ text }) => wording.pageMark.test(text)) ? same : [];
});

/** What each page of a printed or converted judgement has at its head, its foot and its margin. */
export function linesOfPages(lines) {
  if (!isPrinted(lines)) return new Set();
  const isVolume = ({ text }) => wording.volume.test(text) && !citationsIn(text).length;
  const sure = new Set([...lineLetters(lines), ...lines.filter(isVolume)]);
  const others = lines.filter((line) => !sure.has(line));
  const filters = headFilters(others);
  const found = new Set([...sure, ...betweenPages(others, filters)]);
  // They also stand between paragraphs.
  const heads = new Set([...found].map(filters.nameOf).filter((name) => lettersIn(name).length > 8));
  const isAnother = (line) => heads.has(filters.nameOf(line)) && filters.canBe(line) &&
    !REPEATED.some((name) => name.test(line.text));
  return new Set([...found, ...besideNumbers(others, filters.isSame), ...others.filter(isAnother)]);
}

/**
 * Tells whether a line of a converted page belongs to the one above it, because those that begin with a small letter are
 * built so, and those that begin with a number are not.
 */
export function builtToGoOn(lines) {
  const formsOf = (pattern) => lines.filter(({ text }) => pattern.test(text) && isProse(text)).map(formOf);
  const going = new Set(formsOf(/^\p{Ll}{2}/u));
  const numbered = formsOf(/^\(?\d{1,3}[.)] ?\D/);
  const isTold = numbered.length > 2 && !numbered.some((form) => going.has(form));
  return (line, last) => isTold && going.has(formOf(line)) && !isListed(line.text) &&
    [last?.text ?? "", line.text].every(isProse);
}

const middleOf = (numbers) => numbers.toSorted((one, other) => one - other)[Math.floor(numbers.length / 2)];

/** Tells whether a line belongs to the one above it: each was put in its place, and more room parts the paragraphs. */
export function nearnessFilter(lines) {
  const gapAbove = (line, above) => heightOf(line) - heightOf(above);
  const gaps = lines.slice(1).map((line, place) => gapAbove(line, lines[place])).filter((gap) => gap > 0);
  const usual = middleOf(gaps);
  const isNear = (gap) => gap > 0 && gap < usual * 1.2;
  const areParted = gaps.length > lines.length / 2 && gaps.filter((gap) => !isNear(gap)).length > gaps.length / 10;
  const length = middleOf(lines.filter(({ text }) => isProse(text)).map(({ text }) => text.length));
  // The last line of a paragraph is short, and so are those about the case.
  const isFull = ({ text }) => text.length > length * 0.75;
  return (line, above) => areParted && Boolean(above) && isFull(above) && isNear(gapAbove(line, above)) &&
    !(isListed(line.text) && /\p{L}/u.test(line.text)) && !wording.versus.test(line.text);
}
