// What a search has found: the list, and the first judgements of it with their matching paragraphs.

import { failures, limits, remarks } from "./answers.js";
import { wording } from "./wording.js";
import { memory } from "./memory.js";
import { citationKey, datesIn, isSameDay, keysOf } from "./citations.js";
import { sameParties } from "./parties.js";
import { readResults, saysHowMany, saysNoResults } from "./results.js";
import { keptFilters } from "./narrowing.js";
import { citationIn, dayIn, identityOf, keyBeside, ownKeys } from "./identity.js";
import { documentReader } from "./fetching.js";
import { mayFetch } from "./openers.js";
import { pressingReader, sellsAll } from "./opening.js";
import { asksPrice, isSold } from "./prices.js";
import { isSought, matchingParagraphs } from "./sought.js";
import { courtFilter } from "./courts.js";
import { yearFilter } from "./years.js";

// How many documents a request gets that leaves it open, and how many more are read in place of some that don't count.
const USUAL_DOCUMENTS = 10;
const MORE_DOCUMENTS = 10;

/** Lists can name a case by another one's citation, or give the day on which it was heard: the judgement knows. */
function correctedBy(read, entry) {
  const isListed = sameParties(entry.title, read.title) || Boolean(dayIn(read, entry.date));
  const isNamed = (citation) => keysOf(citation).some((key) => ownKeys(read).includes(key));
  const citation = entry.citation || (entry.doubtful.find(isNamed) ?? "");
  return {
    citation: isNamed(citation) || !isListed || !read.citation ? citation : read.citation,
    date: !isListed || !read.date || isSameDay(entry.date, read.date) ? entry.date : read.date,
    court: entry.court || read.court,
  };
}

/** The parties as the judgement names them. With their addresses the list has the better name. */
function titleOf(entry, read) {
  const isLong = read.title.length > 2 * entry.title.length && sameParties(entry.title, read.title);
  return isLong || !read.title ? entry.title : read.title;
}

function matchOf(entry, read, options) {
  const { link, rank } = entry;
  const blocks = read.paragraphs.filter(({ kind }) => kind === "headnote").map(({ text }) => ({ text }));
  const title = titleOf(entry, read);
  const { citation, date, court } = correctedBy(read, entry);
  // Lists without a word of it know their cases by name alone.
  const doi = entry.doi || citationKey(citation);
  return {
    citation,
    title,
    type: entry.kind || read.kind,
    link,
    headnotes: {
      kind: "scc_headnotes",
      documentId: doi,
      blocks: blocks.slice(0, limits.headnotes),
      truncated: blocks.length > limits.headnotes,
    },
    metadata: {
      doi, rank, partyName: title, title, court, date,
      // Where the judgement names none, the citation is that of the entry which has led to it.
      identity: identityOf({ ...read, documentId: read.documentId || (citation && doi) },
        { documentId: doi, citation, title: entry.title, date }),
    },
    matchingParagraphs: matchingParagraphs(read, options),
  };
}

/** Whether an entry is an article or statute. No judgement is missing then, even if the site shows nothing of it. */
function isNoJudgement({ title, kind }, read) {
  if (read?.isJudgement) return false;
  const isNamedSo = Boolean(kind) && !wording.judgement.test(kind) && !wording.parties.test(title);
  return isNamedSo || Boolean(read && sameParties(title, read.title));
}

/** Two cases can begin on one page of a report, and two orders between the same parties. */
function isSameCase(one, other) {
  const days = [one, other].map(({ metadata }) => metadata.identity.date);
  return sameParties(one.title, other.title) && (isSameDay(...days) || !days.every((day) => datesIn(day).length));
}

/**
 * What became of an entry, and whether it takes one of the places that a search has. No article does, and no judgement
 * without the quotations that were asked for. One judgement under two document ids counts once, which only the
 * documents tell: a row can quote the citation of another. For the second there is nothing.
 */
function findOf(entry, read, options, finds) {
  const { list } = entry;
  if (!read) {
    const isOther = isNoJudgement(entry, read);
    const warnings = isOther ? [] : [`SCC did not show "${entry.title}".`];
    return { list, isOther, takesPlace: !isOther, isSought: isOther, warnings };
  }
  const match = matchOf(entry, read, options);
  const { key, verified } = match.metadata.identity;
  const isVerified = verified && Boolean(match.citation);
  const known = finds.flatMap((each) => each.match ?? [])
    .filter(({ metadata: { identity } }) => isVerified && citationIn(identity.key) === key);
  if (known.some((each) => isSameCase(each, match))) return null;
  if (known.length) match.metadata.identity.key = keyBeside(key, entry.doi);
  const isOther = !isVerified && isNoJudgement(entry, read);
  return {
    list,
    isOther,
    takesPlace: !isOther && (options.paragraphMode === "none" || match.matchingParagraphs.length > 0),
    isSought: isSought(read, options),
    match: isVerified || sameParties(entry.title, match.title) ? match : null,
    warnings: isVerified ? [] : [`SCC did not confirm the citation of "${entry.title}".`],
  };
}

