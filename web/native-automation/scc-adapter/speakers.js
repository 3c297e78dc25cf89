// Who speaks on the page of a judgement. Each text has signs for the court or for somebody else, and whoever speaks is
// likely to go on: the likeliest course of the whole page is taken.

import { CHANGES, SIGNS, textsWithFacts } from "./signs.js";

const BIAS = 0.2;
// How much likelier one of them must be where it counts: to leave a text out, and to quote what was added to a judgement
const SURE = 1;
const SURE_BELOW = 4;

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
  const likely = new Map(likelihoods(texts).map((each, place) => [said[place], each]));
  const added = new Set(said.filter((_, place) => texts[place].isAdded));
  const isUnsure = (each) => likely.get(each) < (added.has(each) ? SURE_BELOW : 0);
  return paragraphs.filter((each) => !(likely.get(each) < -SURE))
    .map((each) => (isUnsure(each) ? { ...each, isUnsure: true } : each));
}
