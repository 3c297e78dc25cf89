// The page that finds a judgement by its citation, which is typed whole or in parts.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { tidy } from "./text.js";
import {
  awaitButton, choiceName, choicesNamed, controlNamed, fields, fill, groupOf, nameOf, near, ownOnes, turn,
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
function choiceOfReport(report) {
  const namesOf = (choice) =>
    [`${choice.value ?? ""}`, choiceName(choice), ...choiceName(choice).split(/ [-–—] |[[\]]/)].map(citationKey);
  return choicesNamed(/./).find((choice) => namesOf(choice).includes(citationKey(report)));
}

/** Types a part, or picks it from a list. */
function enter(field, text) {
  const option = field.matches("select") && [...field.options].find((each) => tidy(each.text) === text || !text);
  option ? turn(option) : fill(field, text);
}

/** Fills in the parts of a citation where each has a field, and gives the last one. */
function fillParts(citation) {
  const { report, ...numbers } = partsOf(citation);
  const typed = ownOnes(fields());
  const named = (part, some) => some.find((field) => wording.parts[part].test(nameOf(field)));
  const volume = named("volume", typed);
  const ofForm = [...typed, ...document.querySelectorAll("select")]
    .filter((field) => !volume || field.form === volume.form);
  const places = Object.keys(numbers).map((part) => named(part, ofForm));
  const choice = choiceOfReport(report);
  const place = choice ?? named("report", typed);
  if (!place || !places.every(Boolean)) return null;
  choice ? turn(choice) : fill(place, report);
  Object.values(numbers).forEach((text, index) => enter(places[index], text));
  return places.at(-1);
}

const citationField = () => {
  const own = ownOnes(fields());
  return [...own, ...fields()].find((field) => wording.citation.test(`${nameOf(field)} ${groupOf(field)}`)) ??
    own.find((field) => near(field, wording.citation, 150));
};

export async function findByCitation({ request: { citation, parsed } }) {
  const text = parsed?.citation || citation;
  await until(() => isAt(paths.findByCitation) && !passwordField() && fields().length, 5, failures.citationPage);
  // "Search by: Citation"
  choicesNamed(wording.citation).slice(0, 1).forEach((choice) => turn(choice));
  const find = () => fillParts(text) ?? citationField();
  if (!find()) controlNamed(wording.citation)?.click();
  const field = await until(find, 4, failures.citationPage);
  if (citationField() === field) fill(field, text);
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
