// What a court says last, and what below it may still be its own.

import { wording } from "./wording.js";
import { isProse, sentenceWords, tidy } from "./text.js";
import { datesIn } from "./citations.js";
import { cellOf } from "./doubt.js";
import { isSentence } from "./sections.js";
import { apartFrom, ITEM } from "./strangers.js";

/** Whether a judge signs here. "Powers of the President" is a heading, and "Judge" that of a column. */
export const isSignature = ({ text }) => text.length < 150 && sentenceWords(text).length < 2 &&
  wording.signature.test(text) && !/^\p{Lu}\p{Ll}+$/u.test(text) &&
  !/\b(of|the|for|to|by)\b|^\W*(coram|quorum|bench|before|present)\b/i.test(text);

/** The day and the place can stand below a signature. */
const isPlace = ({ text }) => datesIn(text).length > 0 && sentenceWords(text).length < 2;

/** Whether a text says what only a court says of a case. */
export const isOfCase = ({ text }) =>
  isSentence(text) && (wording.ofCase.test(text) || wording.joining.test(text));

/** Whether a text must be the court's. At the top a name only tells who speaks. */
const isCourts = (each, place) =>
  isOfCase(each) || (place > 0 && isSignature(each)) || (each.mark && isSentence(each.text));

/** Tells whether a site surely speaks: in a notice, with links, or in a part and form of its own. */
function siteFilter(own) {
  let part = own[0].block;
  while (!part.contains(own.at(-1).block)) part = part.parentElement;
  const isElsewhere = apartFrom(own);
  // A part of the page can hold more than this text.
  const hasLink = ({ text, block }) => [...block.querySelectorAll("a[href]:not([href^='#'])")]
    .map((link) => tidy(link.textContent)).some((name) => name && text.includes(name));
  return (each) => wording.bySite.test(each.text) || (isElsewhere(each) && !part.contains(each.block)) ||
    (!isSentence(each.text) && hasLink(each));
}

/** Whether a text stands beside others in a table. */
const isInTable = ({ block }) => cellOf(block)?.parentElement.cells.length > 1;

/** Those of the texts below a court's last that may be the site's: the first that is no item of it, and all others. */
function doubtfulIn(below) {
  if (below.some(({ text }) => wording.schedule.test(text))) return [];
  // After "… the following order:", and beside "(b)"
  const isTold = ({ text }, place) => (text.endsWith(":") && ITEM.test(below[place + 1]?.text ?? "")) ||
    /^\(?[\p{L}\d]{1,4}[.)]$/u.test(below[place - 1]?.text ?? "");
  const first = below.findIndex((each, place) => !isPlace(each) && !ITEM.test(each.text) && !isTold(each, place));
  return first < 0 ? [] : below.slice(first);
}

/**
 * A judgement without what a site surely says below it. What may be either's is kept, and marked as `isUnsure` if it is
 * more than a few sentences, or stands below a signature.
 */
export function withoutNotices(paragraphs) {
  const own = paragraphs.filter(({ kind, isNote }) => kind === "judgment" && !isNote);
  const last = own.findLastIndex(isCourts);
  if (last < 0) return paragraphs;
  const below = own.slice(last + 1);
  const site = below.findIndex(siteFilter(own.slice(0, last + 1)));
  const gone = new Set(site < 0 ? [] : below.slice(site));
  const doubtful = doubtfulIn(below.filter((each) => !gone.has(each)));
  const told = doubtful.filter((each) => !isInTable(each));
  const isShort = told.length < 4 && told.every((each) => isSentence(each.text) || isPlace(each));
  const unsure = new Set(isShort && !isSignature(own[last]) ? [] : doubtful);
  return paragraphs.filter((each) => !gone.has(each))
    .map((each) => (unsure.has(each) ? { ...each, isUnsure: true } : each));
}
