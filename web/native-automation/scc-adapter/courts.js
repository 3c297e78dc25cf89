// The courts that were asked for. A site can offer no filter for them, or one that does nothing.

import { isCourt } from "./doubt.js";

/** The words that tell a name from others: "High Court of Delhi" is the "Delhi High Court". */
export const wordsIn = (name) =>
  (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => !["of", "the", "at"].includes(word)).sort();

// The same name can follow in another script.
const isOwn = (word) => /^\w+$/.test(word) && !["supreme", "high", "court", "india"].includes(word);

/** Whether two names are one court's: "Supreme Court" is that of India, and "High Court" alone none. */
export function isSameCourt(one, other) {
  const [fewer, more] = [one, other].map(wordsIn).sort((first, second) => first.length - second.length);
  return fewer.length > 1 && fewer.every((word) => more.includes(word)) && (fewer.some(isOwn) || !more.some(isOwn));
}

/** The court that a filter names, if any: "High Courts › Delhi" is the Delhi High Court. */
export function courtOf(path) {
  const [branch = "", name] = ["", ...path].slice(-2);
  if (isCourt(name)) return name;
  return /^high courts$/i.test(branch) ? `${name} High Court` : "";
}

/**
 * Tells by the names that the list and a judgement give its court whether the chosen filters name it, too. A judgement
 * without any counts if the list has none of another court.
 */
export function courtFilter(facetPaths = [], listed) {
  const asked = facetPaths.map(courtOf).filter(Boolean);
  const isAsked = (court) => asked.some((each) => isSameCourt(each, court));
  const isNarrowed = listed.every(({ court }) => !court || isAsked(court));
  return (...courts) => !asked.length || courts.some(isAsked) || (isNarrowed && !courts.some(Boolean));
}
