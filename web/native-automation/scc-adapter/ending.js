// What a court says last, and what below it may still be its own.

import { wording } from "./wording.js";
import { sentenceWords, tidy } from "./text.js";
import { datesIn } from "./citations.js";
import { cellOf } from "./doubt.js";
import { runningNumbers } from "./counts.js";
import { isSentence } from "./sections.js";
import { apartFrom, ITEM } from "./strangers.js";

/** Whether a judge signs here. "Powers of the President" is a heading, and "Judge" that of a column. */
export const isSignature = ({ text }) => text.length < 150 && sentenceWords(text).length < 2 &&
  wording.signature.test(text) && !/^\p{Lu}\p{Ll}+$/u.test(text) &&
  !/\b(of|the|for|to|by)\b|^\W*(coram|quorum|bench|before|present)\b/i.test(text);

/** The day and the place can stand below a signature. */
const isPlace = ({ text }) => datesIn(text).length > 0 && sentenceWords(text).length < 2;

/** Whether a text says what only a court says of a case. */
export const isOfCase = ({ text }) => isSentence(text) && (wording.ofCase.test(text) || wording.joining.test(text));

/** Whether a text must be the court's. At the top a name only tells who speaks. */
const isCourts = (each, place) =>
  isOfCase(each) || (place > 0 && isSignature(each)) || (each.mark && isSentence(each.text));

/** Tells whether a text stands in another part of the page than these, and is built in another way. */
function apartFilter(own) {
  let part = own[0].block;
  while (!part.contains(own.at(-1).block)) part = part.parentElement;
  // On old pages one cell holds all that a court says.
  const cell = part.closest("td");
  // Numbered paragraphs can be a list, beside which the court goes on.
  const list = part.closest("ol, ul");
  const isBeside = ({ block }) => block.parentElement === list?.parentElement;
  const isUnlike = apartFrom(own);
  return (each) => (cell && !cell.contains(each.block)) ||
    (isUnlike(each) && !part.contains(each.block) && !isBeside(each));
}

/** The place of a court's last text. Those who comment on a judgement speak of its case, too, but apart from it. */
function endOf(own) {
  const running = runningNumbers(own);
  const sure = own.findLastIndex((each, place) => running.has(each.mark) || (place > 0 && isSignature(each)));
  if (sure < 0) return own.findLastIndex(isCourts);
  const isApart = apartFilter(own.slice(0, sure + 1));
  return own.findLastIndex((each, place) => place <= sure || (isCourts(each, place) && !isApart(each)));
}

/** Whether most of a text is links. Its part of the page can hold others, with the same words. */
export function isLinked({ text, block }) {
  const links = [...block.querySelectorAll("a[href]:not([href^='#'])")];
  return links.reduce((rest, link) => rest.replace(tidy(link.textContent), ""), text).length * 2 < text.length;
}

/** Whether a text stands beside others in a table. */
const isInTable = ({ block }) => cellOf(block)?.parentElement.cells.length > 1;

/** Below a court's last words: those that may be the site's, from the first that is no item of them. */
function doubtfulIn(below, isSigned) {
  if (below.some(({ text }) => wording.schedule.test(text))) return [];
  // After "… the following order:", and beside "(b)"
  const isTold = ({ text }, place) => (text.endsWith(":") && ITEM.test(below[place + 1]?.text ?? "")) ||
    /^\(?[\p{L}\d]{1,4}[.)]$/u.test(below[place - 1]?.text ?? "");
  const first = below.findIndex((each, place) => !isPlace(each) && !ITEM.test(each.text) && !isTold(each, place));
  const doubtful = first < 0 ? [] : below.slice(first);
  // No site only speaks in whole sentences.
  return !isSigned && doubtful.every((each) => isSentence(each.text) || isPlace(each)) ? [] : doubtful;
}

/**
 * A judgement without what a site surely says below it: notices, links, and what else is no sentence in a part of its
 * own. What may be either's is kept, and marked as `isUnsure`.
 */
export function withoutNotices(paragraphs) {
  const own = paragraphs.filter(({ kind, isNote }) => kind === "judgment" && !isNote);
  const last = endOf(own);
  if (last < 0) return paragraphs;
  const isApart = apartFilter(own.slice(0, last + 1));
  const isSites = (each) => wording.bySite.test(each.text) ||
    (!isSentence(each.text) && (isApart(each) || isLinked(each)));
  const gone = new Set(own.slice(last + 1).filter(isSites));
  const below = own.slice(last + 1).filter((each) => !gone.has(each));
  const near = below.filter((each) => !isApart(each) && !isInTable(each));
  const unsure = new Set([...below.filter(isApart), ...doubtfulIn(near, isSignature(own[last]))]);
  return paragraphs.filter((each) => !gone.has(each))
    .map((each) => (unsure.has(each) ? { ...each, isUnsure: true } : each));
}
