import { wording } from "./wording.js";
import { failures, remarks } from "./answers.js";
import { until } from "./waiting.js";
import { isAt, leave, paths } from "./navigation.js";
import { tidy } from "./text.js";
import { around, buttonFor, choiceName, choicesNamed, fields, fill, groupOf, nameOf, near, ownOnes, turn } from "./controls.js";
import { renew, results } from "./results.js";
import { codeField, passwordField } from "./login-form.js";

/** Whether a field takes a year: a list of them, or a box for four digits. */
const takesYear = (field) => field.matches("select")
  ? [...field.options].filter(({ text }) => /^(19|20)\d\d$/.test(tidy(text))).length > 4
  : field.size === 4 || field.maxLength === 4;

/** The fields for a range of years, its first end before its second. */
function yearFields() {
  const isEnd = (field) => [wording.from, wording.to].some((end) => end.test(nameOf(field)));
  const ends = [...document.querySelectorAll("input:not([type=hidden], [type=radio], [type=checkbox]), select")]
    .filter((field) => wording.year.test(`${nameOf(field)} ${field.placeholder ?? ""} ${groupOf(field)}`) ||
      (takesYear(field) && (field.matches("select") || isEnd(field))) || (isEnd(field) && near(field, wording.year, 300)));
  const named = (pattern) => ends.find((field) => pattern.test(nameOf(field)));
  return [named(wording.from) ?? ends[0], named(wording.to) ?? ends[1]];
}

/** A year as a field wants it: some take a day or a month. */
function asWanted(field, year, isLast) {
  const day = isLast ? { dd: "31", mm: "12" } : { dd: "01", mm: "01" };
  if (field.type === "date") return `${year}-${day.mm}-${day.dd}`;
  if (field.type === "month") return `${year}-${day.mm}`;
  const [form] = /\b(dd|mm|yyyy)([./-])(dd|mm)\2(dd|yyyy)\b/i.exec(`${field.placeholder} ${field.title} ${nameOf(field)} ${textAfter(field)}`) ?? [];
  return form ? form.toLowerCase().replace("yyyy", year).replace("dd", day.dd).replace("mm", day.mm) : String(year);
}
const textAfter = (field) => tidy(field.nextSibling?.textContent ?? "");

/** Types a year, or picks it from a list. None means any. */
function enter(field, year = "", isLast = false) {
  if (!field) return false;
  if (!field.matches("select")) {
    const text = year && asWanted(field, year, isLast);
    fill(field, text);
    return field.value === text;
  }
  const option = [...field.options].find(({ text }) => (year ? tidy(text) === String(year) : !/\d/.test(text)));
  if (option) turn(option);
  return Boolean(option);
}

/** The choice of how words count. Side by side, short names do. */
function modeNamed(mode) {
  if (!wording.modes[mode]) return null;
  const [named] = choicesNamed(wording.modes[mode]);
  if (named) return named;
  const groupIn = (choice) => choice.closest("select") ?? choice.name ?? choice.parentElement;
  const isMode = (choice) => Object.values(wording.shortModes).filter((name) => name.test(choiceName(choice))).length;
  const choices = choicesNamed(/./).filter(isMode);
  return choices.find((choice) => wording.shortModes[mode].test(choiceName(choice)) &&
    choices.some((other) => other !== choice && groupIn(other) === groupIn(choice)));
}

function wordsField() {
  if (!isAt(paths.search)) return null;
  const years = yearFields();
  const written = fields().filter((field) =>
    !field.matches("[type=password], [type=number]") && !wording.year.test(nameOf(field)) && !years.includes(field));
  // A quick search has no modes.
  const [mode] = Object.keys(wording.modes).map(modeNamed).filter(Boolean);
  const form = around(mode, (part) => written.some((field) => part.contains(field)));
  const typed = written.filter((field) => form.contains(field));
  const isOther = (field) => wording.facts.test(nameOf(field));
  const meant = typed.filter((field) => wording.words.test(nameOf(field))).sort((one, other) => isOther(one) - isOther(other));
  const others = ownOnes(typed).filter((field) => buttonFor(field, wording.search));
  return ownOnes(meant)[0] ?? meant[0] ?? others.find((field) => !isOther(field)) ?? others[0];
}

/** Switches synonyms on or off, also by "Yes" and "No" beside the word. */
function setSynonyms(on) {
  const choices = choicesNamed(wording.synonyms);
  choices.forEach((choice) => turn(choice, on));
  const answer = choices.length ? null : choicesNamed(on ? /^(yes|on)$/i : /^(no|off)$/i)
    .find((choice) => near(choice.closest("select")?.parentElement ?? choice, wording.synonyms, 100));
  if (answer) turn(answer);
  return Boolean(choices.length || answer);
}

export async function runKeywordSearch({ request }) {
  const field = await until(() => !passwordField() && !codeField() && wordsField(), 5, failures.searchPage);
  const missing = [];
  const expect = (honoured, option) => { if (!honoured) missing.push(`SCC does not offer ${option}.`); };

  const mode = modeNamed(request.searchMode);
  const modes = Object.keys(wording.modes).map(modeNamed).filter(Boolean);
  if (mode) turn(mode);
  // Where nothing else is chosen, all words count.
  else if (request.searchMode === "allWords") modes.filter((each) => each.matches("[type=checkbox]")).forEach((each) => turn(each, false));
  else if (request.searchMode && (modes.length || request.searchMode === "anyWords")) expect(false, `the search mode ${request.searchMode}`);
  if (typeof request.includeSynonyms === "boolean") {
    const isSet = setSynonyms(request.includeSynonyms);
    // Without them a search finds less, but nothing wrong: no run has to end.
    expect(isSet || !request.includeSynonyms || request.autonomous, "synonyms");
  }
  const [first, last] = yearFields();
  for (const [end, year] of [[first, request.yearFrom], [last, request.yearTo]]) {
    if (year) expect(enter(end, year, end === last), `the year ${year}`);
    // That of an earlier search can still be there.
    else if (/\d{4}/.test(end?.selectedOptions?.[0].text ?? end?.value)) enter(end);
  }
  // A box alone looks for all words, and in quotation marks for a phrase.
  fill(field, request.searchMode === "phrase" && !modes.length ? `"${request.query.replaceAll('"', "")}"` : request.query);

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
