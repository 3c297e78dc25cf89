// What opens a case where it is listed. Other controls of its row save, send or remove it, or order a copy: only what is
// known to open it is ever pressed.

import { wording } from "./wording.js";
import { besideIn, HEADINGS, linesIn, linesOf, textOf, tidy } from "./text.js";
import { all, follows, isEnabled, isInOther, loads, nameOf, PRESSED } from "./controls.js";
import { citationsIn, withoutCitations } from "./citations.js";
import { leadsToAnother } from "./facts.js";
import { leadsTo, paths } from "./navigation.js";
import { asksPrice, isFree, isSold } from "./prices.js";

/** Whether a link leads to a place in the judgement on screen, as the sign beside a paragraph does. */
const leadsWithin = ({ hash }) => Boolean(hash && document.getElementById(hash.slice(1)));

/** Whether a control names a case or leads to one, and is no reference in the middle of a sentence. */
export function namesCase(control) {
  const name = nameOf(control);
  if (wording.fullScreen.test(name) || wording.saveDocument.test(name)) return false;
  const leads = (leadsTo(control, paths.document) && !leadsWithin(control)) || wording.parties.test(name) ||
    citationsIn(name).length || control.closest(HEADINGS);
  if (!leads) return false;
  const before = besideIn(control, "previousSibling");
  const around = before + besideIn(control, "nextSibling");
  const isExcerpt = /^\s*(…|\.\.\.)/.test(before) || (around.match(/\b[a-z]{2,}\b/g) ?? []).length > 11;
  return !isExcerpt && !leadsToAnother(before);
}

/** Whether the column of a control is for something else than the case, such as its "Certified copy (Rs 250)". */
function isForOther(control) {
  const cell = control.closest("td");
  const head = cell?.closest("table")?.rows[0]?.cells[cell.cellIndex];
  // Without heads, the first row is a case like the others.
  const isHead = Boolean(head) && (head.matches("th") || !head.textContent.includes(nameOf(control)));
  return isHead && head !== cell &&
    [wording.otherThings, wording.price].some((pattern) => pattern.test(textOf(head)));
}

/** Whether a control says that it opens a case, as "View", "Full text", "Read A v. B" or a citation does. */
export function saysOpen(control) {
  if (isForOther(control)) return false;
  const name = [nameOf(control), control.title].find((each) => /\p{L}/u.test(each)) ?? "";
  const said = tidy(withoutCitations(name).replace(/[^\p{L}]+/gu, " "));
  if (!said) return citationsIn(name).length > 0;
  return [wording.opens, wording.selects].some((pattern) => pattern.test(said)) ||
    (wording.parties.test(name) && wording.opensNamed.test(said));
}

/** How a text names a case, up to its second party, which can be cut off. */
const firstParty = (text) => /^.*?\sv/i.exec(text)?.[0].toLowerCase() ?? text.toLowerCase();

/** Whether a control is the title of its row: the first to name its case, unlike "Follow A v. B" below "A v. B". */
function isTitle(control, row) {
  const lines = linesOf(control).map(({ text }) => text);
  const name = [...lines, lines.join(" ")].find((text) => wording.parties.test(text))?.toLowerCase();
  return Boolean(name) && !linesIn(row).some(({ text, start }) =>
    wording.parties.test(text) && name.includes(firstParty(text)) &&
    follows(start, control) && !control.contains(start) && !isInOther(start, control));
}

/** What opens the case of a result and costs nothing, if anything does. */
export function openerOf(entry) {
  const { open, row } = entry;
  if (isSold(entry)) return undefined;
  if (leadsTo(open, paths.document) || isTitle(open, row)) return open;
  const others = all(PRESSED, row[0].parentElement)
    .filter((control) => row.some((node) => node.contains(control)) && !loads(control));
  return [open, ...others].find(saysOpen);
}

// A script can ask the person first. Nobody hears it where the page behind a link is only fetched.
const ASKS = "[onclick*='return '], [onclick*='confirm('], [data-confirm]";

/** Whether a result leads to a page of its judgement. That of the list shows the list once more, beside it. */
export const mayFetch = (entry) => Boolean(entry.link) && entry.open.pathname !== location.pathname &&
  !entry.open.matches(ASKS) && !asksPrice() && openerOf(entry) === entry.open;

/** What leads from the headnotes of a judgement on screen to its whole text, as "Full text" or the tab "Judgment" do. */
export function fullTextIn(part) {
  // A column of the list can have the same name, and sort it.
  const isTab = (control) => !loads(control) || control.pathname === paths.document;
  const controls = all(PRESSED, part).filter(isEnabled);
  const named = (pattern) => controls.filter((control) => pattern.test(nameOf(control)));
  return [...named(wording.fullText), ...named(wording.textTab).filter(isTab)].find(isFree);
}
