// Who speaks on the page of a judgement. Each text has signs for the court or for somebody else, and whoever speaks is
// likely to go on: the likeliest course of the whole page is taken.

import { textsWithFacts } from "./clues.js";
import { CHANGES, SIGNS } from "./signs.js";
import { weightsOf } from "./weights.js";

const BIAS = 0.9;
// From here on a text is surely not the court's.
const SURE = 1;
// Below a court's last words, where others add theirs, it takes this much to be sure of the court.
const DOUBT = 1;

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
  const own = texts.map((each) => BIAS + weightsOf(SIGNS, each)(0));
  const changes = texts.map((each) => (each.above ? [0, 1].map(weightsOf(CHANGES, each)) : [0, 0]));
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
  const likely = new Map(likelihoods(heard).map((each, place) => [heard[place], each]));
  const known = new Map(said.map((each, place) => [each, texts[place]]));
  return paragraphs.flatMap((each) => {
    const text = known.get(each);
    if (!text) return each;
    const likelihood = likely.get(text) ?? -Infinity;
    // "Cases citing this judgment" belongs to what stands below it.
    const isTheirs = text.namesOthers && likely.get(heard[heard.indexOf(text) + 1]) < 0;
    if (likelihood < -SURE || isTheirs) return [];
    return likelihood < (text.isAdded ? DOUBT : 0) ? { ...each, isUnsure: true } : each;
  });
}
