// The texts of a document, one for each paragraph, as far as its layout tells.

import { wording } from "./wording.js";
import { BLOCKS, isProse, linesOf } from "./text.js";
import { openerOf, QUOTATIONS, rankOf } from "./sections.js";
import { hiddenWithin, hides } from "./styles.js";
import { foldsIn } from "./folds.js";

const FRAMEWORK = "nav, footer, [role=navigation], [role=contentinfo], [role=banner], body > header";

/** Tells what belongs to a document's text: folded parts and tabs do, what is hidden in a line does not. */
function textFilter(root) {
  const isOnScreen = root.ownerDocument === document;
  const styleOf = (element) => (isOnScreen ? getComputedStyle(element) : element.style);
  const concealed = isOnScreen ? new Set() : hiddenWithin(root);
  const isHidden = (element) => element.hidden || concealed.has(element) || hides(styleOf(element));
  const { folded, signs } = foldsIn(root, isHidden);
  return (element) => {
    const style = styleOf(element);
    if (signs.has(element) || style?.textDecorationLine?.includes("line-through")) return false;
    if (folded.has(element)) return true;
    if (!element.matches(BLOCKS)) return !isHidden(element);
    const isGone = element.hidden || style?.display === "none" || style?.visibility === "hidden";
    return !isGone || (!element.closest("p") && Boolean(openerOf(element)));
  };
}

/** Whether a line goes on in the next: typed ones break off anywhere, and parties on either side of "versus". */
function isBroken(text, next) {
  const isVersus = (part) => wording.versus.test(part);
  if (isVersus(text) || isVersus(next)) return false;
  return /[([][^)\]]*$|,$|\b\p{Ll}{1,3}\.?$/u.test(text) || [text.split(" ").at(-1), next.split(" ")[0]].some(isVersus);
}

/** Whether an element in a line only tells that a page of the printed volume begins, as no reference to one does. */
const isPageMark = (element, before) => !element.matches(BLOCKS) && wording.pageMark.test(element.textContent) &&
  !element.closest("a[href]") && !/\b(at|on|from|see|vide)\W*$/i.test(before);

/** Whether a sentence goes on below the mark of a page. */
function isCut(last, { text, block }) {
  const isApart = !last || [last, { block }].some(rankOf) ||
    Boolean(last.block.closest(QUOTATIONS)) !== Boolean(block.closest(QUOTATIONS));
  const isListed = /^[^\p{L}\p{N}]*(\d{1,4}|\p{L}|[ivx]+)[.)]/iu.test(text);
  // "Orchard v." and "Dr." are no ends, but "of it." is one.
  const hasEnded = /([:;?!।]|(?<!\b(\p{L}|\p{Lu}\p{L}|vs))\.)[^\p{L}\p{N}]*$/u.test(last?.text);
  if (isApart || isListed || hasEnded) return false;
  return /^[\p{Ll}\p{Lo}]/u.test(text) ||
    (/[\p{L}\p{N},.]$/u.test(last.text) && isProse(last.text) && !wording.delivered.test(last.text));
}

/** Whether a number alone on its line is that of a page, because a sentence goes on below it in the middle. */
const isPageNumber = ({ text, block }, last, next) => /^\d{1,4}$/.test(text) && !block.closest("tr") &&
  /^\p{Ll}/u.test(next?.text) && isCut(last, next);

// No typed line is as long.
const LONG_LINE = 160;

/** The block in which each line is a paragraph, if there is one: most of the page stands there, in long lines. */
function blockOfLines(lines) {
  const lengthOf = (some) => some.reduce((length, { text }) => length + text.length, 0);
  const long = lines.filter(({ text }) => text.length > LONG_LINE);
  const block = long[Math.floor(long.length / 2)]?.block;
  const own = long.filter((line) => line.block === block);
  return own.length > 2 && lengthOf(own) > lengthOf(lines) / 2 ? block : null;
}

/** The texts of a document, each as long as its block goes on. */
export function blocksOf(root) {
  const lines = linesOf(root, textFilter(root), root.childNodes, isPageMark);
  const parted = blockOfLines(lines);
  const blocks = [];
  let mark = null;
  for (const [index, line] of lines.entries()) {
    const { text, block } = line;
    const last = blocks.at(-1);
    const tellsPage = wording.pageMark.test(text) || isPageNumber(line, last, lines[index + 1]);
    if (tellsPage && (line.breaks || last?.end !== block)) {
      mark = line;
      continue;
    }
    // "(Paras 3 and 4)" can stand below its headnote.
    const goesOn = (mark && isCut(last, line)) || (last && wording.headnote.exec(text)?.index === 0);
    const breaks = Math.max(line.breaks, mark?.breaks ?? 0);
    mark = null;
    // Some pages have no paragraphs, only line breaks.
    const begins = breaks > 1 || (breaks && block === parted && !/^\p{Ll}/u.test(text) && !isCut(last, line)) ||
      (breaks && !block.matches("p") && /^\d{1,4}[.)] ?[^\d ]/.test(text));
    if (goesOn || (last?.end === block && !begins)) {
      last.text += ` ${text}`;
      last.end = block;
      const above = last.lines.at(-1);
      if (breaks && !isBroken(above.text, text)) last.lines.push({ text, block });
      else above.text += ` ${text}`;
    } else if (!block.closest(FRAMEWORK)) {
      blocks.push({ text, block, end: block, breaks, lines: [{ text, block }] });
    }
  }
  return blocks;
}
