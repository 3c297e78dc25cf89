// The numbers of paragraphs.

import { citationsIn, datesIn } from "./citations.js";
import { rankOf } from "./sections.js";

/**
 * The number that a paragraph bears, the form in which it is written, and the text after it. `beside` is the number
 * that stood alone just before.
 */
export function numberOf({ text, block }, previous, beside) {
  if ([...citationsIn(text), ...datesIn(text)].some((fact) => text.startsWith(fact))) return null;
  const item = block.closest("ol > li");
  if (item && !item.contains(previous?.block) && /^1?$/.test(item.parentElement.type)) {
    const place = [...item.parentElement.children].filter((each) => each.matches("li")).indexOf(item);
    const form = item.parentElement.closest("li") ? "inner list" : "list";
    return { number: item.value || item.parentElement.start + place, form, rest: text };
  }
  const [, before = "", number, after = "", rest] =
    /^(para(?:graph)?\.? |¶ ?|[[(])?(\d{1,4})(?:([\]).:]+) ?(?!\d)| )(.+)$/i.exec(text) ?? [];
  if (number) return { number: Number(number), form: before + after, rest };
  return beside && beside.row === block.closest("tr") ? { number: beside.number, form: "beside", rest: text } : null;
}

/**
 * Of the numbers that paragraphs bear, those that run through the whole text. Others belong to lists, tables and
 * quoted judgements; and when two paragraphs bear the same one, nobody knows whose it is.
 */
function runningNumbers(paragraphs) {
  const runs = new Map();
  for (const [place, { mark }] of paragraphs.entries()) {
    if (!mark) continue;
    if (!runs.has(mark.form)) runs.set(mark.form, { last: 0, place: -2, marks: [], others: [] });
    const run = runs.get(mark.form);
    const missing = mark.number - run.last - 1;
    // A paragraph whose own number is not to be seen takes its place all the same.
    if (missing < 0 || missing > (mark.form ? place - run.place - 1 : 0)) {
      run.others.push(mark.number);
      const isNext = mark.number === run.behind?.last + 1;
      run.behind = { first: isNext ? run.behind.first : mark.number, last: mark.number };
    } else {
      run.behind = null;
      run.start ??= place - missing;
      run.marks.push(mark);
      Object.assign(run, { last: mark.number, place });
    }
  }
  const [run] = [...runs.values()].sort((one, other) => other.marks.length - one.marks.length);
  if (!run) return new Set();
  // A short list can stand in a judgement without numbers.
  const { start, place, marks, others } = run;
  const isWhole = marks.length > 9 || (start < 5 && paragraphs.length - place < marks.length + 5);
  // A text can go on with the next paragraph, as where a page has lost its line breaks.
  const holdsNext = ({ number, rest }) => !marks.some((mark) => mark.number === number + 1) &&
    new RegExp(`\\s${number + 1}[.)] ?\\p{Lu}`, "u").test(rest);
  // Where the text ends with a count that goes on from an earlier place, a quotation or list stood in between.
  const { first, last } = run.behind ?? {};
  const isDoubtful = ({ number }) => first > 1 && last > first && number >= first;
  const isSure = (mark) => !others.includes(mark.number) && !holdsNext(mark) && !isDoubtful(mark);
  return new Set(isWhole ? marks.filter(isSure) : []);
}

/** Whether the numbers of these paragraphs go on in later ones, before the next heading of that rank. */
export function numbersGoOn(paragraphs, later, rank) {
  const last = paragraphs.findLast(({ mark }) => mark)?.mark;
  const end = later.findIndex((each) => rank && rankOf(each) && rankOf(each) <= rank);
  return Boolean(last) && later.slice(0, end < 0 ? undefined : end).map((each) => numberOf(each))
    .some((mark) => mark?.form === last.form && mark.number === last.number + 1);
}

/** Gives paragraphs their numbers. What bears one that is not its own keeps it in its text. */
export function numbered(paragraphs) {
  const running = runningNumbers(paragraphs.filter(({ kind }) => kind === "judgment"));
  return paragraphs.map(({ kind, text, block, mark }) => {
    // Excerpts repeat paragraphs with their numbers.
    const isOwn = running.has(mark) || (kind === "excerpt" && mark?.form);
    return { kind, block, number: isOwn ? String(mark.number) : "", text: isOwn ? mark.rest : text };
  });
}
