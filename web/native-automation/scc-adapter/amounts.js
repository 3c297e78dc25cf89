// What lines of a page tell of the number of results.

import { wording } from "./wording.js";
import { MARGIN } from "./text.js";

export const hasLine = (lines, fits) =>
  lines.some(({ text, block }) => text.length < 200 && fits(text) && !block.closest(MARGIN));

export const tellsOfSome = (lines) => hasLine(lines, (text) => wording.someResults.test(text));
export const tellsOfNone = (lines) => hasLine(lines, (text) => wording.noResults.test(text)) && !tellsOfSome(lines);

const isCount = (text) => wording.someResults.test(text) || wording.countOfResults.test(text);
const numbersIn = (text) => text.replaceAll(",", "").match(/\d+/g).map(Number);
export const tellsOfMoreThan = (count, lines) =>
  hasLine(lines, (text) => isCount(text) && numbersIn(text).some((each) => each > count));
