// What lines about a case tell of it: its parties, citation, court and date.

import { wording } from "./wording.js";
import { inOneScript, isProse, tidy } from "./text.js";
import { CITATION, citationsIn, DATE, datesIn } from "./citations.js";
import { sameParties } from "./parties.js";
import { citedIn, columnName, factsIn, isColumnName, isCourt, likelyOf } from "./doubt.js";
import { decisionDate } from "./days.js";

/** A line as far as it does not lead to another case. */
export function ownPart(text) {
  const end = text.replace(CITATION, (citation) => "|".repeat(citation.length)).search(wording.otherCases);
  return end < 0 ? text : text.slice(0, end);
}

/** Whether a case is named after this text for what it did to the one that is told of, as after "overruled by". */
export const leadsToAnother = (text) => ownPart(text) !== text && wording.leadsOn.test(text);

// In a sentence or behind the name of the court below: "Decided on 17 February 1925. A case about a tank."
const DECIDED = new RegExp(
  `((^|[,.:] )(decided|delivered|pronounced)( on)?:?|(\\bdecided( on)?|(?<!next )\\bdate) ?:) ?(${DATE.source})`, "i");

/** Whether a text has a citation or a day, and beside them no more than a court and what calls them so. */
export const hasOnlyFacts = (text) =>
  citationsIn(text).length + datesIn(text).length > 0 && !wording.parties.test(text) &&
  factsIn(text).every((fact) => isCourt(fact) || !/\p{L}/u.test(fact.replace(wording.factsName, "")));

/** What stands between sentences without being one, as in "Nothing else survives. High Court of Goa, 4 May 1953." */
const factsBetween = (text) => text.split(/(?<=(?:\p{Ll}{3}|\d\d|\))\.) (?=\p{Lu})/u).filter(hasOnlyFacts);

/** What lines say of the case itself. Others stand in sentences, with their parties, or after "overruled by". */
function ownTexts(texts, title) {
  let leadsOn = false;
  return texts.map((text) => {
    const hasParties = wording.parties.test(text);
    if (leadsOn && (hasParties || citationsIn(text).length)) {
      leadsOn = !hasParties;
      return "";
    }
    const own = ownPart(text);
    leadsOn = leadsToAnother(text);
    const [day = ""] = DECIDED.exec(text) ?? [];
    if (isProse(text)) return [day, ...(wording.courtBelow.test(text) ? [] : factsBetween(text))].join(" | ");
    return hasParties && !sameParties(own, title) ? "" : own.includes(day) ? own : `${own} ${day}`;
  });
}

/**
 * The citation of a case, and all that are surely its own. The doubtful ones count only for whoever knows one of them
 * from elsewhere. `named` is what the page itself calls the citation, perhaps in an unusual form.
 */
function citationsOf(cited, named) {
  const isUnusual = /\p{L}/u.test(named) && /\d/.test(named) && !citationsIn(named).length;
  const [sure, likely, ...others] = [0, 1, 2, 3].map((doubt) =>
    cited.filter((each) => each.doubt === doubt).map(({ citation }) => citation));
  return {
    citation: sure[0] ?? (isUnusual ? named : likely[0] ?? ""),
    citations: sure,
    doubtful: [...likely, ...(sure.length ? [] : others.flat())],
  };
}

/**
 * What the lines about a document tell of it, beside its title. `address` is where the title leads, and `closing` are
 * lines at the end that may tell the day.
 */
