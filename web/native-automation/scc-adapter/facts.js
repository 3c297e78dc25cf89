// What lines about a case tell of it: its parties, citation, court and date.

import { wording } from "./wording.js";
import { inOneScript, isProse, tidy } from "./text.js";
import { CITATION, citationsIn, DATE, datesIn } from "./citations.js";
import { sameParties } from "./parties.js";
import { citedIn, columnName, factsIn, isColumnName, isCourt, likelyOf } from "./doubt.js";

/** A line as far as it does not lead to another case. */
export function ownPart(text) {
  const end = text.replace(CITATION, (citation) => "|".repeat(citation.length)).search(wording.otherCases);
  return end < 0 ? text : text.slice(0, end);
}

/** Whether a case is named after this text for what it did to the one that is told of, as after "overruled by". */
export const leadsToAnother = (text) => ownPart(text) !== text && wording.leadsOn.test(text);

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
    return isProse(text) || (hasParties && !sameParties(own, title)) ? "" : own;
  });
}

/** The day of the decision, rather than the one on which it was reserved. */
function decisionDate(texts) {
  const dates = texts.flatMap((text, index) => {
    let from = 0;
    return [...text.matchAll(DATE)].map(({ 0: date, index: at }) => {
      const before = text.slice(from, at);
      from = at + date.length;
      const above = texts[index - 1] ?? "";
      const label = /\p{L}/u.test(before) || above.length > 40 || datesIn(above).length ? before : above;
      return { date, above, label: label + (/^ ?\([^)\d]*\)/.exec(text.slice(from)) ?? "") };
    });
  }).filter(({ above, label }) => !wording.notDecided.test(label) && !wording.below.test(above));
  return (dates.find(({ label }) => wording.decided.test(label)) ?? dates[0])?.date ?? "";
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

/** What the lines about a document tell of it, beside its title. `address` is where the title leads. */
export function factsOf(about, title, address) {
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
  const behindTitle = own.filter((text) => title && text.startsWith(title))
    .flatMap((text) => factsIn(text.slice(title.length)));
  const court = labelled(wording.labels.court) ||
    [...single, ...behindTitle].find(isCourt)?.replace(wording.inThe, "")
      .replace(/^[\s([,./–—-]+|[\s([\]./–—-]+$/g, "").replace(/^([^(]*)\)$/, "$1") || "";
  // Such as "Notes" among the page's tools
  const isLink = (text) => lines.some(({ block }) =>
    [...block.querySelectorAll("a")].some((link) => inOneScript(tidy(link.textContent)) === text));
  // What a court has decided can name the acts and articles that it is about.
  const isOtherKind = (text) => wording.otherKind.test(text) && !text.endsWith(".") && !isLink(text) &&
    (!court || (wording.otherKind.exec(text)[0] === text && !wording.law.test(text)));
  const isKind = (text) => text.length < 40 && !wording.day.test(text) && !text.endsWith(":") &&
    (wording.judgement.test(text) || isOtherKind(text));
  return {
    ...citationsOf(cited, labelled(wording.labels.citation) ?? ""),
    court,
    date: decisionDate([title, ...likely]) || decisionDate([title, ...own]),
    dates: datesIn([title, ...texts].join("\n")),
    kind: labelled(wording.labels.kind) ?? single.find(isKind) ?? "",
    caseNumber: labelled(wording.labels.caseNumber) ?? texts.find((each) => wording.caseNumber.test(each)) ?? "",
    documentId: labelled(wording.labels.documentId) ?? "",
  };
}

const DAY_BEHIND = new RegExp(` on (${DATE.source})\\W*$`, "i");

/** A title as far as it names the parties, without the citation or the day that may follow, or brackets around all. */
export const partiesIn = (title) =>
  title.split(citationsIn(title)[0] ?? "\n")[0].replace(DAY_BEHIND, "").replace(/[\s,:;([*†‡–—-]+$/, "")
    .replace(/^\(([^()]+)\)$/, "$1") || title;
