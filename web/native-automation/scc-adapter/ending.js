// Where a court stops speaking, and a site goes on in the same form.

import { wording } from "./wording.js";
import { isProse, sentenceWords, tidy } from "./text.js";
import { datesIn } from "./citations.js";
import { cellOf } from "./doubt.js";
import { lastNumbered } from "./counts.js";
import { isSentence, namesAuthor } from "./sections.js";
import { apartFrom, ITEM } from "./strangers.js";

/** Whether a judge signs here. "Powers of the President" is a heading, and "Judge" that of a column. */
export const isSignature = ({ text }) => text.length < 150 && sentenceWords(text).length < 2 &&
  wording.signature.test(text) && !/^\p{Lu}\p{Ll}+$/u.test(text) &&
  !/\b(of|the|for|to|by)\b|^\W*(coram|quorum|bench|before|present)\b/i.test(text);

/** The day and the place can stand below a signature. */
const isPlace = ({ text }) => datesIn(text).length > 0 && sentenceWords(text).length < 2;

/** Whether another judge begins to speak at a place. */
function beginsOpinion(own, place) {
  const [{ text }, next] = own.slice(place, place + 2);
  if (namesAuthor(text) || wording.delivered.test(text)) return true;
  if (!next || !wording.speaker.test(text)) return false;
  const { mark } = next;
  const goesOn = () => own.slice(0, place).some((each) =>
    each.mark?.form === mark.form && each.mark.number === mark.number - 1);
  return wording.joining.test(next.text) || (mark && isProse(next.text) && (mark.number === 1 || goesOn()));
}

/** Whether a text is one of a list, or stands beside others in a table, as what became of earlier cases can. */
const isListed = ({ block }) => Boolean(block.closest("li")) ||
  [...cellOf(block)?.parentElement.cells ?? []].filter((cell) => tidy(cell.textContent)).length > 1;

/** The place of the last text that must be the court's, if anything tells, and whether a judge has signed there. */
function endOf(own, numbered) {
  const opening = own.findLastIndex((_, place) => beginsOpinion(own, place));
  const isOutcome = (each) => wording.outcome.test(each.text) && (numbered >= 0 || !isListed(each));
  // Courts quote earlier orders to their end.
  const lastOf = (ends) => own.findLastIndex((each, place) => place > Math.max(opening, numbered) && ends(each) &&
    !/["”]$/.test(each.text) && own.slice(0, place).some(({ text }) => isProse(text)));
  const signs = [isSignature, isOutcome, (each) => numbered < 0 && wording.decides.test(each.text)];
  const ends = signs.map(lastOf);
  const end = ends.find((place) => place >= 0) ?? numbered;
  return end < opening ? {} : { end, isSigned: end === ends[0] };
}

/** Tells whether a site surely speaks below a judgement: with links, or in a part and form of its own. */
function siteFilter(own, isApart) {
  let part = own[0].block;
  while (!part.contains(own.at(-1).block)) part = part.parentElement;
  const hasLink = ({ block }) => Boolean(block.querySelector("a[href]:not([href^='#'])"));
  return (each) => (isApart(each) && !part.contains(each.block)) ||
    (!isSentence(each.text) && !/^\W*\d/.test(each.text) && hasLink(each));
}

const isSchedule = ({ text }) => wording.schedule.test(text);

/** The texts below a judgement that may be the court's, and how many of them are: they decide, or belong to others. */
function ownBelow(own, below) {
  const isApart = apartFrom(own);
  const upTo = (some, end) => some.slice(0, end < 0 ? undefined : end);
  const near = upTo(below, below.findIndex(siteFilter(own, isApart)));
  const decided = near.findLastIndex((each, place) => wording.decides.test(each.text) || (place < 2 && isPlace(each)));
  const possible =
    upTo(near, near.findIndex((each, place) => place > decided && isSentence(each.text) && isApart(each)));
  const end = possible.findIndex((each, place) => place > decided && !isSchedule(each) && !ITEM.test(each.text));
  return { possible, count: end < 0 ? possible.length : end };
}

/**
 * A judgement without what a site says below it. Below a judge's signature a court only adds decisions, schedules and
 * notes, but among paragraphs without numbers it can be a quoted one. Elsewhere what may be the court's is kept, and
 * marked as `isUnsure` if it is more than a few sentences at the end of the page.
 */
export function withoutNotices(paragraphs) {
  const own = paragraphs.filter(({ kind }) => kind === "judgment");
  const numbered = lastNumbered(own);
  const { end = -1, isSigned } = endOf(own, numbered);
  if (end < 0) return paragraphs;
  const below = own.slice(end + 1).filter(({ isNote }) => !isNote);
  const { possible, count } = ownBelow(own.slice(0, end + 1), below);
  const isOver = isSigned && numbered >= 0 && !possible.some(isSchedule);
  const isShort = possible.length === below.length && below.length < 4 &&
    below.every((each) => isSentence(each.text) || isListed(each));
  const gone = new Set(below.slice(isOver ? count : possible.length));
  const unsure = new Set(isShort ? [] : possible.slice(count));
  return paragraphs.filter((each) => !gone.has(each))
    .map((each) => (unsure.has(each) ? { ...each, isUnsure: true } : each));
}
