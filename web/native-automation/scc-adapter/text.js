// Reads the page as a person does.

import { wording } from "./wording.js";
import { untilChanged } from "./waiting.js";

export const BLOCKS =
  "address, article, aside, blockquote, body, br, caption, center, dd, details, dialog, div, dl, dt, fieldset, " +
  "figure, footer, form, h1, h2, h3, h4, h5, h6, header, hr, legend, li, main, nav, ol, p, pre, section, summary, " +
  "table, tbody, td, tfoot, th, thead, tr, ul";
// A heading that folds what stands below it has a button in it.
export const SILENT =
  "button:not(:is(h1, h2, h3, h4, h5, h6) > *), del, kbd, noscript, option, s, script, select, strike, style, svg, " +
  "template, textarea, title";

export const HEADINGS = "h1, h2, h3, h4, h5, h6, [role=heading]";

/** What has nothing to do with the page that it stands on. */
export const MARGIN = "aside, footer, header, nav, [role=banner], [role=complementary], [role=contentinfo], " +
  "[role=navigation]";

/** What lies over the page, such as the judgement that was opened. */
export const DIALOGS = "dialog, [role=dialog]";

/** Without what nobody sees. Joiners stay within a word: Indian scripts are spelled with them. */
export const tidy = (text) =>
  text.replace(/[\u00ad\u200b\u200e\u200f\ufeff]|(?<!\S)[\u200c\u200d]/g, "").replace(/\s+/g, " ").trim();
/** For texts that are the same but for numbers and signs. */
export const lettersIn = (text) => text.toLowerCase().replace(/\P{L}/gu, "");
const OTHER_SCRIPT = "(?=[^()/]*\\p{L})[^()/a-z\\d]*";
const OTHER_NAME = new RegExp(` ?\\(${OTHER_SCRIPT}\\)|^${OTHER_SCRIPT}/ ?| ?/${OTHER_SCRIPT}$`, "giu");
/** A name without the same one in another script, as in "Search (खोजें)" and "खोजें / Search". */
export const inOneScript = (name) => name.replace(OTHER_NAME, "");

/** Documents that were only fetched have no layout; there, what says so is hidden. */
export function shown(element) {
  if (element.ownerDocument !== document || !element.isConnected) {
    return !element.hidden && element.style?.display !== "none";
  }
  // What stands in a grid as if it were not there has no box of its own.
  return element.checkVisibility({ visibilityProperty: true }) ||
    (getComputedStyle(element).display === "contents" && shown(element.parentElement));
}

/** Whether an element begins in the middle of a word or number: converted paragraphs are cut into pieces anywhere. */
function goesOn({ text, block }, element) {
  const next = element.textContent;
  if (isRaised(element) || /^(?!\.\.)[,.;:)\]”’]/.test(next) || /[([“‘]$/.test(text)) return true;
  if (/\d$/.test(text) && /^\d/.test(next)) {
    const isNumber = (piece) => /^\d+$/.test(piece);
    // A sentence goes on after the number, as in "Section 30|2 with a fine". Two facts can stand side by side, too.
    const isSentence = (!/\b\d{4}$/.test(text) && /^\d+\p{Lu}?[\s\d,)]+\p{Ll}/u.test(next)) ||
      [text, next].every((piece) => sentenceWords(piece).length > 0);
    return isProse(block.textContent) &&
      (isSentence || isNumber(next) || isNumber(element.previousSibling.textContent));
  }
  return block.matches("p") && /[\p{L}\p{M}]$/u.test(text.slice(-2)) && /^[\p{Ll}\p{Lo}\p{M}]/u.test(next);
}

