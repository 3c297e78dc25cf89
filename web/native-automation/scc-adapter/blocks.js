// The texts of a document, one for each paragraph, as far as its layout tells.

import { wording } from "./wording.js";
import { besideIn, BLOCKS, HEADINGS, isElement, isProse, linesOf, sentenceWords, tidy } from "./text.js";
import { citationsIn, datesIn } from "./citations.js";
import { openerOf, panelsIn } from "./sections.js";
import { hiddenWithin, hides } from "./styles.js";
import { foldsIn } from "./folds.js";
import { pageMarkFilter } from "./marks.js";
import { builtToGoOn, goesOnBelow, isCut, linesOfPages, nearnessFilter } from "./printed.js";

const FRAMEWORK = "nav, footer, [role=navigation], [role=contentinfo], [role=banner], body > header";
/** A judgement can have a header of its own, with the name of its case for a heading. */
const isFramework = (part) => Boolean(part) && !(part.matches("header") &&
  [...part.querySelectorAll(HEADINGS)].some((heading) => wording.parties.test(tidy(heading.textContent))));

// Links that lead nowhere else, and buttons
const TOOL = "a:not([href]), a[href^='#'], a[href^='javascript:'], button, [role=button], [onclick]";
const SENTENCE = { end: /[.:;?!…”"')\]]$/, begin: /^([\p{Lu}“"]|\(?\d{1,3}[.)])/u };
// From here on the same tool is that of each paragraph.
const OFTEN = 4;

/** Whether what is pressed there stands before or behind whole sentences, perhaps beside others. */
function isBesideSentences(tool) {
  const { parentElement: part } = tool;
  const isTools = !part.matches(BLOCKS) && [...part.childNodes]
    .every((node) => (isElement(node) ? node.matches(TOOL) : !/\p{L}/u.test(node.textContent)));
  const [before, behind] = ["previousSibling", "nextSibling"].map((side) => besideIn(isTools ? part : tool, side).trim());
  return behind ? !before && SENTENCE.begin.test(behind) : SENTENCE.end.test(before);
}

/** What a site puts into the line of each paragraph, such as "Copy with citation". */
function toolsIn(root) {
  const named = [...root.querySelectorAll(TOOL)].filter(({ textContent }) => textContent.length < 30 &&
    /\p{L}{3}/u.test(textContent));
  const alike = Map.groupBy(named, (element) => `${element.localName}.${element.className} ${tidy(element.textContent)}`);
  const badges = [...root.querySelectorAll("a, button, small, span, sup")]
    .filter(({ textContent }) => textContent.length < 40 && wording.badge.test(textContent));
  const tools = [...alike.values()].filter((some) => some.length >= OFTEN && some.every(isBesideSentences)).flat();
  // "Facts" right before "2. The tenant …" in a paragraph
  const labels = [...root.querySelectorAll("b[class], small[class], span[class]")]
    .filter(({ previousSibling, nextSibling, textContent }) => !previousSibling && /^[^\d.]{3,40}$/.test(textContent) &&
      !sentenceWords(textContent).length &&
      /^\s*\d{1,3}\. \p{Lu}/u.test([nextSibling, nextSibling?.nextSibling].map((node) => node?.textContent).join("")));
  const ofSite = [...Map.groupBy(labels, ({ className }) => className).values()].filter(({ length }) => length > 1).flat();
  return new Set([...badges, ...tools, ...ofSite]);
}

