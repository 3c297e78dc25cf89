// Takes a document apart, whether it is on screen or was only fetched.

import { wording } from "./wording.js";
import { DIALOGS, isProse, isRaised, lettersIn, raise, sentenceWords, tidy } from "./text.js";
import { paths } from "./navigation.js";
import { citationsIn, DATE, datesIn, withoutCitations } from "./citations.js";
import { isCited } from "./facts.js";
import { cellOf, isCourt } from "./doubt.js";
import { lastParty, saysSomething } from "./cause-title.js";
import { announced } from "./announced.js";
import { blocksOf } from "./blocks.js";
import { enterSection, isSentence, QUOTATIONS, rankOf } from "./sections.js";
import { numbered, numberOf, numbersGoOn } from "./numbers.js";
import { formOf, isOfCase, isSignature } from "./clues.js";
import { courtsOwn } from "./speakers.js";
import { descriptionOf } from "./description.js";

const OPENS_QUOTATION = /^["“‘'«]/;
const quotationMarks = ({ text }) => [...text.matchAll(/(“|(?<![^\s([—–:-])"(?=\S))|[”"]/g)];

/** The texts that leave a quotation open which a later one ends. Some are never closed: they end with their text. */
function openQuotations(blocks) {
  const open = new Set();
  let closing = 0;  // Marks further down that no mark has opened there.
  for (const each of blocks.filter(({ block }) => !block.closest(QUOTATIONS)).toReversed()) {
    const marks = quotationMarks(each);
    if (closing && marks.at(-1)?.[1]) open.add(each);
    for (const [, opens] of marks.toReversed()) closing = opens ? Math.max(0, closing - 1) : closing + 1;
  }
  return open;
}

/** Tells of one text after another whether it begins in a quotation, which an earlier one can have opened. */
function quotationReader(quotations) {
  let isOpen = false;
  return (each) => {
    if (each.block.closest(QUOTATIONS)) return true;
    const isQuoted = isOpen || OPENS_QUOTATION.test(each.text);
    if (quotationMarks(each).length) isOpen = quotations.has(each);
    return isQuoted;
  };
}

/** The texts from the last "1" to the last number, if each is that of a sign above: footnotes need no links. */
function footnotesBelow(blocks) {
  const numberIn = ({ text }) => /^\[?(\d{1,3})\]?[.)]? /.exec(text)?.[1];
  const first = blocks.findLastIndex((each) => numberIn(each) === "1");
  if (first < 0) return [];
  const signs = new Set(blocks.slice(0, first).flatMap(({ text }) => text.match(/\p{No}+/gu) ?? []));
  const last = blocks.slice(first, blocks.findLastIndex(numberIn) + 1);
  return last.map(numberIn).every((number) => !number || signs.has(raise(number))) ? last : [];
}

/** Tells whether a text is a footnote to which a sign above it leads. Its number is no paragraph's. */
function footnoteFilter(root, blocks) {
  const below = new Set(footnotesBelow(blocks));
  const notes = new Set();
  for (const link of root.querySelectorAll("a[href^='#']:not([href='#'])")) {
    const note = root.querySelector(`#${CSS.escape(link.hash.slice(1))}`);
    const isSign = isRaised(link) || link.closest("sup") || link.querySelector("sup");
    if (note && isSign && link.compareDocumentPosition(note) === Node.DOCUMENT_POSITION_FOLLOWING) notes.add(note);
  }
  return (each) => /^\p{No}/u.test(each.text) || below.has(each) || [...notes].some((note) => note.contains(each.block));
}

const isDay = ({ text }) => !saysSomething({ text: text.replace(DATE, "").replace(/^date\b/i, "") });

/** What can stand below a heading: the name of the judge who speaks, the day, and "(Passed on 4 May 2016)". */
const isBetween = (each) => wording.speaker.test(each.text) || /^\([^)]*\)\W*$/.test(each.text) || isDay(each);

/** Whether a text is too long for the lines at the top. */
const isLong = ({ text }) => withoutCitations(text).length >= 250;

const isSaid = ({ text }) => isProse(text) && isSentence(text);

/**
 * Tells where a judgement can begin if nothing else does: with the first of some sentences. A site that refuses it can
 * say as many, but has no long text below them, and does not speak of the case.
 */
function openingFilter(blocks, parties) {
  const lastLong = blocks.findLastIndex(isLong);
  // How many sentences stand together from each text on, and how many of them speak of the case.
  let said = { length: 0, ofCase: 0 };
  const runs = blocks.toReversed().map((each) => {
    said = isSaid(each) ? { length: said.length + 1, ofCase: said.ofCase + isOfCase(each) } : { length: 0, ofCase: 0 };
    return said;
  }).toReversed();
  return (index) =>
    index > parties && runs[index].length > 2 && (index + 2 <= lastLong || runs[index].ofCase > 1);
}

/** The same for short orders: with the first sentence, if a judge signs or speaks of the case from there on. */
function orderFilter(blocks, parties) {
  const first = blocks.findIndex((each, place) => place > parties && isSentence(each.text));
  return (index) => index === first && blocks.slice(index).some((each) => isSignature(each) || isOfCase(each));
}

/**
 * Tells whether a text is too long for the top. With their addresses the parties can be as long as a paragraph, and so
 * can all lines about the case, if they stand in one part of the page.
 */
function lengthFilter(blocks, parties) {
  const isTooLong = (line) => isLong(line) && !wording.role.test(line.text);
  const tellsCase = ({ lines }) =>
    lines.some(isCited) && lines.filter(({ text }) => isProse(text)).length < lines.length / 2 &&
    lines.filter(isSaid).length < 2;
  return (index) => {
    const [each, next] = blocks.slice(index, index + 2);
    if (!isLong(each) || (index <= parties && !isTooLong(each))) return false;
    const isWhole = next?.block !== each.block || next.breaks > 1;
    const isTop = each.lines.length > 1 && isWhole && !each.lines.some(isTooLong);
    return !isTop || (index > parties && !tellsCase(each));
  };
}

/** "Country: India Court: High Court of Goa Date: 4 May 1999" are several facts. */
function factsOfLine(line) {
  const facts = line.text.split(wording.factsLabel);
  return facts.length > 2 ? facts.filter(Boolean).map((text) => ({ ...line, text })) : line;
}

/** The lines of a text at the top, each with the `part` of the page that it stands in. */
const linesOfTop = (part) =>
  (rankOf(part) ? [part] : part.lines).filter(saysSomething).flatMap(factsOfLine).map((line) => ({ ...line, part }));

/** Whether a text right above a judgement is a headnote: what tells of the lawyers has no two whole sentences. */
const isSummary = ({ text }) =>
  wording.catchwords.test(text) || (text.includes(". ") && text.split(". ").every(isProse));

/** Whether a line tells of the case itself, where no citation stands yet, or without one. */
const isFact = ({ text }, hasCitation) => isCourt(text) || (!isProse(text) &&
  (citationsIn(text).length ? !hasCitation : wording.parties.test(text) || datesIn(text).length > 0));

// "2.1" is one, too.
const isNumber = ({ text }) => /^(\d{1,4}[.)]?|\[\d{1,4}\]|\d{1,2}\.\d{1,2})$/.test(text);

