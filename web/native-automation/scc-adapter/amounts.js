// What lines of a page tell of the number of results.

import { wording } from "./wording.js";
import { MARGIN, pageLines } from "./text.js";

export const hasLine = (lines, fits) =>
  lines.some(({ text, block }) => text.length < 200 && fits(text) && !block.closest(MARGIN));

export const tellsOfSome = (lines) => hasLine(lines, (text) => wording.someResults.test(text));

const isCount = (text) => wording.someResults.test(text) || wording.countOfResults.test(text);
const numbersIn = (text) => text.replaceAll(",", "").match(/\d+/g).map(Number);
export const tellsOfMoreThan = (count, lines) =>
  hasLine(lines, (text) => isCount(text) && numbersIn(text).some((each) => each > count));

export function tellsOfNone(lines) {
  const says = (pattern, some = lines) => hasLine(some, (text) => pattern.test(text));
  // An empty list can stand beside a number, too, such as that of saved cases.
  const hasResults = () => tellsOfMoreThan(0, lines) && says(wording.parties, pageLines());
  return !tellsOfSome(lines) && (says(wording.noResults) || (says(wording.noDocuments) && !hasResults()));
}