export function factsOf(about, title, { address, closing = [] } = {}) {
  // The colon behind a label can stand in the next cell, or in one of its own.
  const lines = about.filter(({ text, block }) => text !== ":" && !wording.ditto.test(text) && !isColumnName(block));
  const texts = lines.map(({ text: written, block }) => {
    const text = inOneScript(written);
    const column = inOneScript(columnName(block));
    return column ? `${column}: ${text}` : text.replace(/^: ?/, "");
  });
  const own = ownTexts(texts, title);
  const cited = [
    ...citationsIn(title).map((citation) => ({ citation, doubt: 0 })),
    ...citedIn(lines, own, { title, address, date: decisionDate([title, ...own]) }),
  ];
  const likely = likelyOf(lines, own, cited);
  const labelled = (label) => {
    for (const [index, text] of own.entries()) {
      if (!label.test(text)) continue;
      const [, colon, value] = /^\s*(:?)\s*(.*)$/.exec(text.replace(label, ""));
      if (!value) return own[index + 1];
      if (colon || label === wording.labels.documentId) return value;
    }
    return undefined;
  };
  // A party can be a court, also with "versus" in a line between the two.
  const isParty = (text, index) => wording.parties.test(text) ||
    [texts[index - 1], texts[index + 1]].some((beside) => wording.versus.test(beside ?? ""));
  const single = [likely, own].flatMap((some) => some.filter((text, index) => !isParty(text, index))).flatMap(factsIn);
  // Above the line over the title, "Journals" and "News" are the site's menu.
  const near = own.filter((text, index) => !lines[index].isAbove && !isParty(text, index));
  const besideTitle = own.filter((text) => title && text.startsWith(title)).map((text) => text.slice(title.length));
  // "A v. B | High Court of Goa"
  const inTitle = title.split(/ [|•·] /).filter((text) => !wording.parties.test(text));
  const named = labelled(wording.labels.court) ?? "";
  // Below "Court" in a menu, anything can stand.
  const isNamed = (text) => text !== "" && text === named &&
    own.some((line) => wording.labels.court.test(line) && line.endsWith(named));
  const courts = [named, ...single, ...[...besideTitle, ...inTitle].flatMap(factsIn)]
    .filter((text) => isNamed(text) || (isCourt(text) && !wording.labels.court.test(text)));
  const court = courts[0]?.replace(wording.inThe, "")
    .replace(/^[\s([,./–—-]+|[\s([\]./–—-]+$/g, "").replace(/^([^(]*)\)$/, "$1") || named;
  // Such as "Notes" among the page's tools
  const isLink = (text) => lines.some(({ block }) =>
    [...block.querySelectorAll("a")].some((link) => inOneScript(tidy(link.textContent)) === text));
  // What a court has decided can name the acts and articles that it is about.
  const isOtherKind = (text) => wording.otherKind.test(text) && !text.endsWith(".") && !isLink(text) &&
    (!court || (wording.otherKind.exec(text)[0] === text && !wording.law.test(text)));
  const isKind = (text) => text.length < 40 && !wording.day.test(text) && !text.endsWith(":") &&
    (wording.judgement.test(text) || isOtherKind(text));
  const citations = citationsOf(cited, labelled(wording.labels.citation) ?? "");
  const days = closing.map(({ text }) => text);
  const dayIn = (some) => decisionDate([title, ...some, ...days], [null, ...lines, ...closing], citations.citation);
  return {
    ...citations,
    court,
    date: dayIn(likely) || dayIn(own),
    dates: datesIn([title, ...texts].join("\n")),
    kind: labelled(wording.labels.kind) ?? near.flatMap(factsIn).find(isKind) ?? "",
    caseNumber: labelled(wording.labels.caseNumber) ?? texts.find((each) => wording.caseNumber.test(each)) ?? "",
    documentId: labelled(wording.labels.documentId) ?? "",
  };
}

/** Whether a line tells the citation of its case. */
export const isCited = (line) => citationsIn(line.text).length > 0 && Boolean(factsOf([line], "").citation);

const DAY_BEHIND = new RegExp(`[\\s,(]+((order )?dated |on )?(${DATE.source})\\W*$`, "i");

/** "A, aged 61 years, Appellant v. B, Respondent" without what they are. */
function withoutRoles(title) {
  const parties = title.split(wording.between).map((party) => party.trim());
  const told = parties.map((party) => party.replace(wording.role, "").replace(wording.person, "").trim());
  return parties.length === 2 && told.every(Boolean) && told.join() !== parties.join() ? told.join(" v. ") : title;
}

/** What names the parties behind whole sentences that tell of the case. */
function namesTold(title) {
  const ends = [...title.matchAll(/[\p{Ll}\d][.!?]["”]? (?=\p{Lu})/gu)].map(({ 0: end, index }) => index + end.length);
  return ends.filter((end) => isProse(title.slice(0, end))).map((end) => title.slice(end))
    .findLast((text) => wording.parties.test(text)) ?? title;
}

/** "High Court of Goa · A v. B · Goa, 2019" has the parties between facts. */
const partOf = (title) => title.split(/ [|•·›»] /).find((part) => wording.parties.test(part)) ?? title;

/** A title as far as it names the parties, without what calls it so, the citation or the day that may follow. */
export function partiesIn(title) {
  const named = namesTold(partOf(title).split(citationsIn(title)[0] ?? "\n")[0]
    .replace(wording.named, "").replace(/^\d+\. (?=\D)/, ""));
  return withoutRoles(named.replace(DAY_BEHIND, "").replace(wording.courtBehind, "")
    .replace(/[\s,:;([*†‡–—"”-]+$/, "").replace(/^\(([^()]+)\)$/, "$1")) || title;
}
