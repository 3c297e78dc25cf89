import { wording } from "./wording.js";
import { failures, remarks } from "./answers.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { isAt, leave, paths } from "./navigation.js";
import { tidy } from "./text.js";
import { around, buttonFor, choicesNamed, fields, fill, groupOf, nameOf, near, ownOnes, turn } from "./controls.js";
import { hasAnswered, renew, results, saysNoResults } from "./results.js";
import { codeField, passwordField } from "./sign-in.js";

/** The fields for a range of years, its first end before its second. */
function yearFields() {
  const isEnd = (field) => [wording.from, wording.to].some((end) => end.test(nameOf(field)));
  const ends = [...document.querySelectorAll("input:not([type=hidden], [type=radio], [type=checkbox]), select")]
    .filter((field) => wording.year.test(`${nameOf(field)} ${field.placeholder ?? ""} ${groupOf(field)}`) ||
      (isEnd(field) && near(field, wording.year, 300)));
  const named = (pattern) => ends.find((field) => pattern.test(nameOf(field)));
  return [named(wording.from) ?? ends[0], named(wording.to) ?? ends[1]];
}

/** Types a year, or picks it from a list. None means any. */
function enter(field, year = "") {
  if (!field) return false;
  if (!field.matches("select")) {
    fill(field, year);
    return field.value === String(year);
  }
  const option = [...field.options].find(({ text }) => (year ? tidy(text) === String(year) : !/\d/.test(text)));
  if (option) turn(option);
  return Boolean(option);
}

function wordsField() {
  if (!isAt(paths.search)) return null;
  const written = fields().filter((field) =>
    !field.matches("[type=password], [type=number]") && !wording.year.test(nameOf(field)));
  // A quick search has no modes.
  const [mode] = Object.values(wording.modes).flatMap((name) => choicesNamed(name));
  const form = around(mode, (part) => written.some((field) => part.contains(field)));
  const typed = written.filter((field) => form.contains(field));
  const meant = typed.filter((field) => wording.words.test(nameOf(field)));
  return ownOnes(meant)[0] ?? meant[0] ?? ownOnes(typed).find((field) => buttonFor(field, wording.search));
}

export async function runKeywordSearch({ request }) {
  const field = await until(() => !passwordField() && !codeField() && wordsField(), 5, failures.searchPage);
  const missing = [];
  const expect = (honoured, option) => { if (!honoured) missing.push(`SCC does not offer ${option}.`); };

  if (request.searchMode) {
    const [mode] = choicesNamed(wording.modes[request.searchMode] ?? /^$/);
    if (mode) turn(mode);
    expect(mode, `the search mode ${request.searchMode}`);
  }
  if (typeof request.includeSynonyms === "boolean") {
    const choices = choicesNamed(wording.synonyms);
    choices.forEach((choice) => turn(choice, request.includeSynonyms));
    expect(choices.length || !request.includeSynonyms, "synonyms");
  }
  const [first, last] = yearFields();
  for (const [end, year] of [[first, request.yearFrom], [last, request.yearTo]]) {
    if (year) expect(enter(end, year), `the year ${year}`);
    // That of an earlier search can still be there.
    else if (/\d{4}/.test(end?.selectedOptions?.[0].text ?? end?.value)) enter(end);
  }
  fill(field, request.query);

  const button = buttonFor(field, wording.search);
  if (!button) throw new Error(failures.searchPage);
  const left = await leave(() => button.click(), () => isAt(paths.results), 30);
  if (!left) throw new Error(failures.results);
  return remarks(missing);
}

export async function searchWithinResults({ terms }) {
  if (!(await results()).length) return {};
  const field = fields().find((each) => wording.within.test(`${nameOf(each)} ${groupOf(each)}`));
  const button = field && buttonFor(field, wording.sendWithin);
  if (!button) return remarks(["SCC does not offer a search within the results."]);
  fill(field, [terms].flat().join(" "));
  await renew(() => button.click());
  return {};
}

export async function findByCitation({ request: { citation, parsed } }) {
  const find = () => isAt(paths.findByCitation) && !passwordField() &&
    fields().find((field) => wording.citation.test(`${nameOf(field)} ${groupOf(field)}`));
  const field = await until(find, 5, failures.citationPage);
  fill(field, parsed?.citation || citation);
  const button = buttonFor(field, wording.search);
  if (!button) throw new Error(failures.citationButton);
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
