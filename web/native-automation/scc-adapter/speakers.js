// Who speaks on the page of a judgement. Each text has signs for the court or for somebody else, and whoever speaks is
// likely to go on: the likeliest course of the whole page is taken.

import { CHANGES, SIGNS, textsWithFacts } from "./signs.js";

const BIAS = 0.2;
// From here on a text is surely not the court's.
const SURE = 1;

const sumOf = (signs, each, weight) =>
  Object.values(signs).reduce((sum, sign) => sum + (sign.at(-1)(each) ? sign[weight] : 0), 0);

/**
 * How much likelier it is, for each text that others lead to in this order, that the court has it rather than somebody
 * else, as far as those others tell.
 */
function ledTo(order, own, changeTo) {
  const led = [];
  let [court, other] = [0, 0];
  for (const place of order) {
    const [toOther, toCourt] = changeTo(place);
    [court, other] = [Math.max(court, other + toCourt), Math.max(other, court + toOther)];
    led[place] = court - other;
    court += own[place];
  }
  return led;
}

/** How much likelier the court says each text than somebody else. */
function likelihoods(texts) {
  const own = texts.map((each) => BIAS + sumOf(SIGNS, each, 0));
  const changes = texts.map((each) => (each.above ? [0, 1].map((to) => sumOf(CHANGES, each, to)) : [0, 0]));
  const places = [...texts.keys()];
  const fromAbove = ledTo(places, own, (place) => changes[place]);
  // Upwards, a change to the court is one from it.
  const fromBelow = ledTo(places.toReversed(), own, (place) => (changes[place + 1] ?? [0, 0]).toReversed());
  return places.map((place) => own[place] + fromAbove[place] + fromBelow[place]);
}

/** A judgement without what somebody else surely says there. What may be either's is marked as `isUnsure`. */
export function courtsOwn(paragraphs, top) {
  const said = paragraphs.filter(({ kind, isNote }) => kind === "judgment" && !isNote);
  const texts = textsWithFacts(said, top);
  // "Advertisement" can stand above a picture alone: nobody else goes on below it.
  const isAlone = ({ isLabelled, isHeading }) => isLabelled && !isHeading;
  const heard = texts.filter((each) => !isAlone(each));
  const likelihoodOf = new Map(likelihoods(heard).map((each, place) => [heard[place], each]));
  const likely = new Map(texts.map((each, place) => [said[place], likelihoodOf.get(each) ?? -Infinity]));
  const added = new Set(said.filter((_, place) => texts[place].isAdded));
  const isUnsure = (each) => likely.get(each) < 0 || added.has(each);
  return paragraphs.filter((each) => !(likely.get(each) < -SURE))
    .map((each) => (isUnsure(each) ? { ...each, isUnsure: true } : each));
}
