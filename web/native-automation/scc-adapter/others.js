// What a site says of other cases, and of itself, around a judgement: excerpts of them must not count as its text.

import { wording } from "./wording.js";
import { isProse, tidy } from "./text.js";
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

/** What belongs to a text that is the site's: a box of its own, or all below it in the same part of the page. */
function regionOf(start, court, blocks) {
  const within = (part) => blocks.filter(({ block }) => part.contains(block));
  let part = start.block;
  if (part.contains(court)) return { below: within(part).slice(within(part).indexOf(start)) };
  while (!part.parentElement.contains(court)) part = part.parentElement;
  const inside = within(part);
  const beside = within(part.parentElement);
  return inside.length > 1 ? { box: inside } : { below: beside.slice(beside.indexOf(start)) };
}

/** The texts of a page that belong to other cases, or to nobody's, once the court or its reporter has begun to speak. */
export function othersIn(blocks) {
  const others = new Set();
  // Reports list the cases that are cited above the judgement.
  const first = Math.max(blocks.findIndex(isSaid), blocks.findIndex(begins));
  if (first < 0) return others;
  const own = blocks.slice(0, first).map(nameIn).filter(Boolean);
  const isOther = (name) => Boolean(name) && !own.some((each) => sameParties(each, name));
  const leadsTo = ({ block }, name) =>
    [...block.querySelectorAll("a[href]")].some((link) => sameParties(tidy(link.textContent), name));
  const goesOn = (index) =>
    numbersGoOn(blocks.slice(first, index).map((each) => ({ mark: numberOf(each) })), blocks.slice(index));
  for (const [index, each] of blocks.entries()) {
    if (index <= first || others.has(each)) continue;
    const above = isHeading(blocks[index - 1]) && index - 1 > first ? blocks[index - 1] : null;
    const name = nameIn(each);
    const isListed = isOther(name) && (leadsTo(each, name) || Boolean(above && wording.around.test(above.text)));
    if (!isListed && !(rankOf(each) && wording.bySiteBelow.test(each.text))) continue;
    const { box, below } = regionOf((isListed && above) || each, blocks[first].block, blocks);
    // A court can have the name of a case for a heading.
    if (box || !goesOn(index)) for (const other of box ?? below) others.add(other);
  }
  return others;
}