/** Tells what belongs to a document's text: folded parts and tabs do, what is hidden in a line does not. */
function textFilter(root, panels) {
  const isOnScreen = root.ownerDocument === document;
  const styleOf = (element) => (isOnScreen ? getComputedStyle(element) : element.style);
  const concealed = isOnScreen ? new Set() : hiddenWithin(root);
  const isHidden = (element) => element.hidden || concealed.has(element) || hides(styleOf(element));
  const { folded, signs } = foldsIn(root, isHidden);
  const tools = toolsIn(root);
  const holdsTools = ({ firstElementChild, childNodes }) => tools.has(firstElementChild) &&
    [...childNodes].every((node) => tools.has(node) || !/\p{L}/u.test(node.textContent));
  return (element) => {
    if (tools.has(element) || holdsTools(element)) return false;
    const style = styleOf(element);
    if (signs.has(element) || style?.textDecorationLine?.includes("line-through")) return false;
    if (folded.has(element)) return true;
    // The arrows from one hit to the next
    if (element.matches("a[href*='#']") && !/[\p{L}\p{N}*†‡]/u.test(element.textContent)) return false;
    if (!element.matches(BLOCKS)) return !isHidden(element);
    const isGone = element.hidden || style?.display === "none" || style?.visibility === "hidden";
    const isTab = () => panels.some(({ part, section }) => part === element && section);
    return !isGone || isTab() || (!element.closest("p") && Boolean(openerOf(element)));
  };
}

/** Whether a line goes on in the next: typed ones break off anywhere, and parties on either side of "versus". */
function isBroken(text, next) {
  const isVersus = (part) => wording.versus.test(part);
  if (isVersus(text) || isVersus(next) || wording.role.test(text)) return false;
  return /[([][^)\]]*$|,$|\b\p{Ll}{1,3}\.?$/u.test(text) || [text.split(" ").at(-1), next.split(" ")[0]].some(isVersus);
}

/** Whether a sentence goes on in another element, as on converted pages that have one for each line. */
const isTorn = (last, line) => last?.end !== line.block && isCut(last, line) &&
  (/^\p{Ll}/u.test(line.text) || last.end.localName === line.block.localName) &&
  last.block.closest("td, th") === line.block.closest("td, th");

/** Whether a sentence goes on below the end of a page. Short lines above a judgement only look like that. */
const isCutByPage = (last, line) => isCut(last, line) &&
  (/^(\p{Ll}|\p{L}+[.;])/u.test(line.text) || last.text.length > 40);

/** Whether a number at the beginning of a line is that of a paragraph. A typed line can end before one, too. */
function isNumbered({ text, block }, above) {
  if (block.matches("p") || !/^\d{1,4}[.)] ?[^\d ]/.test(text)) return false;
  return !above || above.text.length < 50 ||
    (/[.:;?!)”"'’\]]$/.test(above.text) && !wording.countedBefore.test(above.text));
}

/** Whether a text is a citation or a day alone: side by side with others, it is a fact of its own. */
const isFact = (text) => [...citationsIn(text), ...datesIn(text)].includes(text);

// No typed line is as long.
const LONG_LINE = 120;

/**
 * The block in which each line is a paragraph, if there is one: most of the page stands there, in long lines, or in
 * sentences that end with their lines.
 */
function blockOfLines(lines) {
  const lengthOf = (some) => some.reduce((length, { text }) => length + text.length, 0);
  const blockOfMost = (some, all) => {
    const block = some[Math.floor(some.length / 2)]?.block;
    const own = some.filter((line) => line.block === block);
    return own.length > 2 && lengthOf(own) > lengthOf(all) / 2 ? block : null;
  };
  const isLong = ({ text }) => text.length > LONG_LINE;
  const told = lines.filter(({ text }) => isProse(text));
  const whole = told.filter((line) => line.breaks < 2 && (isLong(line) || /[.:;)][^\p{L}\p{N}]*$/u.test(line.text)));
  return blockOfMost(lines.filter(isLong), lines) ??
    (whole.some(isLong) && whole.length > told.length * 0.6 ? blockOfMost(whole, told) : null);
}

/**
 * Tells whether a line ends a paragraph where only line breaks part them, as in converted files: the first word of the
 * next line would have had room in it.
 */
