// What each text on the page of a judgement tells of who says it, by itself and by where it stands.

import { wording } from "./wording.js";
import { isProse, lettersIn, sentenceWords, tidy } from "./text.js";
import { withoutCitations } from "./citations.js";
import { runningNumbers } from "./counts.js";
import { isSentence, rankOf } from "./sections.js";
import { wordedLikeCourt, wordsIn } from "./words.js";

/** Whether a judge signs here. "Powers of the President" is a heading, and "Judge" that of a column. */
export const isSignature = ({ text }) => text.length < 150 && sentenceWords(text).length < 2 &&
  wording.signature.test(text) && !/^\p{Lu}\p{Ll}+$/u.test(text) &&
  !/\b(of|the|for|to|by)\b|^\W*(coram|quorum|bench|before|present)\b/i.test(text);

/** Whether a text says what only a court says of a case. */
export const isOfCase = ({ text }) => isSentence(text) && (wording.ofCase.test(text) || wording.joining.test(text));

// Items and the rest of a sentence belong to the text above. "P.P. Rao" is a name.
const ITEM = /^[([•–-]|^\p{Ll}|^(\d{1,2}|\p{L}|[ivx]+)[.)](?!\p{Lu}\.)/u;

/** Old pages have bold lines for headings. */
const isHeading = (each) => Boolean(rankOf(each)) ||
  [...each.block.querySelectorAll("b, strong")].some((bold) => tidy(bold.textContent) === each.text);

const [, otherSection] = wording.sections.find(([section]) => section === "other");
const OTHERS = [wording.bySiteBelow, wording.suggested, wording.bySite, otherSection];
const LABELS = [wording.noted, wording.bySite, wording.remark, wording.credits, wording.notice, wording.bySiteBelow];

/** Whether a text is the name of something that sites have beside a judgement. Exhibits and letters are the court's. */
function namesOthers(each) {
  const { text } = each;
  if (isSentence(text) || text.length < 3 || text.length > 60) return false;
  if (wording.delivered.test(text) || wording.exhibits.test(text)) return false;
  return OTHERS.some((name) => name.test(text));
}

/** What the links in a text say that lead elsewhere. */
const linksIn = ({ block, text }) => [...block.querySelectorAll("a[href]:not([href^='#'])")]
  .map((link) => tidy(link.textContent)).filter((name) => name && text.includes(name));

/** Whether a text names a case before all else, as "A v. B" and "(2009) 7 SCC 213: A v. B - The tenant …" do. */
function namesCase({ text }, links) {
  const isName = (name) => wording.parties.test(name) && !isProse(name) && name.length < 250;
  const isFirst = (name) => !/\p{L}/u.test(withoutCitations(text.split(name)[0]));
  return wording.parties.test(text) &&
    (isName(withoutCitations(text)) || links.some((name) => isFirst(name) && isName(name)));
}

/** The kinds of elements that a text stands in. */
export function formOf({ block }) {
  const form = [];
  for (let each = block; each; each = each.parentElement) form.push(`${each.localName}.${each.className}`);
  return form.join(" ");
}

/** What a text tells by itself. */
function readAlone(each, place, running) {
  const isNumbered = running.has(each.mark);
  const text = isNumbered ? each.mark.rest : each.text;
  const told = { ...each, text };
  const links = linksIn(told);
  const isQuoted = each.isInQuotation || /^["“‘'«]/.test(text);
  const unquoted = text.replace(/["“][^"”]*["”]?/g, "");
  const isSaid = isSentence(text);
  const isSigned = place > 0 && isSignature(told);
  const speaksOfCase = isSaid && !isQuoted && wording.ofCase.test(text);
  const hasLabel = LABELS.some((label) => label.test(text)) ||
    (wording.changesNote.test(text) && !speaksOfCase) || (wording.rights.test(text) && !isProse(text));
  const isLabelled = hasLabel && !isNumbered && !isQuoted && text.length <= 200;
  const speaksToReader = !isQuoted && /\byou(r|rs)?\b/i.test(unquoted);
  const makesOffer = wording.offers.test(unquoted);
  const hasAddress = wording.webAddress.test(text) || wording.timeAgo.test(text);
  return {
    ...told, isNumbered, isQuoted, isSaid, isSigned, speaksOfCase, isLabelled, speaksToReader, makesOffer, hasAddress,
    webWords: unquoted.match(wording.web)?.length ?? 0,
    words: wordsIn(text),
    isFormal: wording.formal.test(unquoted),
    isCasual: wording.casual.test(unquoted),
    // The first can be that of a list.
    hasSeparators: wording.separators.test(unquoted.slice(1)),
    isCourtly: isNumbered || isSigned || speaksOfCase,
    isSitely: isLabelled || speaksToReader || makesOffer || hasAddress,
    form: formOf(each),
    letters: lettersIn(text),
    isItem: !isQuoted && ITEM.test(text),
    leadsAway: links.length > 0,
    namesCase: !isQuoted && namesCase(told, links),
    namesOthers: namesOthers(told),
    isHeading: !isSaid && isHeading(told),
    isForeign: /\p{L}{3}/u.test(text) && !/[a-z]{3}/i.test(text),
  };
}

/** How many texts of a group have each fact, and whether others than a text itself do. */
class Group {
  constructor(texts) {
    this.texts = texts;
    this.counts = new Map();
  }
  count(fact) {
    if (!this.counts.has(fact)) this.counts.set(fact, this.texts.filter((each) => each[fact]).length);
    return this.counts.get(fact);
  }
  /** The share of the others that have it; less than none if there are no others. */
  share(fact, each) {
    const others = this.texts.length - 1;
    return others ? (this.count(fact) - (each[fact] ? 1 : 0)) / others : -1;
  }
}
const groupsBy = (texts, key) => new Map([...Map.groupBy(texts, key)].map(([name, some]) => [name, new Group(some)]));

/** Gives each text the part of the page that it shares with no paragraph of the court, if there is one. */
function findParts(texts, usual) {
  const held = new Set();
  for (const { block, form, isNumbered, isCourtly } of texts) {
    if (!isNumbered && (form !== usual || !isCourtly)) continue;
    for (let part = block; part && !held.has(part); part = part.parentElement) held.add(part);
  }
  for (const each of texts) {
    let part = held.size && !held.has(each.block) ? each.block : null;
    while (part && !held.has(part.parentElement)) part = part.parentElement;
    each.part = part;
  }
}

/** Whether a part of the page is called what sites call their own, as in class="comments". */
function isCalledSites({ block, part }) {
  for (let each = block; part; each = each.parentElement) {
    if (wording.asides.test(`${each.id} ${each.getAttribute("class") ?? ""}`)) return true;
    if (each === part) return false;
  }
  return false;
}

/** Whether a letter that the court quotes goes on, up to its farewell. */
const isLetter = (each, above) => Boolean(above?.isTold) && (above.isLetter || wording.salutation.test(above.text)) &&
  !wording.farewell.test(above.text) && !each.isNumbered && each.form === above.form;

/** Whether the court goes on to quote, to list or to name cases, up to the end of a table or list. */
function isTold(each, above) {
  if (!above) return false;
  if (each.list && each.list === above.list) return above.isTold;
  const belongs = (text) => text.namesCase || text.isItem || text.isQuoted;
  const isAlike = each.form === above.form && !each.isUsual;
  return /[:—–-][^\p{L}\p{M}\p{N}]*$/u.test(above.text) ||
    (above.isTold && (isAlike || (belongs(above) && belongs(each))));
}

/** Marks what stands below the name of something of the site's: to the end of its part, or up to the next heading. */
function markBelowOthers(each, above) {
  if (!above) return;
  const box = above.namesOthers ? above.partGroup?.texts.length > 1 && above.part : above.box;
  each.isBelowOthers = box ? each.part === box
    : above.namesOthers || Boolean(above.isBelowOthers && !each.isNumbered && !each.isHeading);
  if (each.isBelowOthers) each.box = box;
}

/** Whether a sentence is built unlike the others. */
export const isUnusual = (each) => each.isSaid && !each.isUsual && !each.isItem && !each.isQuoted && !each.isTold;

/** What stands below a court's last words, where a judge has signed or not only sentences follow: it can be anybody's. */
function addedTo(texts, lastSpoken) {
  const last = Math.max(lastSpoken, texts.findLastIndex(({ isSigned }) => isSigned));
  if (last < 0) return [];
  const below = texts.slice(last + 1)
    .filter((each) => !each.isItem && !each.isLabelled && !each.list?.matches("table") && each.letters.length > 3);
  const { isSigned } = texts[last];
  const isCourts = below.some(({ text }) => wording.schedule.test(text)) ||
    (!isSigned && below.every(({ isSaid }) => isSaid));
  return isCourts ? [] : below;
}

/** The words that more than one text has. */
function wordsOfMany(texts) {
  const once = new Set();
  const often = new Set();
  for (const word of texts.flatMap(({ words }) => [...words])) (once.has(word) ? often : once).add(word);
  return often;
}

/** The texts of a judgement, each with what it and those around it tell. `top` is what stands above them. */
export function textsWithFacts(paragraphs, top) {
  const running = runningNumbers(paragraphs);
  const texts = paragraphs.map((each, place) => readAlone(each, place, running));
  const forms = groupsBy(texts, ({ form }) => form);
  const [usual] = [...forms].sort(([, one], [, other]) => other.count("isSaid") - one.count("isSaid"))[0] ?? [];
  findParts(texts, usual);
  const parts = groupsBy(texts.filter(({ part }) => part), ({ part }) => part);
  const alike = groupsBy(texts, ({ letters }) => letters);
  const topLetters = lettersIn(top.join(" "));
  const courtsWords = wordsOfMany(texts.filter(({ isCourtly }) => isCourtly));
  const isForeign = texts.filter((each) => each.isForeign).length > texts.length / 2;

  for (const [place, each] of texts.entries()) {
    const above = texts[place - 1];
    const same = alike.get(each.letters).texts.length;
    const formGroup = forms.get(each.form);
    Object.assign(each, {
      above,
      worded: each.words.size ? wordedLikeCourt(each.words, courtsWords) : NaN,
      formGroup,
      partGroup: parts.get(each.part),
      list: each.block.closest("table, ul, ol"),
      isUsual: each.form === usual,
      isRare: formGroup.texts.length < 3 && texts.length > 8,
      isRepeated: !each.isSaid && each.letters.length > 3 &&
        (same > 2 || (each.letters.length > 5 && topLetters.includes(each.letters))),
      isRefrain: !each.isSaid && each.letters.length > 3 && same > 2 && same === formGroup.texts.length,
      isTranslation: each.isForeign && !isForeign,
    });
    const aside = each.block.closest("aside, figcaption");
    each.isCalledSites = isCalledSites(each);
    each.isLabelled ||= Boolean(aside) && !aside.contains(texts[0].block);
    each.isLetter = isLetter(each, above);
    each.isTold = each.isLetter || isTold(each, above);
    // A court can call a part of its judgement "Earlier litigation".
    const next = texts[place + 1];
    const isAboveList = Boolean(next?.namesCase || (next?.leadsAway && !next.isSaid));
    each.namesOthers ||= each.isHeading && isAboveList && wording.around.test(each.text);
    markBelowOthers(each, above);
  }
  const speaks = ({ isNumbered, isCourtly, isSitely, isUsual, above, isBelowOthers, ...each }) => isNumbered ||
    (isCourtly && isUsual && !isSitely && !each.namesCase && !above?.namesCase && !isBelowOthers);
  const lastSpoken = texts.findLastIndex(speaks);
  const lastNumber = texts.findLastIndex(({ isNumbered }) => isNumbered);
  const strange = texts.filter((each, place) => place < lastNumber && !each.mark && isUnusual(each));
  const added = new Set([...addedTo(texts, lastSpoken), ...(running.size > 2 && strange.length === 1 ? strange : [])]);
  // A case can be about a website.
  const courtly = texts.filter(({ isCourtly }) => isCourtly);
  if (courtly.filter(({ webWords }) => webWords).length > Math.max(1, courtly.length / 6)) {
    for (const each of texts) each.webWords = 0;
  }
  for (const [place, each] of texts.entries()) {
    each.goesOn = place < lastSpoken;
    each.isCounted = place < lastNumber;
    each.isAdded = added.has(each);
  }
  return texts;
}
