// Marks of the printed volume in the lines of a judgement: where its pages begin, and the number of each fifth line.

import { wording } from "./wording.js";
import { besideIn, BLOCKS, isRaised, tidy } from "./text.js";

// "*345", "[79]", "|63|", "Page 345", "[p. 312] view scan"
const MARK = /^\W{0,2}(?:(?:view )?(?:page|leaf|p\.) ?)?(\d{1,4})\W{0,2}(?: view scan)?$/i;
// One element can hold the whole judgement.
const isShort = ({ textContent }) => textContent.length < 200;
const numberIn = (element) => (isShort(element) ? Number(MARK.exec(tidy(element.textContent))?.[1]) : NaN);

/** Whether only a page can be written so, unlike "section 354". */
const isMarked = ({ textContent }) => /^\s*(\[.*\]|\|.*\||\*\d+)/.test(textContent);

const textBefore = (element) => besideIn(element, "previousSibling").trim();

/** Whether a sentence speaks of what is marked, as in "at [45]" and "the entry in Folio No. 12". */
const leadsTo = (element) => wording.leadsToPage.test(textBefore(element));

function canBePage(element) {
  if (isMarked(element)) return numberIn(element) > 9 && !leadsTo(element);
  // A site has a class for them. What is merely bold can be a flat or a section.
  return numberIn(element) > 99 && element.className !== "" && !wording.numberLed.test(textBefore(element));
}

/** Whether these numbers count the pages, each in another paragraph unless brackets tell them from others. */
function countPages(elements) {
  // Between paragraphs, a page can begin unseen.
  const isNext = (element, above) => {
    const turned = numberIn(element) - numberIn(above);
    return turned === 1 || (turned > 1 && turned < 4 && /^p(age|g|b)/i.test(element.className));
  };
  const goesOn = (element, place) => !place || (isNext(element, elements[place - 1]) &&
    (isMarked(element) || element.parentNode !== elements[place - 1].parentNode));
  // One alone can be a year, as in "[1969] 2 SCR 11".
  const canBeOnly = (element) =>
    numberIn(element) > 99 && /^\s*\[.*\]/.test(element.textContent) && !/(1[89]|20)\d\d/.test(element.textContent);
  // Those of paragraphs stand at their beginning.
  const isNoParagraphs = (element) => numberIn(element) > 99 || textBefore(element) !== "";
  return elements.every(canBePage) && elements.every(goesOn) && elements.some(isNoParagraphs) &&
    (elements.length > 1 || canBeOnly(elements[0]));
}

/** Whether these numbers count each fifth line. */
const countLines = (elements) => elements.length > 2 && elements.every((element, place) =>
  numberIn(element) === 5 * (place + 1) && element.className && element.parentNode !== elements[place - 1]?.parentNode);

/** The elements that have nothing but the number of a page or line in the middle of a text. */
function numbersIn(root) {
  const isAlone = ({ previousSibling, nextSibling }) => !previousSibling && !nextSibling;
  const found = [...root.querySelectorAll("a, b, em, font, i, small, span, strong")]
    .filter((element) => numberIn(element) && !isRaised(element) && !isAlone(element));
  const alike = Map.groupBy(found, ({ localName, className }) => `${localName}.${className}`);
  return new Set([...alike.values()].filter((some) => countLines(some) || countPages(some)).flat());
}

/** Whether a text is the letters beside the lines of a printed page, which stand below each other. */
const isLetters = (element) =>
  Boolean(element.querySelector("br")) && /^(?=.{3})A?B?C?D?E?F?G?H?$/.test(element.textContent.replace(/\s/g, ""));

/** Whether something else stands in the line of an element. One of its own is left to whoever knows those around it. */
const isWithinLine = (element) =>
  ["previousSibling", "nextSibling"].some((side) => besideIn(element, side).trim() !== "");

/** Whether an element in a line only tells that a page of the printed volume begins, as no reference to one does. */
export function pageMarkFilter(root) {
  const numbers = numbersIn(root);
  const isMark = (text) => wording.volume.test(text) || (/\bpage\b|^\W/i.test(text) && wording.pageMark.test(text));
  // "The receipt on the back of page 4" speaks of one, unless it has brackets.
  const leads = (element, before) => wording.leadsToPage.test(before) ||
    (!/^\s*\W/.test(element.textContent) && !element.className && /\b(of|in|by|the|and)\W*$/i.test(before));
  return (element, before) => numbers.has(element) || (!element.matches(BLOCKS) && isShort(element) && (isLetters(element) ||
    (isMark(tidy(element.textContent)) && !element.closest("a[href]") && !leads(element, before) &&
      isWithinLine(element))));
}
