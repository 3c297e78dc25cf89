// Which control of a row opens its case. Others save, send or remove it, or order a copy: only what is known to open it
// is ever pressed.

import { wording } from "./wording.js";
import { HEADINGS, linesOf, textOf, tidy } from "./text.js";
import { all, follows, isEnabled, isFree, isInOther, loads, nameOf, PRESSED } from "./controls.js";
import { citationsIn, withoutCitations } from "./citations.js";
import { paths } from "./navigation.js";
import { linesIn } from "./rows.js";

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

/** Whether a control says that it opens the case, as "View", "Full text", "Read A v. B" or a citation does. */
function saysOpen(control) {
  const name = [nameOf(control), control.title].find((each) => /\p{L}/u.test(each)) ?? "";
  const said = tidy(withoutCitations(name).replace(/[^\p{L}]+/gu, " "));
  return said ? wording.opens.test(said) || (wording.parties.test(name) && wording.opensNamed.test(said))
    : citationsIn(name).length > 0;
}

/** What the columns of a table say of a row: whether it costs something, and which cells have other sums. */
function readColumns(open) {
  const row = open.closest("tr");
  const heads = row?.closest("table")?.rows[0].cells ?? [];
  const cells = [...(row?.cells ?? [])].map((cell, place) => ({ cell, text: textOf(cell), head: heads[place] }));
  const isForPrices = ({ head }) => Boolean(head) && wording.charges.test(textOf(head));
  // Such as "Compensation"
  const isForOthers = (each) => each.head?.matches("th") && /\p{L}/u.test(textOf(each.head)) && !isForPrices(each);
  return {
    isCharged: cells.some((each) => isForPrices(each) && wording.paid.test(each.text)),
    otherSums: cells.filter((each) => isForOthers(each) && wording.sum.test(each.text)).map(({ cell }) => cell),
  };
}

/** Whether a row names its price, unlike a sum that a court has awarded, and not in another control. */
function hasPrice(row, open) {
  const { isCharged, otherSums } = readColumns(open);
  if (isCharged) return true;
  const isOwn = ({ start }) => !isInOther(start, open) && !otherSums.some((cell) => cell.contains(start));
  const said = linesIn(row).filter(isOwn).flatMap(({ text }) => [text, text.replace(textOf(open), "")]);
  // A picture can tell it, too.
  const shownAs = all("[alt], [title]", row[0].parentElement)
    .filter((each) => row.some((node) => node.contains(each)) && !isInOther(each, open))
    .flatMap((each) => [each.alt, each.title].filter(Boolean));
  return [...said, ...shownAs].flatMap((text) => text.split(/ [–—|·-] |[,;] /))
    .some((part) => wording.asksMoney.test(withoutCitations(part)));
}

/** What opens the case of a result beside the list and costs nothing, if anything does. */
export function openerOf({ open, row }) {
  if (hasPrice(row, open)) return undefined;
  if (isTitle(open, row)) return open;
  const others = all(PRESSED, row[0].parentElement)
    .filter((control) => row.some((node) => node.contains(control)) && !loads(control));
  return [open, ...others].find(saysOpen);
}

// Such a question belongs to the person. Nobody hears it where the page behind it is only fetched.
const ASKS = "[onclick*='confirm('], [data-confirm]";

/**
 * Whether the page to which a result leads may be fetched: "Remove" leads somewhere, too. That of the list itself shows
 * the list once more, beside the judgement.
 */
export function mayFetch({ open, row, link }) {
  if (!link || open.pathname === location.pathname || hasPrice(row, open) || open.matches(ASKS)) return false;
  return open.pathname === paths.document || Boolean(open.closest(HEADINGS)) || isTitle(open, row) || saysOpen(open);
}

/** What leads from the headnotes of a judgement on screen to its whole text, as "Full text" or the tab "Judgment" do. */
export function fullTextIn(part) {
  // A column of the list can have the same name, and sort it.
  const isTab = (control) => !loads(control) || control.pathname === paths.document;
  const controls = all(PRESSED, part).filter(isEnabled);
  const named = (pattern) => controls.filter((control) => pattern.test(nameOf(control)));
  return [...named(wording.fullText), ...named(wording.textTab).filter(isTab)].find(isFree);
}
