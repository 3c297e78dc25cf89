// The tree of filters beside the results.

import { wording } from "./wording.js";
import { failures, remarks } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until, untilChanged } from "./waiting.js";
import { HEADINGS, tidy } from "./text.js";
import { around, buttonFor, choiceName, controlNamed, isOn, nameOf, turn } from "./controls.js";
import { isInEntry } from "./entries.js";
import { moment, renew, results } from "./results.js";

const BRANCHES = "li, ul, ol, details, fieldset, [role=treeitem], [role=group]";

export const COUNTED = /^(.*\p{L}.*?)\s*[([]?\s*(\d[\d,]*)\s*[)\]]?$/u;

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
  return lineOf(copy.textContent);
}

/** The part of the page that names and counts what a box chooses, and no other box. */
function rowOf(box, boxes) {
  const branch = box.closest(BRANCHES);
  const rivals = boxes.filter((other) =>
    !other.contains(box) && !box.contains(other) && other.closest(BRANCHES) === branch);
  for (let row = box; row && !rivals.some((other) => row.contains(other)); row = row.parentElement) {
    if (COUNTED.test(headOf(row))) return row;
    if (row === branch) return null;
  }
  return null;
}

/** What follows a choice in its line, such as its count. */
function textAfter(choice) {
  const line = choice.closest("label, li > *") ?? choice;
  return tidy(line.nextSibling?.textContent || line.nextElementSibling?.textContent ||
    line.closest("td")?.nextElementSibling?.textContent || "").split("|")[0];
}

const isCount = (text) => /^[([\s]*\d[\d,]*[)\]\s]*$/.test(text);

/** Filters that are no boxes to tick: links, lists and radio buttons, at least three with counts together. */
function countedChoices() {
  const found = [];
  for (const choice of document.querySelectorAll("a, option, input[type=radio], [role=option], [role=radio], [role=switch]")) {
    if (isInEntry(choice) || choice.closest("header, footer, nav")) continue;
    const name = choiceName(choice);
    const [, label, countText] = COUNTED.exec(lineOf(isCount(textAfter(choice)) ? `${name} ${textAfter(choice)}` : name)) ?? [];
    if (label && ![wording.next, wording.more].some((other) => other.test(label))) found.push({ path: [label], countText, box: choice });
  }
  return found.filter(({ box }) => {
    const group = around(box, (part) => found.filter((other) => part.contains(other.box)).length > 2);
    return group !== document && !group.matches("body, main");
  });
}

/** Boxes with the names of courts are filters without a count, too. */
const courtBoxes = (boxes) => boxes.filter((box) => wording.court.test(nameOf(box)))
  .map((box) => ({ path: [nameOf(box)], countText: "", box }));

/** The filters, also those in folded branches: the way to each from the root, its count, and what chooses it. */
export const facets = untilChanged(() => {
  const boxes = [...document.querySelectorAll(
    "input[type=checkbox], [role=checkbox], [role=treeitem], [role=menuitemcheckbox], button[aria-pressed]")]
    .filter((box) => !isInEntry(box));
  const found = new Map();
  for (const box of boxes) {
    const row = rowOf(box, boxes);
    if (!row) continue;
    const [, label, countText] = COUNTED.exec(headOf(row));
    const own = row.closest(BRANCHES);
    const path = [label];
    // The row can be the branch itself, or a label within it.
    let branch = own && headOf(own) === headOf(row) ? own : row;
    while ((branch = branch.parentElement?.closest(BRANCHES))) {
      const head = headOf(branch);
      const name = COUNTED.exec(head)?.[1] ?? head;
      if (name && name.length < 100 && !wording.filters.test(name)) path.unshift(name);
    }
    found.set(path.join("\n"), { path, countText, box });
  }
  return [found.size && [...found.values()], countedChoices(), courtBoxes(boxes)].find((some) => some.length) ?? [];
});
const ageOfFacets = ageOf(() => facets().map(({ path }) => path.join("\n")).join("\n\n"));

/** The filters arrive after the page, perhaps one by one, and never when there are no results. */
export async function awaitFacets(seconds = 30, failure = failures.pageState) {
  if (!(await results()).length) return [];
  return until(() => ageOfFacets() > moment() && facets().length && facets(), seconds, failure);
}

/** Not every site has any. */
export const readFacets = async () =>
  ({ facets: (await awaitFacets(10, null) ?? []).map(({ path, countText }) => ({ path, countText })) });

/** "High Court of Delhi" and "Delhi High Court" are one name. */
const pathKey = (path) => path.map((name) =>
  name.toLowerCase().match(/[\p{L}\p{N}]+/gu)?.filter((word) => !["of", "the", "at"].includes(word)).sort().join(" "))
  .join("\n");

/** The results keep the filters of the last time: those are turned off again, and never a person's own. */
export async function applyFacets({ facetPaths }) {
  const missing = [];
  if (!(await awaitFacets()).length) return {};
  const apply = () => controlNamed(wording.apply);
  const wanted = facetPaths.map(pathKey);
  const unwanted = memory.facetPaths.filter((path) => !wanted.includes(pathKey(path)));
  const turns = [...unwanted.map((path) => [path, false]), ...facetPaths.map((path) => [path, true])];
  memory.facetPaths = facetPaths;
  for (const [path, on] of turns) {
    const box = facets().find((facet) => pathKey(facet.path) === pathKey(path))?.box;
    if (!box && on) {
      missing.push(`SCC does not offer the filter ${path.join(" › ")}.`);
    } else if (box && isOn(box) !== on) {
      const list = box.closest("select");
      if (apply()) turn(box, on);
      // A list can have a button of its own.
      else if (!(await renew(() => turn(box, on), Boolean(list)))) await renew(() => buttonFor(list, wording.apply)?.click());
    }
  }
  const button = apply();
  if (button && missing.length < turns.length) await renew(() => button.click());
  return remarks(missing);
}
