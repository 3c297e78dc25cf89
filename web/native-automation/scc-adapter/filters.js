// The filters beside the results: boxes, links and lists, alone or in a tree.

import { wording } from "./wording.js";
import { ageOf, until, untilChanged } from "./waiting.js";
import { HEADINGS, tidy } from "./text.js";
import { around, follows } from "./controls.js";
import { isInEntry } from "./entries.js";
import { moment } from "./loading.js";
import { linesBesideRows, readResults, results } from "./results.js";
import { courtOf, isSameCourt } from "./courts.js";

const BRANCHES = "li, ul, ol, details, fieldset, [role=treeitem], [role=group]";

const LINKS = "a, option, input[type=radio], [role=option], [role=radio], [role=switch]";
const BOXES = "input[type=checkbox], [role=checkbox], [role=menuitemcheckbox], button[aria-pressed]";
// Where several say the same, the last is pressed: a branch can hold a link, and a link can stand beside a box.
const KINDS = ["[role=treeitem]", LINKS, BOXES];

// "Delhi High Court 60", "Delhi High Court (60 cases)"
export const COUNTED = /^(.*\p{L}.*?)\s*[([]?\s*(\d[\d,]*)(?: \w+(?=\)))?\s*[)\]]?$/u;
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

/** Whether a choice is one of the person's own, such as those of "Saved searches": what stands above them tells. */
function isOwn(choice, isFilter) {
  const isName = ({ text }) => wording.ownLists.test(text) || (/\p{L}/u.test(text) && !isFilter(text));
  const above = linesBesideRows().findLast((line) => follows(line.start, choice) && isName(line));
  return Boolean(above) && wording.ownLists.test(above.text);
}

/** The filters of one kind: the way to each from the root, its count, and what chooses it. */
function filtersOf(kind, isFilter) {
  const choices = choicesOf(kind);
  const found = [...choices].flatMap((choice) => {
    const words = wordsOf(choice, { kind, choices, isFilter });
    const [, label, countText] = COUNTED.exec(words) ?? [words, words, ""];
    const isFound = label && !isOwn(choice, isFilter);
    return isFound ? { path: [...branchesAbove(choice, label), label], countText, choice } : [];
  });
  return kind === LINKS ? found.filter((filter) => isOneOfMany(filter, found)) : found;
}

const isCourt = (words) => words.length < 100 && wording.court.test(words);

/** The filters, also those that are folded away. Where a site counts nothing, the names of courts tell. */
export const facets = untilChanged(() => {
  const read = (isFilter) => KINDS.flatMap((kind) => filtersOf(kind, isFilter));
  const counted = read((words) => words.length < 200 && COUNTED.test(words));
  const found = counted.length ? counted : read(isCourt);
  return [...new Map(found.map((filter) => [filter.path.join("\n"), filter])).values()];
});
const ageOfFacets = ageOf(() => facets().map(({ path }) => path.join("\n")).join("\n\n"));

/** The filters arrive after the page, perhaps one by one, and never when there are no results. */
export async function awaitFacets(seconds) {
  if (!(await results()).length) return [];
  // Until then, other links to courts can look like some.
  const isThere = () => facets().length && ageOfFacets() > (facets()[0].countText ? moment() : 4000);
  return until(() => isThere() && facets(), seconds);
}

/** Not every site has any. The courts that the results name can be chosen all the same: whoever reads them tells. */
export async function readFacets() {
  const offered = (await awaitFacets(10) ?? []).map(({ path, countText }) => ({ path, countText }));
  const listed = Map.groupBy(await readResults(), ({ court }) => court);
  const isOther = ([court]) => court && !offered.some(({ path }) => isSameCourt(courtOf(path), court));
  const others = [...listed].filter(isOther).map(([court, { length }]) => ({ path: [court], countText: `${length}` }));
  return { facets: [...offered, ...others] };
}
