// The numbers of paragraphs.

import { tidy } from "./text.js";
import { citationsIn, datesIn } from "./citations.js";
import { rankOf } from "./sections.js";
import { runningNumbers } from "./counts.js";

/** Whether a list begins with a link and nothing beside it, as "Home > Journals > 2020" does. */
function isOfLinks({ firstElementChild: first }) {
  const link = first.querySelector("a[href]");
  return Boolean(link) && tidy(first.textContent) === tidy(link.textContent);
}

/**
 * The number that a paragraph bears, the form in which it is written, and the text after it. `beside` is the number
 * that stood alone just before.
 */
export function numberOf({ text, block }, previous, beside) {
  const start = text.slice(0, 100);
  if ([...citationsIn(start), ...datesIn(start)].some((fact) => text.startsWith(fact))) return null;
  const [, before = "", number, after = "", rest] =
    /^(para(?:graph)?\.? |¶ ?|[[(])?(\d{1,4})(?:([\]).:]+) ?(?!\d)| )(.+)$/i.exec(text) ?? [];
  // Beside a number of its own, "2008 was a year of drought" has no other, and neither has the item of a list.
  if (beside && !after) return { number: beside.number, form: beside.form, rest: text };
  const item = block.closest("ol > li");
  const isNumbered = item && /^1?$/.test(item.parentElement.type) && !isOfLinks(item.parentElement);
  if (isNumbered && !after && !item.contains(previous?.block)) {
    const place = [...item.parentElement.children].filter((each) => each.matches("li")).indexOf(item);
    const form = item.parentElement.closest("li") ? "inner list" : "list";
    const number = item.value || item.parentElement.start + place;
    // The next item can have it, too: then this one only stands between the numbered ones.
    return item.nextElementSibling?.value === number ? null : { number, form, rest: text };
  }
  return number ? { number: Number(number), form: before + after, rest } : null;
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
  const running = runningNumbers(paragraphs.filter(({ kind, isUnsure }) => kind === "judgment" && !isUnsure));
  return paragraphs.map(({ text, mark, ...rest }) => {
    // Excerpts repeat paragraphs with their numbers.
    const isOwn = running.has(mark) || (rest.kind === "excerpt" && mark?.form);
    return { ...rest, mark, number: isOwn ? String(mark.number) : "", text: isOwn ? mark.rest : text };
  });
}
