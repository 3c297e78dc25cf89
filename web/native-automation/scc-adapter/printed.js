// What a printed page leaves in the texts of a converted one: its number, its head and foot, and where each line stood.

import { wording } from "./wording.js";
import { BLOCKS, HEADINGS, isProse, isRaised, lettersIn, tidy } from "./text.js";
import { cellOf } from "./doubt.js";
import { isSentence } from "./sections.js";

const PAGE_NUMBER = /^\W?(?:(?:view )?(?:page|leaf) )?(\d{3,4})\W?$/i;

/**
 * The elements that have nothing but the number of a page in the middle of a text, each one more than the last. Without
 * brackets each must stand in another paragraph: "sections 354 and 355" are no pages.
 */
function pageNumbersIn(root) {
  const numberIn = ({ textContent }) => Number(PAGE_NUMBER.exec(tidy(textContent))?.[1]);
  const isBracketed = ({ textContent }) => /^\s*\[.*\]\s*$/.test(textContent);
  const isPage = (element) => isBracketed(element) || !wording.numberLed.test(element.previousSibling.textContent);
  const found = [...root.querySelectorAll("a, b, em, font, i, small, span, strong")].filter((element) =>
    numberIn(element) && element.previousSibling && isPage(element) && !element.querySelector("*") && !isRaised(element));
  const alike = Map.groupBy(found, ({ localName, className }) => `${localName}.${className}`);
  const goesOn = (element, place, others) => !place || (numberIn(element) === numberIn(others[place - 1]) + 1 &&
    (isBracketed(element) || element.parentNode !== others[place - 1].parentNode));
  // One alone can be a year, as in "[1969] 2 SCR 11".
  const isAlone = (element) => isBracketed(element) && !/(1[89]|20)\d\d/.test(element.textContent);
  const isRunning = (some) => some.every(goesOn) && (some.length > 1 || isAlone(some[0]));
  return new Set([...alike.values()].filter(isRunning).flat());
}

/** Whether an element in a line only tells that a page of the printed volume begins, as no reference to one does. */
export function pageMarkFilter(root) {
  const numbers = pageNumbersIn(root);
  return (element, before) => numbers.has(element) ||
    (!element.matches(BLOCKS) && wording.pageMark.test(element.textContent) &&
      !element.closest("a[href]") && !/\b(at|on|from|see|vide)\W*$/i.test(before));
}

const [, judgment] = wording.sections.find(([section]) => section === "judgment");
const REPEATED = [judgment, wording.signature, wording.versus, wording.role];

/** How far down a line was put on its page, if each is. */
const heightOf = ({ start }) => parseFloat(start.parentElement?.closest("[style*=top]")?.style.top);

/** Whether a line stands next to the end of a page on which each was put in its place. */
const besideBreak = (lines, place) => [-2, -1, 0, 1].some((offset) => {
  const [above, below] = [lines[place + offset], lines[place + offset + 1]];
  return Boolean(above && below) && heightOf(below) < heightOf(above);
});

/** What stands at the head or foot of each page of a converted file, in the middle of sentences. */
export function runningLines(lines) {
  const canBe = (line) => !/^\p{Ll}/u.test(line.text) && !cellOf(line.block) && !line.block.closest(HEADINGS) &&
    !REPEATED.some((pattern) => pattern.test(line.text));
  const goesOn = (place) => lines.slice(place + 1, place + 4).some(({ text }) => /^\p{Ll}/u.test(text));
  const cutting = new Set(lines.filter((_, place) => goesOn(place)));
  // The court can say a sentence again, and not within another.
  const isWithin = (line) => !isSentence(line.text) || /[\p{L}\p{N},]$/u.test(lines[lines.indexOf(line) - 1]?.text);
  const isRunning = (some) => some.length > 2 && lettersIn(some[0].text).length > 8 && some.every(canBe) &&
    some.some((line) => cutting.has(line) && isWithin(line));
  const running = [...Map.groupBy(lines, ({ text }) => lettersIn(text)).values()].filter(isRunning).flat();
  const isPageHead = ({ text }) => !isProse(text) && (wording.caseNumber.test(text) || wording.pageMark.test(text));
  return new Set([...running, ...lines.filter((line, place) => isPageHead(line) && besideBreak(lines, place))]);
}

// "11.4.2016" is a day.
export const isListed = (text) => /^[^\p{L}\p{N}]*(\d{1,3}|\p{L}|[ivx]+)[.)](?!\d{1,2}\.\d{4})/iu.test(text);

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
