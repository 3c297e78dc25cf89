// Waits for the list of results, lets it grow, and reads it.

import { wording } from "./wording.js";
import { failures, limits, remarks } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, pause, until, untilChanged } from "./waiting.js";
import { acrossPages, isAt, paths } from "./navigation.js";
import { isProse, linesIn, linesOf, MARGIN, pageLines, textOf } from "./text.js";
import { all, isEnabled, leadsAway, nameOf, PRESSED } from "./controls.js";
import { citationKey, citationsIn } from "./citations.js";
import { factsOf, partiesIn } from "./facts.js";
import { hasLine, tellsOfMoreThan, tellsOfNone, tellsOfSome } from "./amounts.js";
import { entries, isInEntry, wayBack } from "./entries.js";
import { isBusy, moment } from "./loading.js";
import { isFree } from "./prices.js";

/** What the page says beside its rows: a case can be cited by "0 documents". */
export const linesBesideRows = untilChanged(() => pageLines().filter(({ start }) => !isInEntry(start)));
export const saysHowMany = () => tellsOfMoreThan(0, linesBesideRows());
export const saysNoResults = () => tellsOfNone(linesBesideRows());

/** Acts and articles can be listed without parties, citation or date, also beside judgements that the site suggests. */
const listsNoJudgement = () => tellsOfSome(linesBesideRows()) &&
  all("a").some((link) => link.pathname === paths.document && !link.closest(MARGIN) && !isInEntry(link)) &&
  !hasLine(linesBesideRows(), (text) => wording.parties.test(text) || citationsIn(text).length > 0);
const hasNoJudgement = () => saysNoResults() || listsNoJudgement();

/** Whether the list is for other words, because nothing has those that were sought. */
const isForOthers = () => hasLine(linesBesideRows(), (text) => wording.replaced.test(text));

/** Whether the site lists nothing because it can't tell what is sought. */
const isRefused = () => !entries().length &&
  all("[role=alert]").some((alert) => wording.unreadable.test(textOf(alert)));
const ageOfAnswer = ageOf(isRefused);
const isUnreadable = () => ageOfAnswer() > moment() && isRefused();

const listed = () => entries().map(({ title }) => title.href + title.textContent).join("\n");
const ageOfList = ageOf(() => (entries().length ? listed() : hasNoJudgement()));
const ageOfCount = ageOf(() => entries().length);

/** Whether the list has come to rest. With a headline or a counter that never does, the number of rows tells. */
function isSteady() {
  const [list, count] = [ageOfList(), ageOfCount()];
  return list > moment() || count > 5000;
}

/**
 * Whether the list has come. It can come row by row. That there is nothing is also said by sites that still look, so
 * they must have said it for ten seconds. The commands of a search ask in turn, but wait only once for each list.
 */
function isListed() {
  const isAtRest = isSteady();
  if (entries().length) return isAtRest;
  const age = ageOfList();
  const isStill = isBusy() || pageLines().some(({ text }) => wording.listing.test(text));
  return hasNoJudgement() && age > (isStill ? 20_000 : 10_000);
}

/** The entries; none if the site says steadily that there is nothing, or lists no judgement. */
export async function results() {
  if (!isAt(paths.results)) throw new Error(failures.results);
  // A judgement that is being read can stand in place of the list.
  const isTab = (control) => Boolean(memory.opened.part) && wording.listTab.test(nameOf(control));
  const back = !entries().length && !hasNoJudgement() && (wayBack() ?? all(PRESSED).find(isTab));
  if (back) {
    back.click();
    // The browser's own way back follows a moment later, and would close what is opened meanwhile.
    await pause(300);
  }
  await until(() => isListed() || isUnreadable(), 30, failures.results);
  if (isUnreadable()) throw new Error(failures.unreadable);
  return isForOthers() ? [] : entries().slice(0, limits.results);
}

/** Whether the site has answered a request that the page has made since then. */
export const hasAnswered = (start) => performance.getEntriesByType("resource").some((each) =>
  each.startTime >= start && ["fetch", "xmlhttprequest"].includes(each.initiatorType));

/**
 * Presses what makes the site list its results anew, and waits for them. The new list can be the old one: then the
 * end of a request, or new rows with the old texts, tell that it has come. False if nothing comes within so many
 * seconds, where that is no fault.
 */
export async function renew(press, seconds = 0) {
  performance.setResourceTimingBufferSize(10_000);
  const start = performance.now();
  const before = listed();
  const [row] = entries()[0]?.row ?? [];
  press();
  const isNew = () => listed() !== before || !row?.isConnected;
  const isAnswered = () => hasAnswered(start) || isNew();
  if (!await until(isAnswered, seconds || 30, seconds ? null : failures.results)) return false;
  // The request can have been for something else, such as a count of clicks.
  await until(isNew, 5);
  await until(isSteady, 30, failures.results);
  return true;
}

