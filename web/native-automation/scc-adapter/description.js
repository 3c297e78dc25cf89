// What a page with a judgement tells of it above the text, beside it and below it.

import { wording } from "./wording.js";
import { inOneScript, linesOf, tidy } from "./text.js";
import { citationKey, citationsIn, datesIn, withoutCitations } from "./citations.js";
import { factsIn, isCourt, leadsToName } from "./doubt.js";
import { factsOf, hasOnlyFacts, isCited, leadsToAnother, ownPart, partiesIn } from "./facts.js";
import { closingDays } from "./days.js";
import { joinParties } from "./cause-title.js";
import { COURT } from "./announced.js";
import { sameParties } from "./parties.js";
import { rankOf } from "./sections.js";

/**
 * A page can tell of the case beside or below the text. Only a name says there that a citation is its own, or the
 * parties before it.
 */
const citationsBeside = (blocks, title) => blocks.flatMap(({ lines }) => lines).flatMap(({ text }, place, lines) =>
  citationsIn(text).filter((citation) => {
    const before = text.slice(0, text.indexOf(citation)).trim() || (lines[place - 1]?.text ?? "");
    return wording.labels.citation.test(text) || wording.reportedAs.test(before) ||
      (wording.parties.test(before) && sameParties(partiesIn(before), title));
  }));

/** Right above the only citation at the top, "Cited by" names a tool of the site rather than another case. */
function withoutTools(top) {
  const [cited, ...others] = top.filter(({ text }) => citationsIn(text).length);
  const above = top[top.indexOf(cited) - 1];
  return above && !others.length && leadsToAnother(above.text) ? top.filter((line) => line !== above) : top;
}

/** Whether a text is mostly a link to another page. */
function isLinked({ text, block }) {
  const links = [...block.querySelectorAll("a[href]:not([href^='#'])")];
  return links.reduce((rest, link) => rest.replace(tidy(link.textContent), ""), text).length * 2 < text.length;
}

/** The last court that these lines name in full, and not as a link: further up, a menu can name others. */
const nearestCourt = (lines) => lines.filter((line) => !isLinked(line) && !line.text.startsWith("("))
  .flatMap((line) => factsIn(line.text).filter((text) => text.includes(" ") && isCourt(text))
    .map((text) => ({ ...line, text }))).slice(-1);

/** Whether a text only says which party is which, as "Petitioner vs Respondent" does beside the name of a case. */
const namesRoles = (text) => text.split(wording.between).every((party) => wording.role.exec(party)?.[0] === party);

/** The line at the top that names the case. */
function titleIn(top) {
  // "Before N. V. Rao, J." names the bench, "Justice N. V. Rao v. State" a case.
  const isBench = ({ text }) =>
    (wording.bench.test(text) || /\bJJ?\.?\W*$/.test(text)) && !/ (v|vs|versus)\.? /.test(text);
  const isName = (line) => withoutCitations(line.text).length < 250 && !isBench(line) && !namesRoles(line.text) &&
    wording.parties.test((rankOf(line) ? line.text : ownPart(line.text)).replace(/\((before|coram)\b[^)]*/i, ""));
  // "Confirmed in Orchard v. Overseers, (2016) 4 SCC 77" names another case.
  const isReference = ({ text, block }) =>
    citationsIn(text).length > 0 && (leadsToName(text) || Boolean(block.querySelector("a[href]")));
  // With the case itself stands its court or its citation. The site can have a list of others there.
  const isAlone = (line) => {
    const place = top.indexOf(line);
    return !top.slice(Math.max(0, place - 1), place + 2).some((each) => isCited(each) || isCourt(each.text));
  };
  const order = (line) => {
    const above = top[top.indexOf(line) - 1]?.text ?? "";
    if (rankOf(line) || line.isCauseTitle) return rankOf(line) ?? 8;
    // "Parties"
    if (wording.named.test(`${above}:`)) return 8;
    // "Cited by 6 documents"
    if (above && !ownPart(above)) return 12;
    // A judge's name such as "K. V. Rao" can look like one, too.
    return isReference(line) ? 11 : isAlone(line) ? 10 : 9;
  };
  const names = top.filter(isName).sort((one, other) => order(one) - order(other));
  // "Home > Supreme Court > A v. B" only leads to it.
  return names.find(({ text }) => names[0].text.endsWith(`> ${text}`)) ?? names[0];
}

// So many lines above the name of the case the page still tells of it.
const NEAR = 4;

