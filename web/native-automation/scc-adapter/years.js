// The range of years in which a search looks.

import { wording } from "./wording.js";
import { tidy } from "./text.js";
import { fill, groupOf, nameOf, near, turn } from "./controls.js";

/** Whether a field looks like one for a year: a list of them, or a box for four digits. */
export const takesYear = (field) => field.matches("select")
  ? [...field.options].filter(({ text }) => /^(19|20)\d\d$/.test(tidy(text))).length > 4
  : field.size === 4 || field.maxLength === 4;

const FIELDS = "select, input:not([type=hidden], [type=radio], [type=checkbox], [type=submit], [type=reset], " +
  "[type=button], [type=image])";

/** Whether a field is one end of a range. "Words to look for" is none. */
const isEnd = (field) => !wording.words.test(nameOf(field)) &&
  [wording.from, wording.to].some((end) => end.test(nameOf(field)));

/** Whether a field is only for a year, unlike one for "Words, party or year". */
export function isForYear(field) {
  const said = `${nameOf(field)} ${field.placeholder ?? ""}`;
  return !wording.words.test(said) && wording.year.test(`${said} ${groupOf(field)}`);
}

/** Its first end before its second. */
export function yearFields() {
  const ends = [];
  for (const field of document.querySelectorAll(FIELDS)) {
    // One name can stand for both, as in "Years from / to: [ ] - [ ]".
    const goesOn = ends.length === 1 && takesYear(field) && !/\p{L}/u.test(nameOf(field));
    const isOne = goesOn || isForYear(field) || (field.matches("select") && takesYear(field)) ||
      (isEnd(field) && (takesYear(field) || near(field, wording.year, 300)));
    if (isOne) ends.push(field);
  }
  const first = ends.find((field) => wording.from.test(nameOf(field))) ?? ends[0];
  const others = ends.filter((field) => field !== first);
  return [first, others.find((field) => wording.to.test(nameOf(field))) ?? others[0]];
}

/** The first or last day of a year, if the field wants a day. */
function asWanted(field, year, isLast) {
  const [day, month] = isLast ? ["31", "12"] : ["01", "01"];
  if (field.type === "date") return `${year}-${month}-${day}`;
  if (field.type === "month") return `${year}-${month}`;
  const said = [field.placeholder, field.title, nameOf(field), field.nextSibling?.textContent].join(" ");
  const [form] = /\b(dd|mm|yyyy)([./-])(dd|mm)\2(dd|yyyy)\b/i.exec(said) ?? [String(year)];
  return form.toLowerCase().replace("yyyy", year).replace("dd", day).replace("mm", month);
}

const yearIn = (text) => Number(/(?<!\d)(1[89]|20)\d\d(?!\d)/.exec(text)?.[0] ?? 0);
const chosenIn = (field) => yearIn(field?.selectedOptions?.[0]?.text ?? field?.value);

/** The first or last year that a field takes, if it tells. */
function outermost(field, isLast) {
  if (!field.matches("select")) return yearIn(isLast ? field.max : field.min);
  const years = [...field.options].map(({ text }) => yearIn(text)).filter(Boolean);
  return isLast ? Math.max(...years) : Math.min(...years);
}

/** Types a year, or picks it from a list. None means any. */
function enter(field, year, isLast) {
  if (!field.matches("select")) {
    const text = year ? asWanted(field, year, isLast) : "";
    fill(field, text);
    return field.value === text;
  }
  const option = [...field.options].find(({ text }) => (year ? tidy(text) === String(year) : !/\d/.test(text)));
  if (option) turn(option);
  return Boolean(option);
}

/** Takes off the year of an earlier search, which can still be there. */
function clear(field, isLast, isRange) {
  const before = field.value;
  if (enter(field)) return;
  // One of a slider can't be empty, and would take the first year of all.
  const widest = isRange && outermost(field, isLast);
  if (widest) enter(field, widest, isLast);
  else if (!field.matches("select")) fill(field, before);
}

/** Enters a range of years, and gives those that the site doesn't take. */
export function enterYears(from, to) {
  const [first, last] = yearFields();
  // Where it has only one field, a search takes one year and no range.
  const isForOne = first && !last && !isEnd(first);
  if (isForOne && from !== to) return [...enterYears(), from, to].filter(Boolean);
  const ends = isForOne ? [[first, from]] : [[first, from], [last, to]];
  for (const [field, year] of ends) if (!year && chosenIn(field)) clear(field, field === last, Boolean(last));
  return ends.filter(([field, year]) => year && !(field && enter(field, year, field === last))).map(([, year]) => year);
}

/** The years to which the fields of a page narrow it, such as "1999–2016". */
export function yearsEntered() {
  const [first, last] = yearFields();
  const [from, to] = [first, last].map(chosenIn);
  // The Supreme Court has sat since 1950.
  const isFromStart = !from || ((last || isEnd(first)) && from <= (outermost(first) || 1950));
  const isToEnd = !to || to >= (outermost(last, true) || new Date().getFullYear());
  return isFromStart && isToEnd ? [] : [[from, to].filter(Boolean).join("–")];
}

/** Tells by its day whether a judgement is of the years that were asked for, as far as that can be known. */
export const yearFilter = ({ yearFrom, yearTo }) => (...dates) => {
  const year = dates.map(yearIn).find(Boolean);
  return !year || (year >= (yearFrom ?? year) && year <= (yearTo ?? year));
};