/** Whether a number is a figure in a table, rather than the number of a paragraph to its right. */
function isFigure({ text, block }) {
  const cell = block.closest("td, th");
  const cells = [...cell?.parentElement.cells ?? []].map((each) => tidy(each.textContent));
  return /\d$/.test(text) && cells.filter(Boolean).length > 1 && !cells.slice(cell.cellIndex + 1).some(isSentence);
}

// What stands between two paragraphs at most: their numbers, a heading and a tool of the site's
const BETWEEN = 3;

/** What stands above the first paragraph from a sentence built like those below, up to what tells of the case. */
function firstWords(blocks, place, parties) {
  const below = Map.groupBy(blocks.slice(place).filter(isSaid), formOf);
  const [usual] = [...below].sort(([, one], [, other]) => other.length - one.length)[0] ?? [];
  const forms = [usual, formOf(blocks[place])];
  let first = place;
  for (let other = 0, index = place - 1; index > parties && other <= BETWEEN; --index) {
    const each = blocks[index];
    const tells = (line) => isCited(line) || isCourt(line.text) || wording.role.test(line.text);
    if (each.lines.some(tells) || wording.catchwords.test(each.text)) break;
    const isOwn = isSentence(each.text) && sentenceWords(each.text).length > 0 && forms.includes(formOf(each));
    if (!cellOf(each.block)) other = isOwn ? 0 : other + 1;
    if (isOwn) first = index;
  }
  // What the court quotes there can be built otherwise.
  const found = [];
  for (const each of blocks.slice(first, place)) {
    const isOwn = forms.includes(formOf(each)) || (found.at(-1)?.isOwn && /:$/.test(found.at(-1).each.text));
    found.push({ each, isOwn: isOwn && isSentence(each.text) });
  }
  return found;
}

/**
 * Takes a document apart: what its top says, then its paragraphs, each with the section it belongs to. `filter` finds
 * where they can begin.
 */
