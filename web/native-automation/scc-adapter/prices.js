// Whether a press takes something from the person, as far as the page says: in a control, beside it or near it, and in
// the row or the column of a result.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";
import { DIALOGS, isElement, isProse, linesIn, linesOf, nodesBeside, pageLines, textOf, tidy } from "./text.js";
import { all, follows, isInOther, nameOf, PRESSED } from "./controls.js";
import { withoutCitations } from "./citations.js";

/** What a part of the page says of a control, and of no other one: of its own line only what stands right beside it. */
function saidBeside(control, part) {
  const isOther = (node) => isElement(node) && (node.matches(PRESSED) || node.querySelector(PRESSED));
  const [before, after] = ["previousSibling", "nextSibling"].map((side) => nodesBeside(control, side));
  // Where another control stands, only a whole sentence can speak of this one.
  const isOthers = ({ text, block }) => !block.contains(control) && all(PRESSED, block).length > 0 &&
    !(isProse(text) && wording.charged.test(text));
  const isApart = (line) => !isInOther(line.start, control) && !isOthers(line) &&
    ![control, ...before, ...after].some((node) => node.contains(line.start));
  const upToOther = (nodes) => nodes.slice(0, nodes.some(isOther) ? nodes.findIndex(isOther) : undefined)
    .map((node) => node.textContent);
  const leading = upToOther(before).toReversed().join("");
  // "PDF (1 unit) | Print" speaks of the PDF.
  const own = before.some(isOther) ? leading.split(/[|•·)]/).at(-1) : leading;
  return [...linesOf(part).filter(isApart), ...linesOf(control)].map(({ text }) => text)
    .concat(tidy(own), tidy(upToOther(after).join(""))).map((text) => text.replace(wording.balance, ""));
}

/** As much of the page around a control as is short, and has nothing else in it. */
function shortPart(control, most, isMeant = () => true) {
  let part = control;
  while (part.parentElement && textOf(part.parentElement).length < most && isMeant(part.parentElement)) {
    part = part.parentElement;
  }
  return part;
}

/** Whether a price stands beside a control. Each can have an element of its own, as in "PDF" | "₹ 50". */
function hasPrice(control) {
  const isOther = (other) =>
    !other.contains(control) && !control.contains(other) && !wording.declines.test(nameOf(other));
  const own = shortPart(control, 150, (part) => !all(PRESSED, part).some(isOther));
  const line = control.closest("li, tr, p, div") ?? control;
  const texts = saidBeside(control, own.contains(line) ? own : line);
  // A sentence can end with it, as in "Sent within two days (Rs 150)".
  const [before, after] = texts.slice(-2);
  const said = [...texts.filter((text) => !isProse(text)), before.slice(-25), after.slice(0, 25)].join(" ");
  return wording.price.test(said.length < 200 ? `${control.title} ${said}` : control.title);
}

/** The line in which a control stands, or else the one above it. */
export const lineAbove = (control) =>
  linesOf(control.ownerDocument.body).findLast(({ start }) => follows(start, control))?.text ?? "";

/** Whether a press takes nothing from the person, as far as the page says beside a control, or in a sentence near it. */
export function isFree(control) {
  const above = lineAbove(control).replace(wording.balance, "");
  const said = [...saidBeside(control, shortPart(control, 400)), ...(isProse(above) ? [above] : [])];
  return !hasPrice(control) && !said.some((text) => wording.charged.test(text));
}

/** What the columns of a table say of a row: whether it costs something, and which cells have other sums. */
function readColumns(open) {
  const row = open.closest("tr");
  const heads = row?.closest("table")?.rows[0]?.cells ?? [];
  const cells = [...(row?.cells ?? [])].map((cell, place) => ({ cell, text: textOf(cell), head: heads[place] }));
  const isForPrices = ({ head }) => Boolean(head) && wording.charges.test(textOf(head) || head.querySelector("img")?.alt);
  // Such as "Compensation"
  const isForOthers = (each) => each.head?.matches("th") && /\p{L}/u.test(textOf(each.head)) && !isForPrices(each);
  return {
    heads: [...heads].filter((head) => head.matches("th")).map(textOf),
    isCharged: cells.some((each) => isForPrices(each) && wording.paid.test(each.text)),
    otherSums: cells.filter((each) => isForOthers(each) && wording.sum.test(each.text)).map(({ cell }) => cell),
  };
}

/** The signs that stand for a price, as where a page says "* Chargeable" or "Those marked # cost 1 unit". */
const signsOfPrices = untilChanged(() => pageLines().filter(({ text }) => text.length < 100)
  .flatMap(({ text }) => text.split(/[,;] /)).flatMap((text) => wording.legend.exec(text)?.groups ?? [])
  .filter(({ meaning }) => wording.price.test(meaning)).map(({ sign }) => sign));

/** Whether the row of a result names its price, unlike a sum that a court has awarded, and not in another control. */
export function isSold({ open, row }) {
  const { heads, isCharged, otherSums } = readColumns(open);
  if (isCharged) return true;
  const isOwn = ({ start }) => !isInOther(start, open) && !otherSums.some((cell) => cell.contains(start));
  const lines = linesIn(row).filter(isOwn).map(({ text }) => text);
  // The head of the column can have it, as "Case*" does.
  const hasSign = (text) => signsOfPrices().some((sign) => text.split(/\s+|(?<=\p{L})(?=[^\p{L}\s])/u).includes(sign));
  if ([...heads, ...lines].some(hasSign)) return true;
  const said = lines.flatMap((text) => [text, text.replace(textOf(open), "")]);
  if (said.some((text) => wording.sold.test(text))) return true;
  // A picture can tell it, too.
  const shownAs = all("[alt], [title]", row[0].parentElement)
    .filter((each) => row.some((node) => node.contains(each)) && !isInOther(each, open))
    .flatMap((each) => [each.alt, each.title].filter(Boolean));
  if (shownAs.some((text) => wording.charged.test(text))) return true;
  return [...said, ...shownAs].flatMap((text) => text.split(/ [–—|·-] |[,;] /))
    .some((part) => wording.asksMoney.test(withoutCitations(part)));
}

/** Whether the page is about to ask for something, in a dialog that nobody sees yet or in the words of a script. */
export const asksPrice = untilChanged(() => {
  const dialogs = [...document.querySelectorAll(DIALOGS)].map(({ textContent }) => tidy(textContent));
  const questions = [...document.scripts].flatMap(({ text }) => text.match(/\bconfirm\(.{0,300}/g) ?? []);
  return [...dialogs, ...questions].some((text) => wording.charged.test(text));
});
