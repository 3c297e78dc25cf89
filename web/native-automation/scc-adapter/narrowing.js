// Narrows the results to filters, and sees that the list follows.

import { wording } from "./wording.js";
import { remarks } from "./answers.js";
import { memory } from "./memory.js";
import { acrossPages } from "./navigation.js";
import { around, buttonFor, fields, isEnabled, isOn, nameOf, PRESSED, turn } from "./controls.js";
import { tellsOfMoreThan } from "./amounts.js";
import { isInEntry } from "./entries.js";
import { linesBesideRows, readResults, renew } from "./results.js";
import { awaitFacets, facets } from "./filters.js";

/** "High Court of Delhi" and "Delhi High Court" are one name. */
const wordsIn = (name) =>
  (name.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => !["of", "the", "at"].includes(word)).sort();
const pathKey = (path) => path.map((name) => wordsIn(name).join(" ")).join("\n");

/** Whether two names are one court's, as "Supreme Court" and "Supreme Court of India" are. */
function isSameCourt(one, other) {
  const [fewer, more] = [one, other].map(wordsIn).sort((first, second) => first.length - second.length);
  return fewer.length > 1 && fewer.every((word) => more.includes(word));
}

/** Whether the page tells of as many results as these filters count together. */
function areAll(filters) {
  const count = filters.reduce((sum, { countText }) => sum + Number(countText.replaceAll(",", "")), 0);
  // "Supreme Court Cases (949)" can be a filter.
  const lines = linesBesideRows().filter(({ text }) => !filters.some(({ path }) => text.startsWith(path.at(-1))));
  return tellsOfMoreThan(count - 1, lines) && !tellsOfMoreThan(count, lines);
}

/** Whether the list shows what these filters choose, and nothing else. */
async function isNarrowedTo(filters) {
  if (areAll(filters)) return true;
  // Of several choices in a list, the site can have kept the last.
  if (filters.length > 1 && filters.some(({ choice }) => choice?.matches("option, input[type=radio]"))) return false;
  return (await readResults()).every(({ court }) => filters.some(({ path }) => isSameCourt(path.at(-1), court)));
}

/** The nearest button that applies a choice, which can be folded away with it. */
export function applyFor(choice) {
  const buttons = [...document.querySelectorAll(PRESSED)].filter((button) => isEnabled(button) && !isInEntry(button));
  const nearest = (...patterns) => {
    const named = buttons.filter((button) => patterns.some((pattern) => pattern.test(nameOf(button))));
    const group = around(choice, (part) => named.some((button) => part.contains(button)));
    return { group, button: named.find((button) => group.contains(button)) };
  };
  const { group, button } = nearest(wording.apply, wording.go);
  // "Go" can also send what is typed beside it.
  return fields().some((field) => group.contains(field)) ? nearest(wording.apply).button : button;
}

/** Turns a filter on or off, and waits for the results. */
async function press(choice, on, mayStay) {
  const act = () => (choice.matches("a") ? choice.click() : turn(choice, on));
  const list = choice.closest("select");
  if (applyFor(choice)) {
    act();
    await renew(() => applyFor(choice)?.click(), mayStay);
  } else if (!(await renew(act, mayStay || Boolean(list))) && !mayStay) {
    // The button of a list can be a picture.
    await renew(() => buttonFor(list, wording.apply)?.click());
  }
}

/** The results keep the filters of the last time: those are turned off again, and never a person's own. */
async function choose(facetPaths, pressed) {
  if (!(await awaitFacets()).length) return {};
  const last = memory.facetPaths;
  memory.facetPaths = facetPaths;
  const isAmong = (path, paths) => paths.some((other) => pathKey(other) === pathKey(path));
  const find = (path) => facets().find((filter) => isAmong(filter.path, [path]));
  // A link doesn't tell whether it is on.
  const isChosen = ({ choice, path }) => (choice.matches("a") ? isAmong(path, last) : isOn(choice));

  for (const path of last.filter((each) => !isAmong(each, facetPaths))) {
    const filter = find(path);
    if (filter && isChosen(filter)) await press(filter.choice, false, true);
  }
  const missing = [];
  const chosen = [];
  for (const path of facetPaths) {
    const filter = find(path);
    const wasPressed = isAmong(path, pressed);
    if (filter || wasPressed) chosen.push(filter ?? { path, countText: "" });
    else missing.push(`SCC does not offer the filter ${path.join(" › ")}.`);
    if (!filter || wasPressed || isChosen(filter)) continue;
    pressed.push(path);
    await press(filter.choice, true, areAll([filter]));
  }
  if (chosen.length && !(await isNarrowedTo(chosen))) missing.push("SCC lists results without these filters.");
  return remarks(missing);
}

export const applyFacets = ({ facetPaths, pressed }) => acrossPages((before) => choose(facetPaths, before), pressed);
