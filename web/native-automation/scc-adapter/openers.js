// Which control of a row opens its case. Others save, send or remove it, or order a copy: only what is known to open it
// is ever pressed.

import { wording } from "./wording.js";
import { inOneScript, isProse, linesOf, textOf, tidy } from "./text.js";
import { all, costs, isEnabled, leadsAway, nameOf, PRESSED } from "./controls.js";
import { CITATION, citationsIn, DATE, datesIn } from "./citations.js";
import { linesIn } from "./rows.js";

const namesCase = (text) => wording.parties.test(text) && !isProse(text);

/** What is written on a control. A card tells all of its case: there, only the name counts. */
function writtenOn(control) {
  const lines = linesOf(control).map(({ text }) => text);
  const isCard = lines.length > 1 && lines.some((text) => citationsIn(text).length || datesIn(text).length);
  return (isCard && lines.find(namesCase)) || lines.join(" ") || (control.value ?? "");
}

/** All names of a control, for those who see it, hear it or point at it. */
function namesOf(control) {
  const isLabelled = control.matches("[aria-label], [aria-labelledby]") || !textOf(control);
  return [writtenOn(control), isLabelled ? nameOf(control) : "", control.title].map(inOneScript)
    .filter((name) => /[\p{L}\p{N}]/u.test(name));
}

/** A name without what tells of the case beside its parties. */
const plain = (name) => tidy([CITATION, DATE, wording.address, /^\W*\d+[.)] /]
  .reduce((text, each) => text.replace(each, " "), name));

const controlsIn = (row) =>
  all(PRESSED, row[0].parentElement).filter((control) => row.some((node) => node.contains(control)));

/** What a row calls its case, in its lines and in the names of its controls. */
function casesIn(row, control) {
  const names = [control, ...controlsIn(row)].flatMap(namesOf);
  return [...linesIn(row).map(({ text }) => text), ...names].map(plain).filter(namesCase);
}

/**
 * A name with "case" in place of the parties, as "View case" for "View A v. B". Where they begin and end tells the
 * briefest of the names that the row has for them: "Save Trees Society v. State" has no briefer one.
 */
function withoutParties(name, cases) {
  const text = ` ${name}`.toLowerCase();
  const [own] = cases.map((each) => ` ${each}`.toLowerCase())
    .map((each) => ({ each, start: /^.*? v|.*/.exec(each)[0] }))
    .filter(({ start }) => text.includes(start))
    .sort((one, other) => one.start.length - other.start.length || one.each.length - other.each.length);
  if (!own) return name;
  const behind = text.includes(own.each) ? text.split(own.each).at(-1).split(/[,;|()]/) : [];
  return [text.split(own.start)[0], "case", ...behind.filter((each) => !wording.court.test(each))].join(" ");
}

/** Whether all that a control is called says that it opens the case of its row, and no price. */
function opensCase(control, row) {
  const cases = casesIn(row, control);
  const names = namesOf(control);
  return names.length > 0 && names.every((name) => {
    const said = tidy(withoutParties(plain(name), cases).replace(/[^\p{L}]+/gu, " "));
    return !wording.price.test(name) && (said ? wording.opens.test(said) : citationsIn(name).length > 0);
  });
}

/** Whether a row names its price, unlike a sum that a court has awarded, and not in another control. */
const hasPrice = (row, open) => linesIn(row).some(({ text, start }) => {
  const control = start.parentElement.closest(PRESSED);
  const isOthers = control && !control.contains(open) && !open.contains(control);
  return wording.price.test(text) && !isProse(text) && !wording.keywords.test(text) && !isOthers;
});

/** What opens the case of a result beside the list and costs nothing, if anything does. */
export function openerOf({ open, row }) {
  const others = controlsIn(row).filter((control) => !leadsAway(control));
  return hasPrice(row, open) ? undefined : [open, ...others].find((control) => opensCase(control, row));
}

/** What leads from the headnotes of a judgement on screen to its whole text. */
export const fullTextIn = (part) => all(PRESSED, part).find((control) =>
  wording.fullText.test(nameOf(control)) && isEnabled(control) && opensCase(control, [control]) && !costs(control));
