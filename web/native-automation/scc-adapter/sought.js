// What a search asks for, and where documents say it.

import { limits } from "./answers.js";
import { linesOf, tidy } from "./text.js";

// How many paragraphs a request gets that leaves it open.
const USUAL_MATCHES = 10;

// Nobody types the dots of "Cr.P.C.", unlike that of "S.138".
const SILENT_DOTS = new RegExp([
  "(?<=(?<!\\p{L})\\p{L}{1,2})\\.(?=(?!no)\\p{L}{1,2}(?!\\p{L}))",  // "Cr.P.C", but not "W.P.No.7"
  "(?<=(?<!\\p{L})\\p{L}{1,2})\\. (?=\\p{L}\\.)",  // "Cr. P. C"
  "(?<=\\. ?\\p{L})\\.(?![\\p{L}\\p{N}])",  // the last one
].join("|"), "gu");

/** Reports print "workmen’s" with a sign that nobody types, and "Cr.P.C." for "CrPC". */
const typed = (text) => text.toLowerCase().replace(/[\u2018\u2019\u02bc]/g, "'").replace(SILENT_DOTS, "");
/** The same for "498A" and "498-A". */
const joined = (text) => typed(text).replace(/[-\u2010-\u2014]/g, "");

// Words that stand in every paragraph
const FILLER = new RegExp("^(the|and|for|from|with|that|this|these|those|are|was|were|been|has|had|have|its|his|her|" +
  "their|which|when|who|whom|whose|how|can|not|but|any|into|upon|under)$");

/** The words to look for in a document. */
function wordsSought({ query = "", searchMode, positiveTerms }) {
  if (positiveTerms?.length) return positiveTerms;
  const operators = searchMode === "boolean" ? /\b(and|or|near(\/\d+)?)\b|\bnot ("[^"]*"|\S+)/g : /$^/;
  const text = typed(query).replace(operators, " ");
  if (searchMode === "phrase") return [tidy(text.replace(/"/g, ""))];
  const wordsIn = (some) =>
    [...some.matchAll(/"([^"]+)"|([\p{L}\p{M}\p{N}]{3,})/gu)].map(([, phrase, word]) => phrase ?? word);
  // "25-F" has no word of such a length.
  const words = [text, joined(text)].map(wordsIn).find(({ length }) => length) ?? [];
  const telling = words.filter((word) => !FILLER.test(word));
  // As in "Section 27"
  const numbers = joined(text).match(/(?<![\p{L}\p{N}])\d{1,2}(?![\p{L}\p{N}])/gu) ?? [];
  return [...(telling.length ? telling : words), ...numbers];
}

/** How surely a text has a word. Others can begin with it, as "tenants" does, or hold it, as "current" holds "rent". */
function weightIn(text, word) {
  const pieces = text.split(word);
  const places = pieces.slice(1).map((after, place) => ({
    begins: !/[\p{L}\p{M}\p{N}]$/u.test(pieces[place]),
    ends: !/^[\p{L}\p{M}\p{N}]/u.test(after),
  }));
  if (places.some(({ begins, ends }) => begins && ends)) return 1;
  return places.some(({ begins }) => begins || word.length > 4) ? 0.5 : 0;
}

/** Paragraphs with only line breaks between them share a block, which can be long: what the site has marked there. */
const marks = new WeakMap();
function isMarked({ text, kind, block }) {
  const mark = kind === "excerpt" ? "mark, b, strong, em, span" : "mark";
  const known = marks.get(block) ?? marks.set(block, {}).get(block);
  known[mark] ??= new Set([...block.querySelectorAll(mark)].flatMap((each) => linesOf(each)).map((line) => line.text));
  return [...known[mark]].some((marked) => weightIn(text, marked) > 0 || marked.endsWith(text));
}

/**
 * Whether a document has any word of the query, in any of its forms: they begin alike. If the site shows only a part of
 * it, or has marked something, it counts as having one.
 */
export function isSought(read, { query, searchMode, includeSynonyms }) {
  if (includeSynonyms || !read.isWhole || read.paragraphs.some(isMarked)) return true;
  const words = wordsSought({ query, searchMode }).join(" ").match(/[\p{L}\p{M}\p{N}]{3,}/gu) ?? [];
  const beginnings = words.map((word) => word.slice(0, Math.max(4, Math.ceil(word.length * 0.6))));
  const said = [...read.top, ...read.paragraphs.map(({ text }) => text)].join("\n");
  return new RegExp(`(?<![\\p{L}\\p{M}\\p{N}])(${beginnings.join("|")})`, "u").test(`${typed(said)}\n${joined(said)}`);
}

function paragraphsWith(words, read) {
  // A number can be that of a day or a page.
  const telling = words.filter((word) => !/^\d{1,2}$/.test(word));
  const found = read.paragraphs.filter(({ isUnsure }) => !isUnsure).map((paragraph, index) => {
    const { text, kind, number } = paragraph;
    const hasMark = isMarked(paragraph);
    const said = [text.toLowerCase(), typed(text), joined(text)].join("\n");
    const weigh = (some) => some.reduce((weight, word) => weight + weightIn(said, word), 0);
    const hasWord = weigh(telling.length ? telling : words) > 0;
    const weight = (hasWord ? weigh(words) : 0) + (hasMark ? 0.5 : 0);
    const matchSource = hasMark ? "sccHighlight" : "text";
    return { weight, match: { text, kind, number, ordinal: index + 1, matchSource, missing: false } };
  });
  return found.filter(({ weight, match: { text } }) =>
    weight && text.length >= limits.shortest && text.length <= limits.text);
}

/** As in "cheques", which a site may also find in what speaks of a cheque. */
const withoutEnding = (word) => word.replace(/(?<=\p{L}{4})(ing|ed|es|s|e)$/u, "");

export function matchingParagraphs(read, options) {
  const { paragraphMode = "matches", maxParagraphsPerDocument = USUAL_MATCHES } = options;
  if (paragraphMode === "none") return [];
  const words = wordsSought(options).map(joined);
  const own = paragraphsWith(words, read);
  const found = own.length ? own : paragraphsWith(words.map(withoutEnding), read);
  return found
    .sort((one, other) => other.weight - one.weight).slice(0, maxParagraphsPerDocument)
    .map(({ match }) => match).sort((one, other) => one.ordinal - other.ordinal);
}
