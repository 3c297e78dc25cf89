// Which judgement it is.

import { wording } from "./wording.js";
import { citationKey, citationsIn, datesIn, isSameDay, keysOf } from "./citations.js";
import { sameParties } from "./parties.js";

/** What was asked for, from a message. */
export const expectation = ({ doi, documentId, expectedCitation, expectedTitle, expectedDate, expectedKey }) => ({
  documentId: documentId ?? doi ?? "",
  citation: expectedCitation ?? "",
  title: expectedTitle ?? "",
  date: expectedDate ?? "",
  key: expectedKey ?? "",
});

/** Doubtful ones count, too: whoever looks for one here knows it from the list or a stored source. */
export const ownKeys = ({ citation, citations, doubtful }) =>
  [...keysOf(citation), ...citations.map(citationKey), ...doubtful.map(citationKey)];

/**
 * Whether a document has such a citation. Records of earlier years cut some, as to "(1999) 9 SCC 301" without the
 * "(1)" that tells two orders apart: they count for the very document that they name.
 */
function isOwn(read, key, documentId) {
  const bare = (text) => text.replace(/ /g, "");
  const isNamed = Boolean(key) && documentId && documentId === read.documentId;
  return ownKeys(read).some((own) => own === key || (isNamed && bare(own).includes(bare(key))));
}

/** A judgement can name more days than that of its decision. */
export const dayIn = (read, date) => [read.date, ...read.dates].find((each) => isSameDay(each, date));

/** Whether a title has the expected parties, if there are any. */
export const hasParties = (title, { title: expected }) =>
  !wording.parties.test(expected) || sameParties(title, expected);

/** Whether the opened document itself says that it is the expected one. */
export function agrees(read, expected) {
  const { documentId, citation, date } = expected;
  const isNamed = Boolean(documentId) && documentId === read.documentId;
  // The day of an order under appeal says nothing of its own.
  const sameDay = !datesIn(date).length || !read.date || Boolean(dayIn(read, date));
  // Courts publish their judgements without any citation.
  const isBare = read.isJudgement && hasParties(read.title, expected) && !ownKeys(read).length &&
    !read.top.some((text) => citationsIn(text).length);
  if (!citation || isBare) return isNamed && sameDay;
  // Two cases can begin on one page of a report.
  const isCase = isNamed || hasParties(read.title, expected);
  return sameDay && isCase && keysOf(citation).some((key) => isOwn(read, key, documentId));
}

/** For the later one of two cases that share a citation. */
export const keyBeside = (key, documentId) => `${key}|${documentId}`;
export const citationIn = (key) => key.split("|")[0];

/** Whichever search or document id has led here, the judgement itself names its citation. */
function keyOf(read, { citation, key, documentId }) {
  if (key && isOwn(read, citationIn(key), documentId)) return key;
  const isListed = (own) => keysOf(citation).includes(citationKey(own));
  // Then the first one on the page may be another case's.
  const isDoubtful = read.doubtful.some(isListed) && !read.citations.some(isListed);
  return keysOf((!isDoubtful && read.citation) || citation)[0] ?? "";
}

export const identityOf = (read, expected) => ({
  version: 1,
  verified: agrees(read, expected),
  documentId: expected.documentId || read.documentId,
  citation: expected.citation || read.citation,
  key: keyOf(read, expected),
  date: dayIn(read, expected.date) ?? (read.date || expected.date),
});

export const judgmentOf = (read, documentId) =>
  read.isJudgement ? { judgment: { kind: "scc_judgment", documentId, truncated: !read.isWhole } } : {};
