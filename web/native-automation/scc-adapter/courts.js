// The courts that were asked for. A site can offer no filter for them, or one that does nothing.

import { isCourt } from "./doubt.js";

const wordsIn = (name) =>
  (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => !["of", "the", "at"].includes(word));

/** "High Court of Delhi" is the "Delhi High Court", and "Supreme Court" that of India. */
function isSameCourt(one, other) {
  const [fewer, more] = [one, other].map(wordsIn).sort((first, second) => first.length - second.length);
  return fewer.length > 1 && fewer.every((word) => more.includes(word));
}

/**
 * Tells whether a judgement is of a court that the chosen filters name, by what the list and the judgement call its own.
 * One that names none counts if the list has no judgement of another court.
 */
export function courtFilter(facetPaths = [], listed) {
  const asked = facetPaths.map((path) => path.at(-1)).filter(isCourt);
  const isAsked = (court) => asked.some((each) => isSameCourt(each, court));
  const isNarrowed = listed.every(({ court }) => !court || isAsked(court));
  return (...courts) => !asked.length || courts.some(isAsked) || (isNarrowed && !courts.some(Boolean));
}
