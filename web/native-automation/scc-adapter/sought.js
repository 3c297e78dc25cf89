// What a search asks for, and where documents say it.

import { limits } from "./answers.js";
import { tidy } from "./text.js";

// How many paragraphs a request gets that leaves it open.
const USUAL_MATCHES = 10;

/** Reports print "workmen’s" and "non‑payment" with signs that nobody types. */
const typed = (text) => text.toLowerCase().replace(/[\u2018\u2019\u02bc]/g, "'").replace(/[\u2010-\u2014]/g, "-");

/** The words to look for in a document. */
function wordsSought({ query = "", searchMode, positiveTerms }) {
  if (positiveTerms?.length) return positiveTerms.map(typed);
  const operators = searchMode === "boolean" ? /\b(and|or|near(\/\d+)?)\b|\bnot \S+/g : /$^/;
  const text = typed(query).replace(operators, " ");
  if (searchMode === "phrase") return [tidy(text.replace(/"/g, ""))];
  return [...text.matchAll(/"([^"]+)"|([\p{L}\p{M}\p{N}]{3,})/gu)].map(([, phrase, word]) => phrase ?? word);
}

const isMarked = ({ kind, block }) =>
  Boolean(block.querySelector(kind === "excerpt" ? "mark, b, strong, em, span" : "mark"));

/** The beginning that the forms of an English word share, such as "leas" for "lease", "leases" and "leasing". */
const stemOf = (word) => word.replace(/(?<=.{3})(ions?|ing|ed|e?s)$/, "").replace(/(?<=.{3})e$/, "")
  .replace(/y$/, "i").replace(/(.)\1$/, "$1");
const stemsIn = (texts) =>
  new Set(typed(texts.join("\n")).replace(/['\u200c\u200d]/g, "").match(/[\p{L}\p{M}\p{N}]{3,}/gu)?.map(stemOf));

/**
 * Whether a document has any word of the query, in any of its forms, and whether it has enough of them to be a result.
 * If the site shows only a part of it, or has marked something, it counts as having them.
 */
export function wordsFound(read, { query, searchMode, includeSynonyms }) {
  if (includeSynonyms || !read.isWhole || read.paragraphs.some(isMarked)) return { hasAny: true, hasEnough: true };
  const said = stemsIn([...read.top, ...read.paragraphs.map(({ text }) => text)]);
  const stems = [...stemsIn(wordsSought({ query, searchMode }))];
  const isSaid = (stem) => said.has(stem);
  const hasAny = !stems.length || stems.some(isSaid);
  return { hasAny, hasEnough: ["allWords", "phrase"].includes(searchMode) ? stems.every(isSaid) : hasAny };
}

export function matchingParagraphs(read, options) {
  const { paragraphMode = "matches", maxParagraphsPerDocument = USUAL_MATCHES } = options;
  if (paragraphMode === "none") return [];
  const words = wordsSought(options);
  const found = read.paragraphs.map((paragraph, index) => {
    const { text, kind, number } = paragraph;
    const hasMark = isMarked(paragraph);
    const said = typed(text);
    const weight = words.filter((word) => said.includes(word)).length + (hasMark ? 0.5 : 0);
    const matchSource = hasMark ? "sccHighlight" : "text";
    return { weight, match: { text, kind, number, ordinal: index + 1, matchSource, missing: false } };
  });
  return found
    .filter(({ weight, match: { text } }) => weight && text.length >= limits.shortest && text.length <= limits.text)
    .sort((one, other) => other.weight - one.weight).slice(0, maxParagraphsPerDocument)
    .map(({ match }) => match).sort((one, other) => one.ordinal - other.ordinal);
}
