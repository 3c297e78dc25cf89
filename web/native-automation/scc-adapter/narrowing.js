// Narrows the results to filters.

import { wording } from "./wording.js";
import { remarks } from "./answers.js";
import { memory } from "./memory.js";
import { acrossPages } from "./navigation.js";
import {
  around, buttonFor, choiceName, choicesNamed, fields, formAround, isEnabled, isOn, leaveUnasked, nameOf, PRESSED, turn,
} from "./controls.js";
import { tellsOfMoreThan } from "./amounts.js";
import { entries, isInEntry } from "./entries.js";
import { linesBesideRows, readResults, renew } from "./results.js";
import { awaitFacets, facets } from "./filters.js";
import { courtOf, isSameCourt, wordsIn } from "./courts.js";
import { yearFilter, yearsEntered } from "./years.js";

const pathKey = (path) => path.map((name) => wordsIn(name).join(" ")).join("\n");

/** Whether the page tells of as many results as these filters count together. */
function areAll(filters) {
  const count = filters.reduce((sum, { countText }) => sum + Number(countText.replaceAll(",", "")), 0);
  // "Supreme Court Cases (949)" can be a filter.
  const lines = linesBesideRows().filter(({ text }) => !filters.some(({ path }) => text.startsWith(path.at(-1))));
  return tellsOfMoreThan(count - 1, lines) && !tellsOfMoreThan(count, lines);
}

/** The nearest button that applies a choice, which can be folded away with it. */
export function applyFor(choice) {
  const isOfOther = (button) => ![null, formAround(choice)].includes(formAround(button));
  const buttons = [...document.querySelectorAll(PRESSED)]
    .filter((button) => isEnabled(button) && !isInEntry(button) && !isOfOther(button));
  const nearest = (...patterns) => {
    const named = buttons.filter((button) => patterns.some((pattern) => pattern.test(nameOf(button))));
    const group = around(choice, (part) => named.some((button) => part.contains(button)));
    return { group, button: named.find((button) => group.contains(button)) };
  };
  const { group, button } = nearest(wording.apply, wording.go);
  // "Go" can also send what is typed beside it.
  const found = fields().some((field) => group.contains(field)) ? nearest(wording.apply) : { group, button };
  // What stands beyond the results has nothing to do with them.
  return entries().some(({ row: [first] }) => found.group.contains(first)) ? null : found.button;
}

/** Presses such a button, for these results alone. */
export function apply(button) {
  if (!button) return;
  leaveUnasked(button);
  button.click();
}

/** Turns a filter on or off. False if the site does nothing for so many seconds. */
async function press(choice, on, seconds) {
  // A link narrows by itself: the button beside it is for other filters, and would undo that.
  if (choice.matches("a")) return renew(() => choice.click(), seconds);
  const act = () => turn(choice, on);
  if (applyFor(choice)) {
    act();
    return renew(() => apply(applyFor(choice)), seconds);
  }
  const list = choice.closest("select");
  if (await renew(act, list ? 5 : seconds)) return true;
  // The button of a list can be a picture.
  const button = list && buttonFor(list, wording.apply);
  return Boolean(button) && renew(() => apply(button), seconds);
}

/** Whether a choice takes the place of the one before. Of links nobody knows. */
const isSingle = (choice) => choice.matches("a, input[type=radio], [role=radio], [role=option]") ||
  (choice.matches("option") && !choice.closest("select").multiple);

/** Turns a filter off. Of several that exclude each other none can be: there, one is for all. */
async function release(choice) {
  const group = choice.matches("[type=radio]") ? [...document.getElementsByName(choice.name)] : [];
  const all = group.find((each) => wording.noFilter.test(choiceName(each)));
  await press(all ?? choice, Boolean(all), 5);
}

/**
 * The results keep the filters of the last time: those that were `applied` are turned off again, and never a person's
 * own. A list that the site doesn't narrow to a court can stay as it is, because whoever reads it keeps to the court.
 */
async function choose(facetPaths, pressed, applied) {
  const shown = memory.facetPaths;
  const last = applied?.length ? applied : shown;
  const listed = await readResults();
  if (!listed.length && (facetPaths.length || !last.length)) return {};
  const isListed = (path) => listed.some(({ court }) => isSameCourt(courtOf(path), court));
  if (facets().length || !facetPaths.every(isListed)) await awaitFacets(10);

  memory.facetPaths = facetPaths;
  const isAmong = (path, paths) => paths.some((other) => pathKey(other) === pathKey(path));
  const find = (path) => facets().find((filter) => isAmong(filter.path, [path]));
  // A link doesn't tell whether it is on, and is off on the next page.
  const isChosen = ({ choice, path }) => (choice.matches("a") ? isAmong(path, shown) : isOn(choice));
  for (const path of last.filter((each) => !isAmong(each, [...facetPaths, ...pressed]))) {
    const filter = find(path);
    if (!filter || !isChosen(filter)) continue;
    pressed.push(path);
    await release(filter.choice);
  }

  // Of several that exclude each other, a site keeps the last. A branch and its only leaf can be the same court.
  const isExclusive = facetPaths.map(find).some((filter) => filter && isSingle(filter.choice));
  const isSame = (path, other) => path === other || isSameCourt(courtOf(path), courtOf(other));
  const isFirst = (path) => path === facetPaths.find((other) => isSame(path, other));
  const wanted = isExclusive ? facetPaths.filter(isFirst) : facetPaths;
  const canChooseAll = wanted.length < 2 || !isExclusive;
  const missing = [];
  for (const path of wanted.filter((each) => !isAmong(each, pressed))) {
    const filter = canChooseAll && find(path);
    if (filter && isChosen(filter)) continue;
    const changesNothing = filter && areAll([filter]);
    if (filter) pressed.push(path);
    const isHonoured = filter && (await press(filter.choice, true, changesNothing ? 5 : 30) || changesNothing);
    if (!isHonoured && !isListed(path)) missing.push(`SCC does not offer the filter ${path.join(" › ")}.`);
  }
  const isOurs = (path) => isAmong(path, [...pressed, ...last]);
  return { ...remarks(missing), ...(applied ? { applied: facetPaths.filter(isOurs) } : {}) };
}

/** The courts to which the site still narrows its results, though this search asks for others or for none. */
function keptCourts(facetPaths) {
  const offered = facets().filter(({ path }) => courtOf(path));
  const chosen = offered.filter(({ choice }) => isOn(choice));
  // Several that are all chosen leave nothing out.
  if (chosen.length > 1 && chosen.length === offered.length) return [];
  return chosen.map(({ path }) => courtOf(path))
    .filter((court) => !facetPaths.some((path) => isSameCourt(courtOf(path), court)));
}

/** The same of years: those that are chosen, where others that were asked for aren't. */
function keptYears(asked) {
  const isAsked = yearFilter(asked);
  const offered = choicesNamed(wording.years).filter((choice) => !choice.matches("option") && !isInEntry(choice));
  const [chosen, others] = [true, false].map((on) => offered.filter((choice) => isOn(choice) === on).map(choiceName));
  return others.some((name) => isAsked(name)) ? chosen : [];
}

/** What still narrows the results from an earlier search. */
export function keptFilters({ facetPaths = [], yearFrom, yearTo }) {
  const entered = yearFrom || yearTo ? [] : yearsEntered();
  return [...new Set([...keptCourts(facetPaths), ...keptYears({ yearFrom, yearTo }), ...entered])];
}

export const applyFacets = ({ facetPaths, pressed, applied }) =>
  acrossPages((before) => choose(facetPaths, before, applied), pressed);
