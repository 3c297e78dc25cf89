// The head of a judgement that an article tells in one sentence, such as "The order in A v. B, (2019) 4 SCC 1 reads:".

import { wording } from "./wording.js";
import { isProse } from "./text.js";
import { citationsIn, datesIn } from "./citations.js";

const SMALL = "(?:of|and|the|for|at|&)";
const NAME = `\\p{Lu}[^\\s,;]*(?: (?:${SMALL} )*["“]?(?:\\p{Lu}[^\\s,;]*|\\(P\\)))*`;
const FIRST = new RegExp(`${NAME}$`, "u");
const SECOND = new RegExp(`^${NAME}`, "u");
const KIND = "(?:Court|Tribunal|Commission|COURT|TRIBUNAL)(?!\\p{L})";
export const COURT = new RegExp(`(?<!\\p{L})(?:\\p{Lu}\\p{L}+ )+${KIND}(?: (?:${SMALL}|OF) ${NAME})?`, "gu");

/** The parties that a sentence names, if it does. */
function partiesTold(text) {
  const [first, second = ""] = text.split(wording.between);
  const parties = [FIRST.exec(first), SECOND.exec(second.trim())].map((found) => found?.[0]);
  return parties.every(Boolean) ? parties.join(" v. ") : "";
}

/** The name, the citation, the court and the day that a sentence tells of a judgement, as lines of their own. */
function linesOf({ text, block }) {
  const [citation] = citationsIn(text);
  const parties = citation ? partiesTold(text.split(citation)[0]) : "";
  if (!parties) return [];
  return [parties, citation, text.match(COURT)?.[0], datesIn(text)[0]].filter(Boolean)
    .map((line) => ({ text: line, block }));
}

/** The texts of a page from such a sentence on, with the head that it tells; none if there is no such sentence. */
export function announced(blocks) {
  for (const [place, each] of blocks.entries()) {
    // A court names others, too.
    if (/^\W?\d{1,3}[.)]/.test(each.text) && isProse(each.text)) break;
    const lines = isProse(each.text) && wording.announces.test(each.text) ? linesOf(each) : [];
    const text = lines.map((line) => line.text).join(" | ");
    if (text) return [{ ...each, text, lines }, ...blocks.slice(place + 1)];
  }
  return [];
}
