// The courts that were asked for. A site can offer no filter for them, or one that does nothing.

import { isCourt } from "./doubt.js";

/** The words that tell a name from others: "High Court of Delhi" is the "Delhi High Court". */
export const wordsIn = (name) =>
  (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => !["of", "the", "at"].includes(word)).sort();

/** Whether two names are one court's, as "Supreme Court" and "Supreme Court of India" are. */
export function isSameCourt(one, other) {
  const [fewer, more] = [one, other].map(wordsIn).sort((first, second) => first.length - second.length);
  return fewer.length > 1 && fewer.every((word) => more.includes(word));
}

/** Whether the last step of a filter's path is the name of a court. */
export const isForCourt = (path) => isCourt(path.at(-1));

/**
 * Tells by the names that the list and a judgement give its court whether the chosen filters name it, too. A judgement
 * without any counts if the list has none of another court.
 */
export function courtFilter(facetPaths = [], listed) {
  const asked = facetPaths.filter(isForCourt).map((path) => path.at(-1));
  const isAsked = (court) => asked.some((each) => isSameCourt(each, court));
  const isNarrowed = listed.every(({ court }) => !court || isAsked(court));
  return (...courts) => !asked.length || courts.some(isAsked) || (isNarrowed && !courts.some(Boolean));
}