/** Stands below the results. Filters can have one of their own on either side. */
function buttonBelow(pattern) {
  const last = entries().at(-1)?.row.at(-1);
  return all(PRESSED).find((control) =>
    last?.compareDocumentPosition(control) === Node.DOCUMENT_POSITION_FOLLOWING && isEnabled(control) &&
    pattern.test(nameOf(control)) && !control.closest("aside") && !leadsAway(control) && isFree(control));
}

async function loadMore(wanted, pressed) {
  for (let count = (await results()).length; count && count < wanted; count = entries().length) {
    const more = await until(() => buttonBelow(wording.more), 1);
    if (!more && !buttonBelow(wording.next)) break;
    // The next results, to which a link leads, would take the place of the best. A page that came anew without growing
    // would do so again.
    const canGrow = more && !more.matches("a[href*='?']:not([onclick])") && !pressed.includes(count);
    pressed.push(count);
    if (canGrow) more.click();
    const grown = canGrow && await until(() => entries().length > count, 30);
    if (!grown) return remarks([`SCC listed only the first ${count} results.`]);
  }
  return {};
}
export const loadMoreResults = ({ maxResults = limits.results, pressed }) =>
  acrossPages((before) => loadMore(Math.min(maxResults, limits.results), before), pressed);

/** The lines that name a case in what opens it, which can hold all that the row says. */
function namesIn(title) {
  const lines = linesOf(title).map(({ text }) => text);
  const name = lines.find((text) => wording.parties.test(text));
  return name ? [name] : lines;
}

/** What a row says beside its title. */
function linesBeside(title, row) {
  const lines = linesIn(row);
  const names = namesIn(title);
  const at = lines.findIndex((_, index) => names.every((name, place) => lines[index + place]?.text === name));
  return at < 0 ? lines : lines.toSpliced(at, names.length);
}

/**
 * The document ids in addresses: the values in which these differ most, rather those with the name of an id, of one
 * word with digits, unlike what was searched for, and long ones.
 */
export function idsIn(addresses) {
  const queries = addresses.map((address) => new URL(address, location).searchParams);
  const weight = (name) => {
    const values = [...new Set(queries.map((query) => query.get(name) ?? ""))];
    return values.length * 1000 + (/^(doi|[a-z]*[-_]?(id|key)|[a-z]+[-_]?no)$/i.test(name) ? 100 : 0) +
      (/^[\w-]*\d[\w-]*$/.test(values[0]) ? 50 : 0) + Math.min(values[0].length, 49);
  };
  const names = new Set(queries.flatMap((query) => [...query.keys()]));
  const [name] = [...names].sort((one, other) => weight(other) - weight(one));
  return queries.map((query) => query.get(name) ?? "");
}

/** An address of this site, or nothing. */
function siteAddress(link) {
  const written = link.getAttribute("href");
  if (!written || written.startsWith("#")) return "";
  const address = URL.canParse(written, document.baseURI) ? new URL(written, document.baseURI) : null;
  return address?.origin === location.origin ? address.href : "";
}

/** The parties, also where only "View" opens the judgement. */
function titleOf(title, row) {
  const name = namesIn(title).join(" ") || nameOf(title);
  if (wording.parties.test(name)) return name;
  const line = linesIn(row).find(({ text }) => wording.parties.test(text) && !isProse(text));
  return line ? partiesIn(line.text) : name;
}

/** The results as they are listed, with what opens each. */
export async function readResults() {
  const found = await results();
  const links = found.map(({ title }) => siteAddress(title));
  const ids = idsIn(links);
  return found.map(({ row, title, list }, index) => {
    const name = titleOf(title, row);
    const facts = factsOf(linesBeside(title, row), name, { address: title.href });
    // "ctl00$hits$ctl03$link" is only its place in the list.
    const marked = [...Object.values(title.dataset), title.hash ?? ""].filter((value) => !value.includes("$"))
      .map((value) => value.split(/[=/#]/).at(-1)).find((value) => /\d/.test(value));
    const doi = facts.documentId || (links[index] && ids[index]) || marked ||
      citationKey(facts.citation || (facts.doubtful[0] ?? ""));
    // Without an element of its own, a row can end with the court of the next one: the judgement knows its own.
    const court = row.length > 1 ? "" : facts.court;
    const entry = { title: name, link: links[index], rank: index + 1, open: title, row, list };
    return { ...facts, ...entry, court, doi };
  });
}
