// Which of the numbers that paragraphs bear run through the whole text. Others belong to lists, tables and quotations.

import { wording } from "./wording.js";
import { isProse, sentenceWords } from "./text.js";

// What speaks against a count, measured in paragraphs: a missing number, or one that may be quoted…
const DOUBT = 2;
// … and that it may be a list, few of which have more items.
const LIST = 12;

/** Whether a text only names the judge who speaks below it, as "G. Rao, J. (for himself)—" does. */
const namesSpeaker = (text) => wording.speaker.test(text) && !sentenceWords(text.replace(/\(.*\)/, "")).length;

/** Whether a list or a quotation follows a text. The first line can also tell who speaks. */
const announces = ({ text }, place) => wording.schedule.test(text) ||
  (/([:—–]| -)[^\p{L}\p{N}]*$/u.test(text) && !namesSpeaker(text) &&
    (place > 0 || (isProse(text) && !wording.delivered.test(text))));

const sentencesIn = (paragraphs) => paragraphs.filter(({ text }) => isProse(text)).length;

/** What speaks against a count that begins here. The judgement's own does so at the top. */
function doubtOfStart(paragraphs, { number, place, isList }) {
  // The first paragraph may have no number.
  if (![1, 2].includes(number) || number > place + 1) return Infinity;
  const above = paragraphs.slice(0, place - number + 1);
  return isList || above.some(({ mark }) => mark) || sentencesIn(above) > 1 ? LIST : 0;
}

/**
 * The numbers of one form. Each has the one before it in the best count that leads to it, and the score of that count:
 * its length without what speaks against it.
 */
function countsOf(paragraphs, form) {
  const found = [];
  for (const [place, { mark }] of paragraphs.entries()) {
    if (mark?.form !== form) continue;
    const { number } = mark;
    const last = found.at(-1);
    const goesOn = last?.number === number - 1;
    const isAnnounced = place > 0 && announces(paragraphs[place - 1], place - 1);
    const first = goesOn ? last.first : number;
    const isList = goesOn ? last.isList : number === 1 && isAnnounced;
    const each = { mark, number, place, first, isList };
    each.score = -doubtOfStart(paragraphs, each);
    for (const before of found) {
      // A paragraph whose own number is not to be seen takes its place all the same.
      const missing = number - before.number - 1;
      if (missing < 0 || missing > (form ? place - before.place - 1 : 0)) continue;
      const score = before.score - missing * DOUBT - (goesOn && before !== last ? LIST : 0);
      if (score > each.score) [each.score, each.before] = [score, before];
    }
    each.score += isAnnounced || wording.provision.test(mark.rest) ? 1 - DOUBT : 1;
    found.push(each);
  }
  return found;
}

/** Whether a count is a list in a judgement without numbers: it is short, and more of the text stands around it. */
function isListIn(paragraphs, count) {
  const [start, end] = [count[0], count.at(-1)];
  const above = sentencesIn(paragraphs.slice(0, start.place - start.number + 1));
  const below = sentencesIn(paragraphs.slice(end.place + 1).filter(({ mark }) => !mark));
  return end.score < (above && below ? Math.min(LIST, 4 * above) : 0);
}

/** Whether a number of a count may as well be that of another paragraph. */
function isDoubtful(count, index, other) {
  const { number, place, score } = count[index];
  const end = count.at(-1);
  const isBelow = other.place > end.place && !other.isList;
  // Perhaps the count goes on there, and the numbers above are quoted.
  if (isBelow && other.first > 1 && end.number - other.number < LIST) return number >= other.number;
  const isBetween = other.place > (count[index - 1]?.place ?? -1) && other.place < place;
  return number === other.number && (isBelow || isBetween || other.score >= score);
}

/** The marks of the paragraphs that surely have a number of their own. */
export function runningNumbers(paragraphs) {
  const forms = new Set(paragraphs.flatMap(({ mark }) => mark?.form ?? []));
  const all = [...forms].map((form) => countsOf(paragraphs, form));
  const [end] = all.flat().sort((one, other) => other.score - one.score);
  const count = [];
  for (let each = end; each; each = each.before) count.unshift(each);
  if (!end || isListIn(paragraphs, count)) return new Set();

  const others = all.find((each) => each.includes(end)).filter((each) => !count.includes(each));
  // A text can go on with the next paragraph, as where a page has lost its line breaks.
  const holdsNext = ({ number, mark }) => !count.some((each) => each.number === number + 1) &&
    new RegExp(`\\s${number + 1}[.)] ?\\p{Lu}`, "u").test(mark.rest);
  const isSure = (each, index) => !holdsNext(each) && !others.some((other) => isDoubtful(count, index, other));
  return new Set(count.filter(isSure).map(({ mark }) => mark));
}
