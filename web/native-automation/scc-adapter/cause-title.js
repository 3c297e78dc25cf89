// The cause title of a judgement: its parties, on lines of their own.

import { wording } from "./wording.js";
import { isProse, tidy } from "./text.js";
import { citationsIn, datesIn } from "./citations.js";

const roleIn = (line) => wording.role.exec(line?.text ?? "")?.[0];
const isRole = (line) => Boolean(line) && roleIn(line) === line.text;
/** "PETITIONER:" and "RESPONDENTS/STATE:" stand above the party, "… Petitioner" below it. */
const isLabel = ({ text }) => text.endsWith(":") && isRole({ text: text.split("/")[0] });

/** Whether a line parts the parties: "versus", the second "RESPONDENT:", or "and" if their roles are told. */
const isVersus = (line, place, lines) => line.text.split("/").some((name) => wording.versus.test(name)) ||
  (isLabel(line) && lines.slice(0, place).some(isLabel)) ||
  // Addresses and lawyers can stand between them and their roles.
  (/^\W*and\W*$/i.test(line.text) && ((lines.slice(Math.max(0, place - 3), place).some(roleIn) &&
    lines.slice(place + 1, place + 8).some(roleIn)) ||
    lines.slice(Math.max(0, place - 12), place).some(({ text }) => /^\W*between\W*$/i.test(text))));

/** Dots or brackets alone can stand between a party and its role. */
export const saysSomething = ({ text }) => /[\p{L}\p{N}]/u.test(text);

/** The place of the last party above a judgement. On either side of "versus" they can have numbers. */
export function lastParty(blocks) {
  const told = blocks.filter(saysSomething);
  let place = told.findIndex((each, index) => isVersus(each, index, told) || each.lines.some(isVersus));
  if (place < 0 || told.slice(0, place).some((each) => each.text.length >= 250 && !roleIn(each))) return -1;
  // The first can stand in one paragraph with "versus".
  const next = told[place].lines.length > 1 ? 2 : 1;
  if (isRole(told[place + 1])) ++place;
  const list = told[place + 1]?.block.closest("ol");
  const isTheirs = next === 1 && list && !list.contains(told[place].block);
  while (isTheirs && list.contains(told[place + 1]?.block)) ++place;
  for (let number = next; [".", " "].some((end) => told[place + 1]?.text.startsWith(number + end)); ++number) ++place;
  return blocks.indexOf(told[place]);
}

/** What can stand above a party in the same part of the page. */
const isCaption = ({ text }) => !wording.registration.test(text) && (
  /:$|(\bof |\/)(1[89]|20)\d\d\W*$/i.test(text) || citationsIn(text).length > 0 || datesIn(text).length > 0 ||
  [wording.caption, wording.caseNumber, wording.speaker].some((pattern) => pattern.test(text)));

/** Whether a line only tells more of the party above it, as "(PAN: AAXPB0000X)" does. */
const isDetail = ({ text }) => /^\((?!\w{1,3}\)).*\)$|^(pan|tan|cin|gstin)\b ?:/i.test(text);

/** The place of the first party's name: below its role, or above its address, its lawyer and its role. */
function firstParty(lines, versus) {
  const above = lines.slice(0, versus);
  const label = above.slice(0, -1).findLastIndex(isLabel);
  if (label >= 0) return label + 1;
  const told = above.findLastIndex((line, place) => place >= versus - 4 && roleIn(line));
  const named = above.findLastIndex((line) => !isDetail(line));
  const party = told >= 0 ? told : named < 0 || isCaption(lines[named]) ? versus - 1 : named;
  let first = party && isRole(lines[party]) ? party - 1 : party;
  const { part } = lines[first];
  while (part !== lines[versus].part && lines[first - 1]?.part === part && !isCaption(lines[first - 1])) --first;
  // Each line can be a part, also a caption: only an address leads up to the party.
  const isBelow = (line, above) => line.block === above.block &&
    (line.part.breaks === 1 || line.part === lines[versus].part);
  for (let place = first; place && !isCaption(lines[place - 1]); --place) {
    const [above, line] = lines.slice(place - 1, place + 1);
    const isAddress = wording.residence.test(line.text);
    if (!isAddress && !isBelow(line, above)) break;
    if (isAddress || above.text.endsWith(",")) first = place - 1;
  }
  // A case is named after the first of several.
  const one = above.findLastIndex((line) => /^1\. ?\D/.test(line.text) && !isProse(line.text) && !isCaption(line));
  return one < 0 ? first : one;
}

/** A party without its number and role, and without its address if that makes the line a long one. */
function partyIn({ text }) {
  const party = text.replace(wording.role, "").replace(/^(in the matter of\W+|\d+\. ?|1 )|,$/gi, "");
  return party.length > 70 ? party.split(",")[0] : party;
}

/** Whether a role stands in a cell or a list before what it names, as on forms, rather than above a column. */
function isTerm(line) {
  const term = line.block.closest("td, th, dt");
  const [beside, next] = [term?.nextElementSibling, term?.nextElementSibling?.nextElementSibling]
    .map((cell) => ({ text: tidy(cell?.textContent ?? "") }));
  const party = beside.text === ":" ? next : beside;
  // On old pages one cell holds all.
  return isRole(line) && tidy(term?.textContent ?? "") === line.text && saysSomething(party) && !isRole(party);
}

/** "Petitioner :- Asha Rao" in two lines */
function withoutLabel(line) {
  if (isTerm(line)) return [{ ...line, text: `${line.text}:` }];
  const [, label = "", name] = /^([^:]+:)-? (.+)$/.exec(line.text) ?? [];
  return isLabel({ text: label }) ? [{ ...line, text: label }, { ...line, text: name }] : [line];
}

/** Parties can stand on lines of their own. */
export function joinParties(top) {
  const lines = top.flatMap(withoutLabel);
  const at = lines.findIndex(isVersus);
  if (at < 1 || at + 1 === lines.length) return top;
  const first = firstParty(lines, at);
  // A list of facts can have them far apart.
  if (lines.slice(first, at).some(({ text }) => citationsIn(text).length || wording.factsLabel.test(text))) return top;
  const second = isLabel(lines[at + 1]) && lines[at + 2] ? at + 2 : at + 1;
  const last = isRole(lines[second + 1]) ? second + 1 : second;
  const text = [lines[first], lines[second]].map(partyIn).join(" v. ");
  return lines.toSpliced(first, last - first + 1, { text, block: lines[at].block, isCauseTitle: true });
}
