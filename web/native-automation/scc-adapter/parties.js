// Who the parties of a case are, however a title writes them.

import { wording } from "./wording.js";
import { withoutCitations } from "./citations.js";

/** The words of a name, however they are accented and joined. Initials are one, as in "K. V. Rao". */
const wordsOf = (name) => name.normalize("NFD").replace(/[\u0300-\u036f'’-]/g, "").toLowerCase()
  .replace(/(?<![\p{L}\p{M}])(\p{L})\.? ?(?=\p{L}(?![\p{L}\p{M}]))/gu, "$1").match(/[\p{L}\p{M}\p{N}]+\.?/gu) ?? [];

/** The parties, each as far as its own name goes, if there is one. */
const partiesOf = (title) => withoutCitations(title).split(wording.between).map((name) => {
  const own = name.replace(wording.address, " ");
  return [own.split(wording.besideParty)[0], name].map(wordsOf).find(({ length }) => length) ?? [];
}).filter(({ length }) => length);

/** Whether these letters stand in a text in their order. */
function areIn(text, letters) {
  let from = 0;
  return [...letters].every((letter) => (from = text.indexOf(letter, from) + 1));
}

/** What all transliterations of a name have in common: "Chaudhary" and "Chowdhury" are one. */
const soundOf = (word) => word[0] + word.slice(1).replace(/x/g, "ks").replace(/[aeiouwyh]/g, "")
  .replace(/(\p{L})\1/gu, "$1");
const soundAlike = (one, other) => soundOf(one).length > 2 && soundOf(one) === soundOf(other);

/** Whether one word can be short for another, as "K", "Corp." and "Corpn" are, but not "Ram" for "Ramesh". */
function isShortFor(short, long) {
  const [word, other] = [short, long].map((each) => each.replace(".", ""));
  const isCut = /^\D(.*\.)?$/.test(short);
  const isContracted = /[^aeiou\d]{2}$/.test(word) && word.at(-1) === other.at(-1);
  const isBriefer = (isCut || isContracted) && word[0] === other[0] && areIn(other, word);
  return word === other || isBriefer || soundAlike(word, other);
}

/** Whether two names can be one party's: the other one has each word of the briefer, perhaps as initials. */
function isSameParty(one, other) {
  const [fewer, more] = [one, other].sort((first, second) => first.length - second.length);
  const initials = more.map(([first]) => first).join("").replace(/\d/g, "");
  return fewer.every((word) => areIn(initials, word.replace(".", "")) ||
    more.some((each) => isShortFor(word, each) || isShortFor(each, word)));
}

/** Whether two titles name the same parties, in whatever order, one of them perhaps more briefly. */
export function sameParties(one, other) {
  const [fewer, more] = [one, other].map(partiesOf).sort((first, second) => first.length - second.length);
  const areThese = (parties) => fewer.every((party, place) => isSameParty(party, parties[place]));
  return one === other || (fewer.length > 0 && (areThese(more) || areThese(more.toReversed())));
}