/**
 * Reads the first documents of the list, and gives all judgements among them that `isAsked` by their court and year.
 * Articles are kept if places are left.
 */
async function readFirst(list, options, isAsked) {
  const places = Math.min(options.topDocuments ?? USUAL_DOCUMENTS, list.length);
  if (places && sellsAll()) throw new Error(failures.sold);
  // The program gives a search up two minutes after the last judgement came.
  const inAMinute = () => performance.now() + 60_000;
  let end = inAMinute();
  const isInTime = (seconds = 0) => performance.now() + seconds * 1000 < end;
  const fetchDocument = documentReader(isInTime);
  const readPressed = pressingReader();
  let completedSources = 0;
  const tell = (stage, currentSource) => {
    memory.progress = { stage, totalSources: Math.max(places, currentSource), currentSource, completedSources };
  };
  const finds = [];
  const left = () => places - finds.filter(({ takesPlace }) => takesPlace).length;
  const mayGoOn = () => finds.length < places || (finds.length < places + MORE_DOCUMENTS && isInTime());
  let count = 0;
  for (; count < list.length && left() && mayGoOn(); ++count) {
    tell("reading", count + 1);
    const read = mayFetch(list[count]) ? await fetchDocument(list[count].link) : await readPressed(list[count]);
    if (read) {
      end = inAMinute();
      ++completedSources;
    }
    tell("checking", count + 1);
    if (read && !isAsked(list[count], read)) continue;
    const find = findOf(list[count], read, options, finds);
    if (find) finds.push(find);
  }
  tell("checking", count);
  if (count && !finds.length) throw new Error("SCC showed no judgement of the courts and years that were asked for.");
  let free = left();
  return { finds, kept: finds.filter(({ isOther }) => !isOther || free-- > 0) };
}

/**
 * Lists all results and reads the first documents. A site that lists judgements but shows none, as beyond a daily
 * limit, has not said that there is nothing. Its list is trusted, whatever words the judgements have. They only tell
 * which of several lists was searched for, and whether a list has results if the page doesn't say how many.
 */
export async function extractVerifiedResults(options) {
  memory.progress = { stage: "reading", totalSources: 0, currentSource: 0, completedSources: 0 };
  const listed = await readResults();
  const isOfCourt = courtFilter(options.facetPaths, listed);
  const isOfYears = yearFilter(options);
  const asked = listed.filter(({ court, date }) => isOfCourt(court) && isOfYears(date));
  // The list can shorten the names of courts, or have none: then the judgements tell.
  const list = asked.length ? asked : listed;
  const { finds, kept } = await readFirst(list, options, (entry, read) =>
    isOfCourt(entry.court, read.court) && isOfYears(read.date, entry.date));
  const judgements = finds.filter(({ isOther }) => !isOther);
  if (judgements.length && !judgements.some(({ match }) => match?.metadata.identity.verified)) {
    const first = (await readResults().catch(() => [])).slice(0, finds.length);
    const isCharged = asksPrice() || (first.length && first.every(isSold));
    throw new Error(isCharged ? failures.sold : failures.noneShown);
  }
  const isEmpty = saysNoResults();
  const sought = new Set(finds.filter((each) => each.isSought).map((each) => each.list));
  if (!isEmpty && judgements.length && !sought.size && !saysHowMany()) {
    throw new Error("SCC showed no judgement that was searched for.");
  }
  const isOnly = new Set(list.map((entry) => entry.list)).size === 1;
  const found = kept.filter((each) => sought.has(each.list) || (!isEmpty && (isOnly || !sought.size)));
  // Nobody looks at the list of a run.
  const narrowed = (options.autonomous ? keptFilters(options) : [])
    .map((name) => `SCC kept the filter ${name} from an earlier search: others may be missing.`);
  return {
    identity_version: 1,
    items: list.map(({ doi }) => ({ doi })),
    resultConsolidation: { matches: found.flatMap(({ match }) => match ?? []) },
    ...remarks([...narrowed, ...found.flatMap(({ warnings }) => warnings)]),
  };
}
