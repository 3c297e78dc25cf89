// The day on which a case was decided, among all that its page names.

import { wording } from "./wording.js";
import { lettersIn, sentenceWords, tidy } from "./text.js";
import { citationsIn, DATE, datesIn, dayOf } from "./citations.js";
import { cellOf, factsIn, isCourt, yearIn } from "./doubt.js";
import { likeliest } from "./weights.js";

/** What speaks for a day and what against it, as measured on 500 pages whose day is known. */
const DAYS = {
  isOfYear: [3.2, ({ year, reported }) => year === reported],
  isLater: [-1.7, ({ year, reported }) => year > reported],
  isNamed: [1.2, ({ label }) => wording.decided.test(label)],
  isFarAbove: [-2.9, ({ line }) => line?.isFarAbove],
  isBesideFact: [1.5, ({ text }) => citationsIn(text).length > 0 || factsIn(text).some(isCourt)],
  // No judgement is younger than the day with which it ends.
  isAfterEnd: [-4, ({ date, ends }) => ends.length > 0 && dayOf(date) > Math.max(...ends)],
  isClosing: [-4, ({ line }) => line?.isClosing],
};

/** The day of the decision, rather than the one on which it was reserved. `lines` are those of the texts. */
export function decisionDate(texts, lines = [], citation = "") {
  const days = texts.flatMap((text, index) => {
    let from = 0;
    return [...text.matchAll(DATE)].map(({ 0: date, index: at }) => {
      const before = text.slice(from, at);
      from = at + date.length;
      const above = lines[index]?.isClosing ? "" : texts[index - 1] ?? "";
      const name = /\p{L}/u.test(before) || above.length > 40 || datesIn(above).length ? before : above;
      const behind = text.slice(from);
      // Neither the "Reserve Bank" nor who delivered a judgement tells of its day.
      const told = wording.parties.test(name) ? ""
        : name.replace(/(delivered|pronounced|decided) by\b|\bby (?=the .*(court|tribunal)\b)/i, "");
      return {
        date, text, behind,
        label: told + (/^ ?\([^)\d]*\)/.exec(behind) ?? ""),
        line: lines[index],
        above: above && (lines[index - 1]?.text ?? above),
        year: /\d{4}/.exec(date)[0],
        reported: yearIn(citation),
      };
    });
  }).filter(({ above, label, behind }) =>
    !wording.notDecided.test(label) && !wording.below.test(above) && !/^\W*(at )?\d?\d[:.]\d\d/.test(behind));
  const ends = days.filter(({ line }) => line?.isClosing).map(({ date }) => dayOf(date));
  return likeliest(days.map((each) => ({ ...each, ends })), DAYS)?.date ?? "";
}

/** A judgement can end with its day, as in "New Delhi; May 4, 2001" and "Pronounced in open court on 21.06.2002". */
export const closingDays = (paragraphs) => paragraphs.slice(-14).flatMap(({ text, block }) => {
  // "01.01.2006 to date" stands before sums.
  const cells = [...cellOf(block)?.parentElement.cells ?? []].map((cell) => tidy(cell.textContent));
  if (cells.some((cell) => /^\W*(Rs)?[\d,. ]+$/.test(cell) && !datesIn(cell).length)) return [];
  const line = text.slice(-100);
  const [last] = datesIn(line).slice(-1);
  const [before] = last ? line.split(last) : [];
  // "JUNE 14, 2021/ks"
  const rest = text.replace(DATE, "").replace(/^\W?\p{L}{2,3}$/u, "");
  const isAlone = () => sentenceWords(rest).length < 1 && lettersIn(text).length < 40;
  const isDay = last && (isAlone() || wording.pronounced.test(before));
  return isDay ? { text: line, isClosing: true } : [];
});