function shortLineFilter(lines) {
  const widths = new Map();
  for (const [block, own] of Map.groupBy(lines.filter(({ text }) => isProse(text)), (line) => line.block)) {
    const torn = own.filter(({ text, breaks }) => breaks === 1 && /^\p{Ll}/u.test(text));
    const lengths = own.map(({ text }) => text.length).sort((one, other) => one - other);
    const width = lengths[Math.floor(lengths.length * 0.9)];
    if (!block.matches("pre") && torn.length > own.length / 10 && width < LONG_LINE) widths.set(block, width);
  }
  return (line, next) => line?.block === next.block &&
    line.text.length + next.text.split(" ")[0].length < widths.get(line.block) * 0.9;
}

/** Whether "[page 12]" in the texts counts the pages of the printed volume, rather than those of a file. */
function hasPageMarks(lines) {
  const marks = lines.flatMap(({ text }) => text.match(wording.pageInText) ?? []).filter((mark) => !mark.includes("*"));
  const pageOf = (mark) => Number(/\d+/.exec(mark)[0]);
  // A folio has two sides, as "[f. 2r]" and "[f. 2v]" tell.
  return marks.every((mark, place) => !place || pageOf(mark) === pageOf(marks[place - 1]) + 1 ||
    (/\dv/.test(mark) && pageOf(mark) === pageOf(marks[place - 1])));
}

// The head of the first page stands among so many texts.
const FIRST = 8;

/** The texts of a document, each as long as its block goes on. */
export function blocksOf(root) {
  const panels = panelsIn(root);
  const lines = linesOf(root, textFilter(root, panels), root.childNodes, pageMarkFilter(root));
  const parted = blockOfLines(lines);
  const ofPages = linesOfPages(lines);
  const hasPages = hasPageMarks(lines);
  const isShort = shortLineFilter(lines);
  const isNear = nearnessFilter(lines);
  const isBuiltToGoOn = builtToGoOn(lines);
  const told = lines.filter(({ text }) => isProse(text));
  const torn = told.filter((line, place) => /^\p{Ll}/u.test(line.text) && isTorn(told[place - 1], line));
  const isConverted = torn.length > told.length / 5;
  const blocks = [];
  let mark = null;
  for (const [index, line] of lines.entries()) {
    const { block } = line;
    const text = hasPages ? tidy(line.text.replace(wording.pageInText, " ")) : line.text;
    const last = blocks.at(-1);
    // The head of the first page can name the court and the citation.
    const tellsCase = blocks.length < FIRST && (/\bcourt\b/i.test(text) || citationsIn(text).length > 0);
    const tellsPage = !text || (!tellsCase && (wording.pageMark.test(text) || ofPages.has(line)));
    if (tellsPage && (line.breaks || last?.end !== block)) {
      mark = line;
      continue;
    }
    const isWithin = mark ? isCutByPage(last, line) || goesOnBelow(last, lines, index)
      : isConverted && (isTorn(last, line) || isNear(line, lines[index - 1]) || isBuiltToGoOn(line, last));
    // "(Paras 3 and 4)" can stand below its headnote.
    const goesOn = isWithin || (last && wording.headnote.exec(text)?.index === 0);
    const breaks = Math.max(line.breaks, mark?.breaks ?? 0);
    mark = null;
    // Some pages have no paragraphs, only line breaks.
    const isParted = block === parted || isShort(lines[index - 1], line);
    const begins = breaks > 1 || (breaks && isParted && !/^\p{Ll}/u.test(text) && !isCut(last, line)) ||
      (breaks && isNumbered(line, lines[index - 1]));
    if (goesOn || (last?.end === block && !begins)) {
      last.text += ` ${text}`;
      last.end = block;
      const above = last.lines.at(-1);
      const isApart = breaks ? !isBroken(above.text, text) : [above.text, text].some(isFact);
      if (isApart) last.lines.push({ text, block });
      else above.text += ` ${text}`;
    } else if (!isFramework(block.closest(FRAMEWORK))) {
      const panel = panels.findLast(({ part }) => part.contains(block));
      blocks.push({ text, block, end: block, breaks, panel, lines: [{ text, block }] });
    }
  }
  return blocks;
}