function partsOf(blocks, isFootnote, filter) {
  const top = [];
  let hasCitation = false;  // At the top
  const paragraphs = [];
  const open = [];  // The sections, the outermost first.
  const quotations = openQuotations(blocks);
  let isQuoted = quotationReader(quotations);
  let beside = null;
  const parties = lastParty(blocks);
  // An excerpt can stand above what tells of the case: its citation, with a name or a court beside it.
  const isHead = (place) => isCited(blocks[place]) && !blocks[place].block.closest(QUOTATIONS) &&
    blocks.slice(Math.max(0, place - 2), place + 3).some((each) => !isCited(each) && tellsCase(each));
  const isAbove = (index) => !hasCitation &&
    blocks.slice(index + 1, index + 16).some((_, place) => isHead(index + 1 + place));
  const between = new Set(blocks.filter(isBetween));
  // A first paragraph can be short, and without a number.
  const isFirst = ({ text }) => isSentence(text) && paragraphs.at(-1)?.text !== text;
  const isOpening = filter(blocks, parties);
  const isParagraph = lengthFilter(blocks, parties);

  // Printed pages begin with the name or number of the case, or that of the report. The judge can stand behind it.
  const headOf = ({ text }) => lettersIn(text.replace(/[([][^)\]]*[)\]]\W*$/, ""));
  const count = Map.groupBy(blocks, headOf);
  const isPageHead = ({ text }) => {
    const head = headOf({ text });
    const tellsCase = [wording.caseNumber, wording.parties, wording.court].some((pattern) => pattern.test(text));
    return tellsCase && !isProse(text) && !isSentence(text) &&
      (count.get(head).length > 1 || lettersIn(top.map((line) => line.text).join("")).includes(head));
  };

  const rowOf = ({ block }) => block.closest("tr");
  /** Whether a number stands beside the head of its page. */
  const isPageNumber = (each, index) => isNumber(each) && [blocks[index - 1], blocks[index + 1]]
    .some((other) => other && rowOf(each) && rowOf(other) === rowOf(each) && isPageHead(other));

  let begun = null;
  let above = null;  // A number can stand alone between two texts.
  for (const [index, each] of blocks.entries()) {
    const { text, block } = each;
    if (isPageNumber(each, index)) continue;
    const row = block.closest("tr, li");
    const below = blocks.slice(index + 1, index + 5).filter((later) => !between.has(later)).map((later) => later.text);
    // A name such as "Cited by" opens no section where the page goes on to tell of the case.
    const isMenu = () => {
      const next = blocks.slice(index + 1).find((later) => isProse(later.text) || isFact(later, hasCitation));
      return !paragraphs.length && Boolean(next) && isFact(next, hasCitation);
    };
    // A page can be called "Judgment" above all that it tells of the case.
    const isTitle = () => !hasCitation && !paragraphs.length &&
      isCited(blocks.slice(index + 1).find((later) => isSaid(later) || isCited(later)) ?? each);
    const isName = enterSection({ ...each, below, above, isMenu, isTitle }, open,
      (rank) => numbersGoOn(paragraphs, blocks.slice(index + 1), rank));
    const isBeginning = !paragraphs.length && open.at(-1)?.section === "judgment";
    if (isBeginning && index - 1 > parties && isSummary(above)) paragraphs.push({ ...above, kind: "headnote" });
    if (isName) {
      isQuoted = quotationReader(quotations);
    } else if (isNumber(each) && !isFigure(each)) {
      // In a table of contents, a page follows. A marginal note can, too.
      const cells = [...row?.cells ?? []].map((cell) => tidy(cell.textContent)).filter(Boolean);
      const isAlone = cells.length <= 2 || isSentence(cells[1]);
      // "[1]" can be that of a note instead.
      const form = text.startsWith("[") ? "beside []" : "beside";
      beside = isAlone ? { number: Number(/\d+(\.\d+)?/.exec(text)[0]), row, form, text } : null;
    } else {
      const isInQuotation = isQuoted(each);
      const isOther = isInQuotation || rankOf(each) || isFootnote(each);
      const label = beside?.row === row ? beside : null;
      const mark = isOther ? null : numberOf(each, above, label);
      beside = null;
      const tellsPlace = wording.headnote.test(text);
      const isHeadnote = (tellsPlace && !mark) || (wording.catchwords.test(text) && (tellsPlace || isLong(each)));
      // "931 9 W.L.R." is a page of the volume: a paragraph has no higher number than there are texts above it.
      // Below the names of the judges, forms ask whether reporters may see the judgement.
      const isNumbered = () => mark?.number <= index + 1 && index > parties && !isCited(each) && !/\?$/.test(text) &&
        (!/^(beside|list|$)/.test(mark.form) || isProse(text));
      const isTooLong = isParagraph(index);
      const begins = () => isTooLong || isNumbered() || isOpening(index);
      if (!open.at(-1)?.section && !isHeadnote && begins() && !isAbove(index)) {
        open.push({ section: "judgment", isAssumed: true });
        begun ??= index;
        if (above && mark?.number === 2 && index - 1 > parties && isFirst(above)) {
          paragraphs.push({ ...above, kind: "judgment", mark: null, isAssumed: true });
        }
      }
      const { section, isAssumed } = open.at(-1) ?? {};
      const kind = section ?? (isHeadnote && "headnote");
      const isBelowHeading = section === "judgment" && paragraphs.at(-1)?.kind !== "judgment";
      if (kind && !(isBelowHeading && isDay(each))) {
        // "12" can also be the number of a page, "12." can't.
        const whole = label && /\D/.test(label.text) ? `${label.text} ${text}` : text;
        const isUnsure = isPageHead(each);
        paragraphs.push(
          { kind, text: whole, block, mark, isAssumed, isNote: isFootnote(each), isInQuotation, isUnsure });
      } else if (!isTooLong) {
        const lines = linesOfTop(each);
        top.push(...lines);
        hasCitation ||= lines.some(isCited);
      }
    }
    if (!isNumber(each)) above = each;
  }
  if (begun === null) return { top, paragraphs };
  // Who speaks shows in what stands between them, too. That stays at the top.
  const first = firstWords(blocks, begun, parties).filter(({ each }) => top.some(({ part }) => part === each));
  const own = first.map(({ each, isOwn }) =>
    ({ ...each, kind: "judgment", mark: numberOf(each), isAssumed: true, isOfTop: !isOwn }));
  const moved = new Set(first.filter(({ isOwn }) => isOwn).map(({ each }) => each));
  return {
    top: top.filter(({ part }) => !moved.has(part)),
    paragraphs: paragraphs.toSpliced(paragraphs.findIndex(({ isAssumed }) => isAssumed), 0, ...own),
  };
}

