// The page that finds a judgement by its citation, which is typed whole or in parts.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { isAt, paths } from "./navigation.js";
import { tidy } from "./text.js";
import {
  buttonFor, choiceName, choicesNamed, controlNamed, fields, fill, groupOf, nameOf, near, ownOnes, turn,
} from "./controls.js";
import { citationKey } from "./citations.js";
import { hasAnswered, saysNoResults } from "./results.js";
import { passwordField } from "./login-form.js";

/** Year, volume, page and report of a citation such as "(2019) 4 SCC 101". */
function partsOf(citation) {
  const year = /(1[89]|20)\d\d/.exec(citation)?.[0] ?? "";
  const numbers = citation.replace(year, " ").match(/\d+/g) ?? [];
  return { year, volume: numbers.length > 1 ? numbers[0] : "", page: numbers.at(-1) ?? "",
    report: tidy(citation.replace(/[([]?\d+[)\]]?/g, " ")) };
}

/** The names under which a list can have a report, as in "SCC - Supreme Court Cases". */
const namesIn = (choice) => [choice.value, choiceName(choice), ...choiceName(choice).split(/ [-–—] |[[\]]/)]
  .filter((name) => typeof name === "string").map(citationKey);

/** Fills the boxes for the parts of a citation. Whether all are there. */
function fillParts(citation) {
  const parts = partsOf(citation);
  const typed = ownOnes(fields());
  const volume = typed.find((field) => wording.parts.volume.test(nameOf(field)));
  const all = [...typed, ...document.querySelectorAll("select")];
  const boxes = ["year", "volume", "page"].map((part) => [parts[part], all.find((field) =>
    wording.parts[part].test(nameOf(field)) && (!volume || field.form === volume.form))]);
  const report = choicesNamed(/./).find((choice) => namesIn(choice).includes(citationKey(parts.report)));
  const box = report ? null : typed.find((field) => wording.parts.report.test(nameOf(field)));
  if (boxes.some(([, field]) => !field) || !(report ?? box)) return null;
  report ? turn(report) : fill(box, parts.report);
  for (const [text, field] of boxes) {
    const option = field.matches("select") && [...field.options].find((each) => tidy(each.text) === text || !text);
    option ? turn(option) : fill(field, text);
  }
  return boxes.at(-1)[1];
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
  const button = await until(() => buttonFor(field, wording.search), 1, failures.citationButton);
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
