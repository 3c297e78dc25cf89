// The page that finds a judgement by its citation, which is typed whole or in parts.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { shown, tidy } from "./text.js";
import {
  all, awaitButton, choiceName, choicesNamed, controlNamed, fields, fieldsOfSearch, fill, groupOf, nameOf, near,
  ownOnes, turn,
} from "./controls.js";
import { citationKey } from "./citations.js";
import { hasAnswered, saysNoResults } from "./results.js";
import { passwordField } from "./login-form.js";

/** The parts of a citation such as "(2019) 4 SCC 101". */
function partsOf(citation) {
  const year = /(1[89]|20)\d\d/.exec(citation)?.[0] ?? "";
  const numbers = citation.replace(year, " ").match(/\d+/g) ?? [];
  const report = tidy(citation.replace(/[([]?\d+[)\]]?/g, " "));
  return { year, volume: numbers.length > 1 ? numbers[0] : "", page: numbers.at(-1) ?? "", report };
}

/** The choice of a report, also from a list that names it as "SCC - Supreme Court Cases". */
function choiceOfReport(report, isMeant = () => true) {
  const namesOf = (choice) =>
    [`${choice.value ?? ""}`, choiceName(choice), ...choiceName(choice).split(/ [-–—] |[[\]]/)].map(citationKey);
  return choicesNamed(/./).find((choice) => isMeant(choice) && namesOf(choice).includes(citationKey(report)));
}

/** Chooses a report, also where its court has a list of its own, as "SCC OnLine" and "Del". */
async function chooseReport(report) {
  const words = report.split(" ");
  const begins = words.map((_, index) => words.slice(0, words.length - index).join(" "));
  const begin = begins.find((each) => choiceOfReport(each));
  if (!begin) return false;
  const choice = choiceOfReport(begin);
  turn(choice);
  const court = report.slice(begin.length + 1);
  const isInOtherList = (each) => each.matches("option") && each.closest("select") !== choice.closest("select") &&
    shown(each.closest("select"));
  const other = court && await until(() => choiceOfReport(court, isInOtherList), 1);
  if (other) turn(other);
  return !court || Boolean(other);
}

/** Types a part, or picks it from a list. */
function enter(field, text) {
  const option = field.matches("select") && [...field.options].find((each) => tidy(each.text) === text || !text);
  option ? turn(option) : fill(field, text);
}

const isPart = (part) => (field) => wording.parts[part].test(nameOf(field));
const isAnyPart = (field) => Object.keys(wording.parts).some((part) => isPart(part)(field));

const pageField = () => ownOnes(fields()).find(isPart("page"));

/** Fills in the parts of a citation where each has a field, and gives the last one. */
async function fillParts(citation) {
  const page = pageField();
  if (!page) return null;
  const { report, ...numbers } = partsOf(citation);
  const isChosen = await chooseReport(report);
  const ofForm = (some) => some.filter((field) => field.form === page.form);
  const typed = ofForm(ownOnes(fields()));
  const place = typed.find(isPart("report"));
  const places = [...typed, ...ofForm(all("select"))];
  const parts = Object.entries(numbers).map(([part, text]) => [places.find(isPart(part)), text]);
  if (!(isChosen || place) || parts.some(([field, text]) => text && !field)) return null;
  if (!isChosen) fill(place, report);
  for (const [field, text] of parts) if (field) enter(field, text);
  return page;
}

const citationField = () => {
  const typed = fieldsOfSearch();
  const own = ownOnes(typed);
  return [...own, ...typed].find((field) => wording.citation.test(`${nameOf(field)} ${groupOf(field)}`)) ??
    own.find((field) => near(field, wording.citation, 150) && !isAnyPart(field));
};

export async function findByCitation({ request: { citation, parsed } }) {
  const text = parsed?.citation || citation;
  await until(() => isAt(paths.findByCitation) && !passwordField() && fields().length, 5, failures.citationPage);
  // "Search by: Citation"
  choicesNamed(wording.citation).slice(0, 1).forEach((choice) => turn(choice));
  const isReady = () => pageField() ?? citationField();
  if (!isReady()) controlNamed(wording.byCitation)?.click();
  await until(isReady, 4, failures.citationPage);
  const field = await fillParts(text) ?? citationField();
  if (!field) throw new Error(failures.citationPage);
  if (field === citationField()) fill(field, text);
  const button = await awaitButton(field, wording.search, failures.citationButton);
  const saidNone = saysNoResults();
  const start = performance.now();
  // That there is nothing is also said by sites that still look.
  memory.awaitsAnswer = () => saidNone || !hasAnswered(start);
  button.click();
}

// A page that has come upon the search is itself the answer.
const saysNone = () => saysNoResults() && !memory.awaitsAnswer?.();
const ageOfNone = ageOf(saysNone);
/** Whether the site has nothing by the citation. */
export const hasNoCitation = () => ageOfNone() > 5000 && saysNone();
