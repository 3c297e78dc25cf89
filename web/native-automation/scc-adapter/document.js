// Takes a document apart, whether it is on screen or was only fetched.

import { wording } from "./wording.js";
import { BLOCKS, isProse, linesOf } from "./text.js";
import { citationsIn, withoutCitations } from "./citations.js";
import { factsOf, ownPart, ownTexts, partiesIn } from "./facts.js";
import { enterSection, openerOf, QUOTATIONS, rankOf } from "./sections.js";
import { numbered, numberOf, numbersGoOn } from "./numbers.js";

const FRAMEWORK = "nav, footer, [role=navigation], [role=contentinfo], [role=banner], body > header";

/** Whether an element belongs to a document's text: folded parts and tabs do, what is hidden in a line does not. */
function isText(element) {
  const style = element.ownerDocument === document ? getComputedStyle(element) : element.style;
  if (style?.textDecorationLine?.includes("line-through")) return false;
  const isHidden = element.hidden || style?.display === "none" || style?.visibility === "hidden";
  return !isHidden || (element.matches(BLOCKS) && !element.closest("p") && Boolean(openerOf(element)));
}

/** The texts of a document, each as long as its block goes on. */
function blocksOf(root) {
  const blocks = [];
  for (const { text, block, breaks } of linesOf(root, isText)) {
    const last = blocks.at(-1);
    // Some pages have no paragraphs, only line breaks.
    const begins = breaks > 1 || (breaks && !block.matches("p") && /^\d{1,4}[.)] ?[^\d ]/.test(text));
    if (last?.block === block && !begins) last.text += ` ${text}`;
    else if (!block.closest(FRAMEWORK)) blocks.push({ text, block });
  }
  return blocks;
}

const OPENS_QUOTATION = /^["“‘'«]/;

/** Tells of one text after another whether it begins in a quotation, which an earlier one can have opened. */
function quotationReader() {
  let isOpen = false;
  return ({ text, block }) => {
    if (block.closest(QUOTATIONS)) return true;
    const isQuoted = isOpen || OPENS_QUOTATION.test(text);
    const last = [...text.matchAll(/(“|(?<![^\s([—–:-])"(?=\S))|[”"]/g)].at(-1);
    if (last) isOpen = Boolean(last[1]);
    return isQuoted;
  };
}

/** Whether the site speaks here, rather than the court, which can quote such a notice. */
const isNotice = ({ text, block }) => text.length <= 200 && !OPENS_QUOTATION.test(text) && !block.closest(QUOTATIONS) &&
  (wording.notice.test(text) || (wording.rights.test(text) && !isProse(text)));

/** The place of the last party above a judgement. On either side of "versus" they can have numbers. */
function lastParty(blocks) {
  let place = blocks.findIndex(({ text }) => wording.versus.test(text) || isProse(text));
  if (place < 0 || isProse(blocks[place].text)) return -1;
  for (let number = 1; blocks[place + 1]?.text.startsWith(`${number}.`); ++number) ++place;
  return place;
}

/** Takes a document apart: what its top says, then its paragraphs, each with the section it belongs to. */
function partsOf(blocks) {
  const top = [];
  const paragraphs = [];
  const open = [];  // The sections, the outermost first.
  let isQuoted = quotationReader();
  let beside = null;
  const parties = lastParty(blocks);
  // An excerpt can stand above the citation.
  const isCited = ({ text }) => citationsIn(ownTexts([text], "")[0]).length > 0;
  const isAbove = (index) => !top.some(isCited) && blocks.slice(index + 1, index + 9).some(isCited);

  for (const [index, each] of blocks.entries()) {
    const { text, block } = each;
    const next = blocks[index + 1]?.text ?? "";
    if (enterSection({ ...each, next }, open, (rank) => numbersGoOn(paragraphs, blocks.slice(index + 1), rank))) {
      isQuoted = quotationReader();
    } else if (/^\d{1,4}[.)]?$/.test(text)) {
      beside = { number: parseInt(text, 10), row: block.closest("tr") };
    } else if (!isNotice(each)) {
      const mark = isQuoted(each) || rankOf(each) ? null : numberOf(each, blocks[index - 1], beside);
      beside = null;
      const isLong = withoutCitations(text).length >= 250;
      const tellsPlace = wording.headnote.test(text);
      const isHeadnote = (tellsPlace && !mark) || ((tellsPlace || isLong) && wording.catchwords.test(text));
      const begins = !isHeadnote && ((mark && index > parties) || (isLong && !isAbove(index)));
      if (!open.at(-1)?.section && begins) open.push({ section: "judgment" });
      const kind = open.at(-1)?.section ?? (isHeadnote && "headnote");
      if (kind) paragraphs.push({ kind, text, block, mark });
      else if (!isLong) top.push(each);
    }
  }
  return { top, paragraphs };
}

export function readDocument(root) {
  const { top, paragraphs } = partsOf(blocksOf(root));
  const read = numbered(paragraphs).filter(({ kind }) => kind !== "other");
  return { ...describe(joinParties(top), paragraphs), top: top.map(({ text }) => text), paragraphs: read };
}

/** Parties can stand on lines of their own, with "versus" between them. */
function joinParties(lines) {
  const at = lines.findIndex(({ text }) => wording.versus.test(text));
  if (at < 1 || at + 1 === lines.length) return lines;
  const [first, second] = [lines[at - 1], lines[at + 1]].map(({ text }) =>
    text.replace(wording.role, "").replace(/^\d+\. ?/, ""));
  return lines.toSpliced(at - 1, 3, { text: `${first} v. ${second}`, block: lines[at].block });
}

function describe(top, paragraphs) {
  const isName = (line) => withoutCitations(line.text).length < 250 &&
    wording.parties.test(rankOf(line) ? line.text : ownPart(line.text));
  const names = top.filter(isName).sort((one, other) => (rankOf(one) ?? 9) - (rankOf(other) ?? 9));
  const title = names[0] ?? top.find(rankOf);
  // What follows the title tells more than what stands above it, such as a menu.
  const at = top.indexOf(title);
  const above = at > 0 ? [{ ...title, text: "" }, ...top.slice(0, at)] : [];
  const facts = factsOf([...top.slice(at + 1), ...above], title?.text ?? "");
  return {
    ...facts,
    title: partiesIn(title?.text ?? ""),
    isJudgement: paragraphs.length > 0 && (facts.kind ? wording.judgement.test(facts.kind) : names.length > 0),
    isWhole: ![...top, ...paragraphs].some(({ text }) => text.length < 300 && wording.partOnly.test(text)),
  };
}
