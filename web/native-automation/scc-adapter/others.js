// What a site says of other cases, and of itself, around a judgement: excerpts of them must not count as its text.

import { wording } from "./wording.js";
import { isProse } from "./text.js";
import { withoutCitations } from "./citations.js";
import { sameParties } from "./parties.js";
import { isSentence, QUOTATIONS, rankOf } from "./sections.js";
import { numberOf, numbersGoOn } from "./numbers.js";

/** The name of a case, if a text begins with a line that says no more. */
function nameIn({ lines, block }) {
  const [{ text }] = lines;
  const name = withoutCitations(text);
  return wording.parties.test(name) && !isProse(name) && name.length < 250 && !block.closest(QUOTATIONS) ? name : "";
}

const isSaid = ({ text }) => isProse(text) && isSentence(text);
const [, judgment] = wording.sections.find(([section]) => section === "judgment");
const begins = ({ text }) => [judgment, wording.delivered, wording.author, wording.authorInCapitals]
  .some((pattern) => pattern.test(text));
const isHeading = (each) => Boolean(each) && !isSentence(each.text) && each.text.length < 80 && !nameIn(each);

/** The texts of a page that belong to other cases, or to nobody's, once the court or its reporter has begun to speak. */
export function othersIn(blocks) {
  // Reports list the cases that are cited above the judgement.
  const first = Math.max(blocks.findIndex(isSaid), blocks.findIndex(begins));
  const own = blocks.slice(0, first).map(nameIn).filter(Boolean);
  const others = new Set();
  const goesOn = (index) => numbersGoOn(blocks.slice(first, index).map((each) => ({ mark: numberOf(each) })), blocks.slice(index));
  for (const [index, each] of blocks.entries()) {
    if (index <= first || others.has(each)) continue;
    const name = nameIn(each);
    const above = blocks[index - 1];
    const isNamed = name && !own.some((other) => sameParties(other, name)) &&
      (each.block.querySelector("a[href]") || (isHeading(above) && wording.around.test(above.text)));
    const isSites = !name && rankOf(each) && wording.bySiteBelow.test(each.text);
    if (!isNamed && !isSites) continue;
    const start = isNamed && isHeading(above) && index - 1 > first ? above : each;
    // A box of its own, or all that stands below in the same part of the page
    let part = start.block;
    while (!part.parentElement.contains(blocks[first].block)) part = part.parentElement;
    const inside = blocks.filter(({ block }) => part.contains(block));
    const isBox = inside.length > 1 && inside.includes(each);
    const below = blocks.slice(blocks.indexOf(start)).filter(({ block }) => part.parentElement.contains(block));
    if (!isBox && goesOn(index)) continue;
    for (const other of isBox ? inside : below) others.add(other);
  }
  return others;
}