/** The sign of a footnote, which would else join the number before it. */
export function isRaised(element) {
  if (element.matches("sup") || element.style?.verticalAlign === "super") return true;
  if (!element.matches("a[href^='#']") || !/^\[?\d{1,3}\]?$/.test(element.textContent)) return false;
  const before = element.previousSibling?.textContent ?? "";
  return /[^\s([/–—-]$/.test(before) && !wording.countedBefore.test(before);
}

/** Printed reports have letters beside their lines, which stand in the middle of the text. */
export const isLineLetter = (element) => /^[A-H]$/i.test(element.textContent);
const isLineMark = (element) => isLineLetter(element) && getComputedStyle(element).position === "absolute";

export const raise = (text) => text.replace(/\d/g, (digit) => "⁰¹²³⁴⁵⁶⁷⁸⁹"[digit]);

export const sentenceWords = (text) =>
  (text.match(/(?<![\p{L}\p{N}'’.])\p{Ll}{2,}(?!\p{L})/gu) ?? []).filter((word) => !wording.beside.test(word));
/** Whether a text is made of sentences, or cut out of one, unlike what tells of a case. */
export const isProse = (text) => /^(…|\.\.\.)|(…|\.\.\.)$/.test(text) || sentenceWords(text).length > 2;

/** Whether a typed line begins a paragraph, unlike the rest of an item and the number of a page. */
function isIndented(text, above) {
  const isItem = /^\s*([(•*"“-]|(\d{1,4}|\p{L}|[ivx]+)[.)])/iu.test(above);
  if (!/\p{L}/u.test(text) || !/\S/.test(above) || isItem) return false;
  // Several paragraphs can be shorter than a line.
  const isShort = above.trim().length < 40 && /\p{Ll}{2}[.:?]\s*$/u.test(above);
  return text.search(/\S/) > (isShort ? 0 : above.search(/\S/));
}

/**
 * The names of a site's own elements for paragraphs, side by side with no text between them: unknown ones, or those in
 * which a judgement's numbers stand.
 */
function namesOfParagraphs(nodes) {
  if ([...nodes].some((node) => node.nodeType === Node.TEXT_NODE && node.data.trim())) return [];
  const inline = [...nodes].filter((node) => isElement(node) && !node.matches(BLOCKS));
  const named = Map.groupBy(inline, ({ localName }) => localName);
  const beginSo = (some, pattern) => some.filter(({ textContent }) => pattern.test(textContent)).length;
  // Converted pages have an element for each line, and sentences go on in the next.
  const areWhole = (some) =>
    beginSo(some, /^\s*\d{1,3}\. ?\p{Lu}.{40}/u) > 2 && !beginSo(some, /^\s*\p{Ll}/u);
  return [...named.keys()].filter((name) => name.includes("-") || areWhole(named.get(name)));
}

/**
 * The lines that a person sees in an element, or in some of its nodes, each with its first node, the block that holds it
 * and the line breaks before it. An element only keeps words apart if `isGap` says so of it and of the text before it.
 */
export function linesOf(root, isSeen = shown, nodes = root.childNodes, isGap = () => false) {
  const lines = [];
  let line = null;
  let breaks = 0;
  let typed = "";  // All of a line, also before its first word
  const end = () => {
    line = null;
    typed = "";
    ++breaks;
  };
  const add = (text, block, start) => {
    if (!line && !text.trim()) return;
    if (!line) lines.push(line = { text: "", block, breaks, start });
    // Only its style can keep a name apart from what it names, as "Citation" from "AIR 1961 SC 1411".
    if (/\p{Ll}$/u.test(line.text) && /^[\p{Lu}\d]/u.test(text)) line.text += " ";
    line.text += text;
    breaks = 0;
  };
  const visit = (children, block, write = (text) => text) => {
    let paragraphs;
    for (const child of children) {
      if (child.nodeType === Node.TEXT_NODE) {
        const texts = write(child.data).split(block.matches("pre") ? "\n" : /$^/);
        for (const [place, text] of texts.entries()) {
          const above = typed;
          if (place) end();
          // Typed paragraphs can begin with an indented line, rather than below an empty one.
          if (place && isIndented(text, above)) ++breaks;
          typed += text;
          add(text, block, child);
        }
      } else if (child.nodeType === Node.ELEMENT_NODE && isGap(child, line?.text ?? "")) {
        add(" ", block, child);
      } else if (isElement(child) && !child.matches(SILENT) && isSeen(child) && !isLineMark(child)) {
        // Two elements side by side without a word between them are two things, such as a court and a date.
        const apart = child.matches(BLOCKS) ||
          (paragraphs ??= namesOfParagraphs(children)).includes(child.localName);
        if (child.matches("br, hr")) end();
        if (child.matches("hr")) ++breaks;
        const follows = child.previousSibling?.nodeType === Node.ELEMENT_NODE;
        if (apart || (follows && !(line && goesOn(line, child)))) line = null;
        visit(child.childNodes, apart ? child : block, isRaised(child) ? raise : write);
        if (apart) line = null;
      }
    }
  };
  visit(nodes, root);
  for (const each of lines) each.text = tidy(each.text);
  return lines.filter(({ text }) => text);
}

/** The same of nodes that stand side by side. */
export const linesIn = (nodes) => linesOf(nodes[0].parentElement, shown, nodes);

export const isElement = (node) => node.nodeType === Node.ELEMENT_NODE;
/** Whether no line goes on beside a node. A link can have headings and paragraphs in it. */
export const isBlock = (node) => isElement(node) && (node.matches(BLOCKS) || Boolean(node.querySelector(BLOCKS)));

/** What stands in the line of an element on one side of it, the nearest first. */
export function nodesBeside(element, side) {
  const nodes = [];
  for (let node = element; ;) {
    // A page of frames has no body.
    while (!node[side]) if (!(node = node.parentNode) || isBlock(node)) return nodes;
    node = node[side];
    if (isBlock(node)) return nodes;
    nodes.push(node);
  }
}

/** The same as a text. */
export function besideIn(element, side) {
  const nodes = nodesBeside(element, side);
  return (side === "previousSibling" ? nodes.toReversed() : nodes).map((node) => node.textContent).join("");
}

export const textOf = (root) => linesOf(root).map(({ text }) => text).join(" ");

export const pageLines = untilChanged(() => linesOf(document.body));
