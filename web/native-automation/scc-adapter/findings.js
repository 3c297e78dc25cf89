// What a search has found: the list, and the first judgements of it with their matching paragraphs.

import { limits, remarks } from "./answers.js";
import { memory } from "./memory.js";
import { tidy } from "./text.js";
import { isSameDay, keysOf } from "./citations.js";
import { sameParties } from "./facts.js";
import { readResults } from "./results.js";
import { readDocument } from "./document.js";
import { dayIn, identityOf, ownKeys } from "./identity.js";

// What a request that leaves it open gets.
const usual = { documents: 10, matches: 10 };

/** Reads a document of the list without leaving it. Nothing when it can't be read. */
async function fetchDocument(link) {
  if (!link) return null;
  // Unlike `fetch`, this knows in which encoding a page is written.
  const request = new XMLHttpRequest();
  request.open("GET", link);
  request.responseType = "document";
  request.timeout = 30_000;
  await new Promise((done) => {
    request.onloadend = done;
    request.send();
  });
  const fetched = request.response;
  const isFine = request.status === 200 && new URL(request.responseURL).origin === location.origin;
  if (!isFine || !fetched?.body) return null;
  if (fetched.querySelector("input[type=password]")) throw new Error("SCC asks for a new sign-in.");
  const read = readDocument(fetched.body);
  return read.title && read.paragraphs.length ? read : null;
}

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

function matchingParagraphs(read, options) {
  const { paragraphMode = "matches", maxParagraphsPerDocument = usual.matches } = options;
  if (paragraphMode === "none") return [];
  const words = wordsSought(options);
  const found = read.paragraphs.map(({ text, kind, number, block }, index) => {
    const isMarked = Boolean(block.querySelector(kind === "excerpt" ? "mark, b, strong, em, span" : "mark"));
    const said = typed(text);
    const weight = words.filter((word) => said.includes(word)).length + (isMarked ? 0.5 : 0);
    const matchSource = isMarked ? "sccHighlight" : "text";
    return { weight, match: { text, kind, number, ordinal: index + 1, matchSource, missing: false } };
  });
  return found
    .filter(({ weight, match: { text } }) => weight && text.length >= limits.shortest && text.length <= limits.text)
    .sort((one, other) => other.weight - one.weight).slice(0, maxParagraphsPerDocument)
    .map(({ match }) => match).sort((one, other) => one.ordinal - other.ordinal);
}

/** Lists can name a case by another one's citation, or give the day on which it was heard: the judgement knows. */
function correctedBy(read, entry) {
  const isListed = sameParties(entry.title, read.title) || Boolean(dayIn(read, entry.date));
  const isNamed = keysOf(entry.citation).some((key) => ownKeys(read).includes(key));
  return {
    citation: isNamed || !isListed || !read.citation ? entry.citation : read.citation,
    date: !isListed || !read.date || isSameDay(entry.date, read.date) ? entry.date : read.date,
    court: entry.court || read.court,
  };
}

function matchOf(entry, read, options) {
  const { doi, link, rank } = entry;
  const blocks = read.paragraphs.filter(({ kind }) => kind === "headnote").map(({ text }) => ({ text }));
  const title = read.title || entry.title;
  const { citation, date, court } = correctedBy(read, entry);
  return {
    citation,
    title,
    type: entry.kind || read.kind,
    link,
    headnotes: {
      kind: "scc_headnotes",
      documentId: doi,
      blocks: blocks.slice(0, limits.headnotes),
      truncated: blocks.length > limits.headnotes,
    },
    metadata: {
      doi, rank, partyName: title, title, court, date,
      identity: identityOf(read, { documentId: doi, citation, date }),
    },
    matchingParagraphs: matchingParagraphs(read, options),
  };
}

/**
 * Lists all results and reads the first documents. One judgement under two document ids counts once, which only the
 * documents tell: a row can quote the citation of another.
 */
async function extractResults(options) {
  const tell = (stage, totalSources, currentSource, completedSources) => {
    memory.progress = { stage, totalSources, currentSource, completedSources };
  };
  tell("reading", 0, 0, 0);
  const list = await readResults();
  const matches = [];
  const warnings = [];
  let count = Math.min(options.topDocuments ?? usual.documents, list.length);
  for (let index = 0; index < count; ++index) {
    const entry = list[index];
    tell("reading", count, index + 1, index);
    const read = await fetchDocument(entry.link);
    tell("checking", count, index + 1, index);
    if (!read) {
      warnings.push(`SCC did not show "${entry.title}".`);
      continue;
    }
    const match = matchOf(entry, read, options);
    const { key } = match.metadata.identity;
    const verified = match.metadata.identity.verified && Boolean(match.citation);
    const known = matches.find(({ metadata }) => verified && metadata.identity.key === key);
    const isListed = sameParties(entry.title, match.title);
    if (known && sameParties(known.title, match.title)) count = Math.min(count + 1, list.length);
    else if (known) warnings.push(`"${match.title}" has the citation of "${known.title}" and was left out.`);
    else if (verified || isListed) matches.push(match);
    if (!verified) warnings.push(`SCC did not confirm the citation of "${entry.title}".`);
  }
  tell("checking", count, count, count);
  return {
    identity_version: 1,
    items: list.map(({ doi }) => ({ doi })),
    resultConsolidation: { matches },
    ...remarks(warnings),
  };
}

/** A site that lists judgements but shows none, as beyond a daily limit, has not said that there is nothing. */
export async function extractVerifiedResults(options) {
  const found = await extractResults(options);
  const hasTried = found.items.length > 0 && options.topDocuments !== 0;
  const isVerified = ({ metadata }) => metadata.identity.verified;
  if (hasTried && !found.resultConsolidation.matches.some(isVerified)) {
    throw new Error("SCC showed none of the judgements that it lists.");
  }
  return found;
}