/** What the lines above a judgement tell of it, and the day with which it ends. */
function describe(top, paragraphs, closing) {
  const name = titleIn(top);
  const title = name ?? top.find(rankOf);
  // What follows the title tells more than what stands above it, such as a menu.
  const at = top.indexOf(title);
  const lines = top.map((line, place) => ({ ...line, isAbove: place < at - 1, isFarAbove: place < at - NEAR }));
  const above = at > 0 ? [{ ...title, text: "" }, ...lines.slice(0, at)] : [];
  const about = [...lines.slice(at + 1), ...nearestCourt(above), ...above];
  const facts = factsOf(about, title?.text ?? "", { closing });
  const hasBegun = paragraphs.some(({ kind, isAssumed }) => kind === "judgment" && !isAssumed);
  const isCase = Boolean(name || (facts.court && hasBegun));
  // Right above a judgement, "Case Note" names what the reporter says of it.
  const kind = isCase && hasBegun && wording.caseNote.test(facts.kind) ? "" : facts.kind;
  return {
    ...facts,
    // What follows the parties can be the number of a connected appeal.
    caseNumber: above.find(({ text }) => wording.caseNumber.test(text))?.text ?? facts.caseNumber,
    title: partiesIn(title?.text ?? ""),
    isJudgement: paragraphs.length > 0 && (isCase || wording.judgement.test(kind)) &&
      !wording.otherKind.test(kind) && !wording.aboutCase.test(title?.text ?? ""),
    isWhole: ![...top, ...paragraphs].some(({ text }) => text.length < 300 && wording.partOnly.test(text)),
  };
}

/** A court's own site can name it in the head of all its pages alone. */
const courtOfSite = (root) => linesOf(root).slice(0, 8).map(({ text }) => inOneScript(text))
  .find((text) => isCourt(text) && ![wording.separators, wording.parties].some((other) => other.test(text))) ?? "";

const ownCourt = (names) => names.find((name) => isCourt(name) && !wording.anyCourt.test(name)) ?? "";

/** The court that the page's title names. */
const courtInTitle = ({ ownerDocument }) =>
  ownCourt(factsIn(ownerDocument.title).filter((text) => !wording.parties.test(text)));

/** The court that an article around the judgement names, rather than "the High Court" below. */
const courtAround = (blocks) => ownCourt(blocks.flatMap(({ text }) => text.match(COURT) ?? []));

/** The day that stands alone between the parties and the judgement. */
function dayAmongHeadnotes(blocks, read) {
  const headnotes = new Set(read.filter(({ kind }) => kind === "headnote").map(({ block }) => block));
  const lines = blocks.filter(({ block }) => headnotes.has(block)).flatMap((each) => each.lines);
  const isDay = ({ text }, place) => datesIn(text).length === 1 && hasOnlyFacts(text) && !/:$/.test(lines[place - 1]?.text);
  return datesIn(lines.find(isDay)?.text ?? "")[0] ?? "";
}

// Reports of one court alone: what else a page names is the court below.
const SUPREME = /\b(INSC|S\.? ?C\.? ?R\.?|AIR \d{4} SC) \(?\d/i;

/** What a page tells of its judgement: `top` and `paragraphs` are its parts, `read` what the court says there. */
export function descriptionOf(root, blocks, { top, paragraphs }, read) {
  const facts = describe(withoutTools(joinParties(top)), paragraphs, closingDays(read));
  const outside = (some) => {
    // The number of a paragraph can stand apart from it, on either side.
    const spellings = ({ text }) => [text, text.replace(/^\S+ /, "")];
    const own = new Set(some.flatMap(spellings));
    const isOwn = (each) => spellings(each).some((text) => own.has(text));
    return blocks.filter((each) => !isOwn(each) || wording.labels.citation.test(each.text));
  };
  // While the text is still on its way, a page is read again and again.
  if (read.length) {
    facts.court ||= courtOfSite(root) || courtInTitle(root) ||
      courtAround(outside(read.filter(({ kind }) => kind === "judgment")));
  }
  facts.date ||= dayAmongHeadnotes(blocks, read);
  const isSupreme = /^(in )?(the )?supreme court\b/i.test(facts.court);
  if (SUPREME.test(facts.citation) && !isSupreme) facts.court = "Supreme Court of India";
  if (facts.citation) return facts;
  const title = { lines: [{ text: root.ownerDocument.title }] };
  const doubtful = citationsBeside([...outside(read.filter(({ isUnsure }) => !isUnsure)), title], facts.title);
  const isOne = new Set(doubtful.map(citationKey)).size === 1;
  return { ...facts, citation: isOne ? doubtful[0] : "", doubtful: [...facts.doubtful, ...doubtful] };
}
