// The sections of a document, such as headnotes and the text of the judgement.

import { wording } from "./wording.js";
import { HEADINGS, isProse, shown, tidy } from "./text.js";

export const QUOTATIONS = "blockquote, q";

/** What a person presses to see a part of the page: what is tied to it, or stands just above it. */
export function openerOf({ id, ownerDocument, previousElementSibling: above }) {
  const name = CSS.escape(id);
  const buttons = "button, [role=button], [role=tab], [onclick]";
  return (id && ownerDocument.querySelector(`[aria-controls~="${name}"], [href="#${name}"]`)) ||
    (above?.matches(buttons) ? above : above?.querySelector(buttons));
}

/** The rank of a heading, from 1 for the highest; none for other texts. */
export function rankOf({ block }) {
  const heading = block.closest(`${HEADINGS}, legend, summary`);
  return heading && (Number(heading.getAttribute("aria-level") ?? heading.localName.slice(1)) || 6);
}

/** Whether a text ends as a sentence does, unlike "Rao, J." or a date. The sign of a footnote can follow. */
export function isSentence(text) {
  const said = text.replace(/[\p{No}”"’)\]—–-]+$/u, "");
  return /\p{Ll}{2} ?[.:?]$/u.test(said) || (isProse(text) && /[.?]$/.test(said));
}

/** Whether a line is one of several links, as in a menu above the document. */
function isInMenu({ block }) {
  const isLink = (part) => {
    const text = tidy(part?.textContent ?? "");  // Perhaps of the whole document
    return [...part?.querySelectorAll("a[href]") ?? []].some((link) => tidy(link.textContent) === text);
  };
  return isLink(block) && [block.previousElementSibling, block.nextElementSibling].some(isLink);
}

/** The section that a text begins, if it is the name of one. */
function sectionNamed(each, current) {
  const line = each.text.replace(/[\s:.–—-]+$/, "");
  if (line.length > 60 || wording.parties.test(line) || each.block.closest(QUOTATIONS)) return "";
  const [section, name] = wording.sections.find(([, pattern]) => pattern.test(line)) ?? [""];
  if (!section || rankOf(each)) return section;
  // Among the lines at the top, "Judgment" tells the kind of document, unless a sentence follows. The number of an
  // application can stand between.
  const said = () => each.below.find((text) => !wording.caseNumber.test(text)) ?? "";
  const isBeginning = current || section !== "judgment" || isSentence(said());
  return name.exec(line)[0] === line && isBeginning ? section : "";
}

/** "Leave granted.", but not "Sunrise Traders Pvt. Ltd.", "and Ors." or "None for the respondent." */
const isShortSentence = (text) => /^\P{L}*\p{Lu}(?!.* for )\P{Lu}+ \P{Lu}+\.$/u.test(text);

/** Whether a line only names the judge who speaks below it, unlike those that tell of the bench. */
const namesSpeaker = (text, [next = ""]) => wording.speaker.test(text) && isSentence(next) &&
  !wording.headnote.test(next) && !wording.catchwords.test(next) && (isProse(next) || isShortSentence(next));

/** Whether the first text is a heading of the judge's own, such as "Facts", above his first paragraph. */
const beginWithHeading = ([heading, next = ""]) => isProse(next) && isSentence(next) && !isSentence(heading) &&
  !wording.sections.some(([, name]) => name.test(heading));

/** Whether a judge's name stands before what he says, rather than before the number of his case. */
function namesAuthor(text) {
  const said = text.replace(wording.authorInCapitals, "");
  return wording.author.test(text) || (said !== text && isProse(said) && isSentence(said));
}

/** The section that a tab names. */
const sectionBehind = (tab, part) => sectionNamed({ text: tidy(tab?.textContent ?? ""), block: part }, "tab");

const TABS = "a, button, [role=button], [role=tab], [onclick]";

/** The part that a tab brings out, as its link or its script names it. */
function partBehind(tab) {
  const names = [tab.hash?.slice(1), ...tab.getAttribute("onclick")?.match(/[\w-]+/g) ?? []].filter(Boolean);
  return names.map((name) => tab.ownerDocument.getElementById(name)).find((part) => part && !part.contains(tab));
}

/** What a fetched page shows one at a time: no layout tells, only that each tab names a part beside the others'. */
function panelsNamed(tabs) {
  const parts = tabs.map(partBehind);
  const areTabs = tabs.length > 1 && tabs[0].ownerDocument !== document && new Set(parts).size === tabs.length &&
    parts.every((part) => part?.matches("div, section") && part.parentElement === parts[0].parentElement);
  if (!areTabs) return [];
  const panels = parts.map((part, place) => ({ part, section: sectionBehind(tabs[place], part) || "other" }));
  const others = panels.filter(({ section }) => section !== "judgment");
  return others.length < panels.length ? others : [];
}

/** The parts below a row of as many tabs, if the page shows one at a time: their order tells which is whose. */
function panelsBelow(row) {
  const tabs = [...row.querySelectorAll(TABS)].filter((each) => !each.querySelector(TABS));
  const named = panelsNamed(tabs);
  if (named.length) return named;
  const beside = [...row.parentElement.children];
  const below = beside.slice(beside.indexOf(row) + 1);
  const isInTurn = (parts) => parts.length === tabs.length && parts.length > 1 && parts.filter(shown).length === 1;
  const parts = [below.slice(0, tabs.length), [...below[0]?.children ?? []]].find(isInTurn) ?? [];
  // A judgement on screen is read as without tabs: it can begin with the names of its parties.
  return parts.map((part, place) => ({ part, section: sectionBehind(tabs[place], part) }))
    .filter(({ part, section }) => section && (section !== "judgment" || !shown(part)));
}

/** The parts of a document that stand behind tabs, each with the section that its tab names. */
export function panelsIn(root) {
  const tied = [...root.querySelectorAll("[role=tabpanel]")]
    .map((part) => ({ part, section: sectionBehind(openerOf(part), part) }));
  const inOrder = [];
  for (const tab of root.querySelectorAll(TABS)) {
    if (!wording.textTab.test(tidy(tab.textContent))) continue;
    for (let row = tab; row !== root; row = row.parentElement) inOrder.push(...panelsBelow(row));
  }
  return [...inOrder, ...tied];
}

/** Whether the court begins to speak here, although no heading says so. */
function beginsJudgement({ text, block, below }, current) {
  if (/^["“‘'«]/.test(text) || block.closest(QUOTATIONS)) return false;
  if (!["judgment", "excerpt"].includes(current) && wording.delivered.test(text)) return true;
  // Only another section can hide where the first paragraph begins.
  const said = current && beginWithHeading(below) ? below.slice(1) : below;
  // Headnotes name judges, too, but no second paragraph follows.
  const goesOn = () => said.slice(0, 2).some((later) => /^2[.)]/.test(later));
  const canBegin = !current || current === "other" || (current === "headnote" && goesOn());
  const says = wording.opening.test(text) && isSentence(text);
  return canBegin && (namesAuthor(text) || says || namesSpeaker(text, said));
}

// As in a list: "Ext. P1 The notice", "P3 - Statement", "Annexure A: copy of the order"
const EXHIBIT = /\b[Cc]opy\b|^\S+( \S+)? ?[:–-]|^\S*( \S+)?\d\S* \P{Ll}/u;

/** Whether the court speaks of exhibits below their heading. */
const discussesExhibits = ({ text, below: [next = ""] }) =>
  wording.exhibits.test(text) && isSentence(next) && !EXHIBIT.test(next);

/** Whether a letter begins, rather than the list of those whom the court sends a copy. */
const opensLetter = ({ text, below, above }) => /^to\b/i.test(text) &&
  (below.some(isProse) || (isSentence(above?.text ?? "") && !/^\d/.test(below[0] ?? "")));

/** The part of the page that a heading is for. */
function folderOf({ text, block }, section) {
  const part = block.closest("summary, legend")?.parentElement ?? block.closest("section");
  // A long judgement can come in several, of which only the first has a heading.
  const next = section === "judgment" && part?.nextElementSibling;
  const goesOn = next && next.matches("section") && next.className === part.className && !next.querySelector(HEADINGS);
  return part && !goesOn && tidy(part.textContent) !== text ? part : null;
}

/** Opens and closes sections at a text. Whether it does no more than name one. */
export function enterSection(each, open, numbersGoOn) {
  const { block, panel } = each;
  const left = open.findIndex(({ folder }) => folder && !folder.contains(block));
  if (left >= 0) open.length = left;

  const rank = rankOf(each);
  const current = open.at(-1)?.section;
  const known = open.at(-1)?.isAssumed ? "" : current;
  if (beginsJudgement(each, known)) {
    // Headnotes can follow the names of the bench.
    open.push({ section: "judgment", isAssumed: !known && namesSpeaker(each.text, each.below) });
    return false;
  }
  const named = sectionNamed(each, current);
  // Above a document, "Cited by" can only lead there.
  const isEntry = named === "judgment" ? each.isTitle()
    : named && !rank && (each.isMenu() || (!current && isInMenu(each)));
  const section = isEntry ? "" : named;
  const isOwn = () => numbersGoOn(rank) || discussesExhibits(each) || opensLetter(each);
  if (section === "other" && current === "judgment" && isOwn()) return false;
  const ends = (known) => {
    // A judgement goes on after its own headings, and after the cases that it lists.
    if (known.section === "judgment" && ["", "other"].includes(section)) return false;
    return known.rank ? rank && rank <= known.rank : Boolean(section);
  };
  // Below the name of a part, "ORDER" can stand once more.
  const around = open.findLast((known) => known.folder && known.section === section);
  while (open.length && ends(open.at(-1))) open.pop();

  if (panel && !open.some(({ folder }) => folder === panel.part)) {
    open.push({ section: panel.section || (open.at(-1)?.section ?? ""), folder: panel.part });
  }
  if (section) open.push({ section, rank, folder: folderOf(each, section) ?? around?.folder });
  return Boolean(section);
}