const lengthOf = (some) => some.reduce((length, { text }) => length + text.length, 0);

/** Below headnotes without numbers, the judgement can begin with its first number alone. It is much longer. */
function withJudgement(paragraphs) {
  const first = paragraphs.findIndex(({ text, mark }) => mark?.number === 1 && isSentence(text));
  const isShort = first < 1 || lengthOf(paragraphs.slice(first)) < 2 * lengthOf(paragraphs.slice(0, first));
  return isShort ? paragraphs
    : paragraphs.map((each, place) => (place < first ? each : { ...each, kind: "judgment", isAssumed: true }));
}

/**
 * Many reports print headnotes in plain sentences. What seemed to be the judgement is such a headnote if the court
 * begins to speak only below it. Other opinions and orders begin like that, too, but are shorter, go on with its
 * numbers, or speak of it.
 */
function withHeadnotes(paragraphs) {
  if (!paragraphs.some(({ kind }) => kind === "judgment")) return withJudgement(paragraphs);
  const isNamed = ({ kind, isAssumed }) => kind === "judgment" && !isAssumed;
  const named = paragraphs.filter(isNamed);
  const assumed = paragraphs.slice(0, Math.max(0, paragraphs.findIndex(isNamed))).filter(({ isAssumed }) => isAssumed);
  if (!assumed.length) return paragraphs;
  const [last, next] = [assumed.findLast(({ mark }) => mark), named.find(({ mark }) => mark)];
  const goesOn = Boolean(last && next) && next.mark.number === last.mark.number + 1;
  const opening = named[0].text;
  const said = courtsOwn(named, []).filter(({ isUnsure }) => !isUnsure);
  // Right above a heading, only a report names the lawyers.
  const isReported = wording.appears.test(assumed.at(-1).text) && !isProse(assumed.at(-1).text);
  const isShorter = !wording.delivered.test(opening) && !isReported && lengthOf(said) <= lengthOf(assumed);
  if (isShorter || goesOn || wording.joining.test(opening)) return paragraphs;
  return paragraphs.map((each) => (assumed.includes(each) ? { ...each, kind: "headnote" } : each));
}

/** How a page is read until a judgement with its citation is found: it can hold a short order. */
const WAYS = [openingFilter, orderFilter];

/** Whether a text stands in a list of judgements, such as "Recently read", and leads to one. */
function isListed({ block }) {
  const link = block.closest("li")?.querySelector("a[href]");
  const name = tidy(link?.textContent ?? "");
  return link?.pathname === paths.document && wording.parties.test(name) && !isSaid({ text: name });
}

