// The filters beside the results: boxes, links and lists, alone or in a tree.

import { wording } from "./wording.js";
import { failures, remarks } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until, untilChanged } from "./waiting.js";
import { HEADINGS, tidy } from "./text.js";
import { around, buttonFor, fields, isEnabled, isOn, nameOf, PRESSED, turn } from "./controls.js";
import { isInEntry } from "./entries.js";
import { moment, readResults, renew, results, saysThereAre } from "./results.js";

const BRANCHES = "li, ul, ol, details, fieldset, [role=treeitem], [role=group]";

const LINKS = "a, option, input[type=radio], [role=option], [role=radio], [role=switch]";
const BOXES = "input[type=checkbox], [role=checkbox], [role=menuitemcheckbox], button[aria-pressed]";
// Where several say the same, the last is pressed: a branch can hold a link, and a link can stand beside a box.
const KINDS = ["[role=treeitem]", LINKS, BOXES];

export const COUNTED = /^(.*\p{L}.*?)\s*[([]?\s*(\d[\d,]*)\s*[)\]]?$/u;
const isCount = (text) => /^[([]?\s*\d[\d,]*\s*[)\]]?$/.test(text);

/** What stands in a line of the tree, without the sign that folds it. */
const lineOf = (text) => tidy(text).replace(/^[-+−–▸▾▶▼›]\s+/u, "");

/** What a branch of the tree says itself, without the branches below it. */
function headOf(branch) {
  const title = branch.querySelector(":scope > summary, :scope > legend");
  if (title) return lineOf(title.textContent);
  if (branch.getAttribute("aria-label")) return tidy(branch.getAttribute("aria-label"));
  if (branch.matches("ul, ol")) {
    const before = branch.previousElementSibling;
    return !branch.parentElement.matches("li") && before?.matches(HEADINGS) ? lineOf(before.textContent) : "";
  }
  const copy = branch.cloneNode(true);
  copy.querySelectorAll(BRANCHES).forEach((below) => below.remove());
  // A count can float to the right of the name behind it.
  const count = [...copy.children].find((child) => isCount(tidy(child.textContent)));
  if (count) copy.append(" ", count);
  return lineOf(copy.textContent);
}

/** What stands right behind a part of the page, unless that can be chosen, too. */
function textBehind(part, kind) {
  let next = part.nextSibling;
  while (next?.nodeType === Node.TEXT_NODE && !tidy(next.data)) next = next.nextSibling;
  return next && !next.matches?.(kind) && !next.querySelector?.(kind) ? tidy(next.textContent).split(" |")[0] : "";
}

/** What the page says of one choice and no other, as soon as that makes it a filter. */
function wordsOf(choice, { kind, choices, isFilter }) {
  const branch = choice.closest(BRANCHES);
  const isRival = (other) => choices.has(other) && !other.contains(choice) && !choice.contains(other) &&
    other.closest(BRANCHES) === branch;
  const name = headOf(choice);
  for (let row = choice.labels?.[0] ?? choice; row; row = row.parentElement) {
    if ([...row.querySelectorAll(kind)].some(isRival)) return "";
    const head = headOf(row);
    const behind = textBehind(row, kind);
    const words = !head || isCount(behind) ? tidy(`${head} ${behind}`) : head;
    if (words.startsWith(name) && isFilter(words)) return words;
    if (row === branch) return "";
  }
  return "";
}

/** The names of the branches above a filter, from the root of its tree. */
function branchesAbove(choice, label) {
  const names = [];
  for (let branch = choice.closest(BRANCHES); branch; branch = branch.parentElement.closest(BRANCHES)) {
    const head = headOf(branch);
    const name = COUNTED.exec(head)?.[1] ?? head;
    // The lowest can be the line of the filter itself.
    const isOwn = !names.length && name.includes(label);
    if (name && name.length < 100 && !isOwn && !wording.filters.test(name)) names.unshift(name);
  }
  return names;
}

/** What can be chosen beside the results. Links without a word only unfold a branch. */
const choicesOf = (kind) => new Set([...document.querySelectorAll(kind)].filter((choice) => !isInEntry(choice) &&
  !(choice.matches(LINKS) && choice.closest("header, footer, nav")) &&
  !(choice.matches("a") && !/\p{L}/u.test(choice.textContent))));

/** Links lead to many things: they are filters where at least three stand together. */
function isOneOfMany({ choice }, filters) {
  const group = around(choice, (part) => filters.filter((other) => part.contains(other.choice)).length > 2);
  return group !== document && !group.matches("body, main");
}

/** The filters of one kind: the way to each from the root, its count, and what chooses it. */
function filtersOf(kind, isFilter) {
  const choices = choicesOf(kind);
  const found = [...choices].flatMap((choice) => {
    const words = wordsOf(choice, { kind, choices, isFilter });
    const [, label, countText] = COUNTED.exec(words) ?? [words, words, ""];
    return label ? { path: [...branchesAbove(choice, label), label], countText, choice } : [];
  });
  return kind === LINKS ? found.filter((filter) => isOneOfMany(filter, found)) : found;
}

const isCourt = (words) => words.length < 100 && wording.court.test(words);

/** The filters, also those that are folded away. Where a site counts nothing, the names of courts tell. */
export const facets = untilChanged(() => {
  const read = (isFilter) => KINDS.flatMap((kind) => filtersOf(kind, isFilter));
  const counted = read((words) => COUNTED.test(words));
  const found = counted.length ? counted : read(isCourt);
  return [...new Map(found.map((filter) => [filter.path.join("\n"), filter])).values()];
});
const ageOfFacets = ageOf(() => facets().map(({ path }) => path.join("\n")).join("\n\n"));

/** The filters arrive after the page, perhaps one by one, and never when there are no results. */
export async function awaitFacets(seconds = 30, failure = failures.pageState) {
  if (!(await results()).length) return [];
  // Until then, other links to courts can look like some.
  const isThere = () => facets().length && ageOfFacets() > (facets()[0].countText ? moment() : 4000);
  return until(() => isThere() && facets(), seconds, failure);
}

/** Not every site has any. */
export const readFacets = async () =>
  ({ facets: (await awaitFacets(10, null) ?? []).map(({ path, countText }) => ({ path, countText })) });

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
const areAll = (filters) =>
  saysThereAre(filters.reduce((sum, { countText }) => sum + Number(countText.replaceAll(",", "")), 0));

/** Whether the list shows what these filters choose, and nothing else. */
async function isNarrowedTo(filters) {
  if (areAll(filters)) return true;
  // Of several choices in a list, the site can have kept the last.
  if (filters.length > 1 && filters.some(({ choice }) => choice.matches("option, input[type=radio]"))) return false;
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
export async function applyFacets({ facetPaths }) {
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
    if (filter) chosen.push(filter);
    else missing.push(`SCC does not offer the filter ${path.join(" › ")}.`);
    if (filter && !isChosen(filter)) await press(filter.choice, true, areAll([filter]));
  }
  if (chosen.length && !(await isNarrowedTo(chosen))) missing.push("SCC lists results without these filters.");
  return remarks(missing);
}