/** What lists other judgements under a name such as "Related judgments", and says nothing else. */
function suggestedIn(blocks) {
  const within = (part) => blocks.filter(({ block }) => part.contains(block));
  return blocks.filter(({ text }) => wording.suggested.test(text)).flatMap(({ block }) => {
    let part = block;
    while (part.parentElement && !within(part).some(({ text }) => wording.parties.test(text))) part = part.parentElement;
    return within(part).some(isSaid) ? [] : within(part);
  });
}

/** Whether a text is only the letter of the item beside it, in a cell or part of its own. */
const isItemsLetter = ({ text, block }, next) => /^\(?(\p{Ll}|[ivx]{2,5})[.)]$/u.test(text) && text !== "v." &&
  Boolean(next) && block !== next.block && block.parentElement === next.block.parentElement &&
  block.parentElement.children.length === 2;

/** The texts with the letters of their items. */
const withLetters = (blocks) => blocks.flatMap((each, place) => {
  if (isItemsLetter(each, blocks[place + 1])) return [];
  const letter = blocks[place - 1];
  return letter && isItemsLetter(letter, each) ? { ...each, text: `${letter.text} ${each.text}` } : each;
});

/** The texts of the dialog that shows the case, if one does. It lies over others, such as a list of what was read. */
function inFront(blocks) {
  const dialogs = Map.groupBy(blocks, ({ block }) => block.closest(DIALOGS));
  dialogs.delete(null);
  const showsCase = (texts) =>
    texts.some(({ text }) => wording.parties.test(text)) && texts.some((each) => isSaid(each) && isOfCase(each));
  return [...dialogs.values()].find(showsCase) ?? blocks;
}

/** Whether a line names a case or tells its citation or its court. */
const tellsCase = (line) => isCited(line) ||
  ((!isProse(line.text) || wording.named.test(line.text)) &&
    (wording.parties.test(line.text) || wording.versus.test(line.text) || isCourt(line.text)));

/** The same without the court, which a menu can name, too. */
const tellsParties = (line) => !isCourt(line.text) && (tellsCase(line) || wording.role.test(line.text));

/** Where the head of a judgement begins that stands below an article about it. */
function headBelow(blocks) {
  const article = blocks.findIndex(isSaid);
  return article < 0 ? -1
    : blocks.findIndex((each, place) => place > article && !isSaid(each) && each.lines.some(tellsCase));
}

/** The parts of a page with a judgement, in the way in which it is found with its citation. */
function judgementIn(blocks, isFootnote) {
  // A site's notice below a judge's name is no judgement, and neither is a list of other cases.
  const isFound = ({ paragraphs }) => paragraphs.some((each) => each.kind !== "other" && isOfCase(each));
  const isWhole = (parts) => isFound(parts) && parts.top.some(isCited);
  const readings = [];
  const read = (texts) => WAYS.some((filter) => {
    readings.push(partsOf(texts, isFootnote, filter));
    return isWhole(readings.at(-1));
  });
  if (!read(blocks) && !readings.every(({ top }) => top.some(tellsParties))) {
    const head = headBelow(blocks);
    [head > 0 ? blocks.slice(head) : [], announced(blocks)].some((texts) => texts.length && read(texts));
  }
  const found = readings.filter(isFound);
  const wordsOf = ({ paragraphs }) => paragraphs.filter(isOfCase).length;
  const isNamed = (each) => each.top.some(tellsCase) && wordsOf(each) > wordsOf(found[0]) / 2;
  return found.find(isWhole) ?? found.find(isNamed) ?? found[0] ?? readings[WAYS.length - 1];
}

/** `own` keeps, of what is called the judgement, what the court says. */
export function readDocument(root, own = courtsOwn) {
  const all = inFront(withLetters(blocksOf(root)));
  const sites = new Set(suggestedIn(all));
  const blocks = all.filter((each) => !isListed(each) && !sites.has(each));
  const isFootnote = footnoteFilter(root, blocks);
  const parts = judgementIn(blocks, isFootnote);
  const top = parts.top.map(({ text }) => text);
  const read = numbered(own(withHeadnotes(parts.paragraphs), top))
    .filter(({ kind, isOfTop }) => kind !== "other" && !isOfTop);
  // The text can follow its title, and have a place until then.
  const isComing = wording.busy.test(read.find(({ kind }) => kind === "judgment")?.text ?? "");
  return { ...descriptionOf(root, blocks, parts, read), top, paragraphs: isComing ? [] : read };
}
