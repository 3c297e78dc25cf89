// The page on which words are searched for, and the search within its results.

import { wording } from "./wording.js";
import { failures, remarks } from "./answers.js";
import { until } from "./waiting.js";
import { acrossPages, isAt, leave, paths } from "./navigation.js";
import {
  around, awaitButton, buttonFor, choicesNamed, enter, fields, fieldsOfSearch, fill, groupOf, isOn, leaveUnasked,
  nameOf, near, ownOnes, turn,
} from "./controls.js";
import { renew, results } from "./results.js";
import { codeField, passwordField } from "./login-form.js";
import { enterYears, isForYear, takesYear, yearFields } from "./years.js";

/** The choices of how the words count, each by the name of its mode. Side by side, short names do. */
function modesOffered() {
  const listOf = (choice) => choice.closest("select") ?? choice.name ?? choice.parentElement;
  const all = [wording.modes, wording.shortModes].flatMap(Object.values).flatMap((name) => choicesNamed(name));
  const isOneOfSeveral = (choice) => all.some((other) => other !== choice && listOf(other) === listOf(choice));
  const offered = Object.keys(wording.modes).map((mode) => [mode, choicesNamed(wording.modes[mode])[0] ??
    choicesNamed(wording.shortModes[mode] ?? /^$/).find(isOneOfSeveral)]);
  return new Map(offered.filter(([, choice]) => choice));
}

/** Whether the words count as asked from now on. */
function chooseMode(mode) {
  const offered = modesOffered();
  if (offered.has(mode)) {
    turn(offered.get(mode));
  } else if (mode === "allWords") {
    // They do where nothing else is chosen.
    [...offered.values()].filter((each) => each.matches("[type=checkbox]")).forEach((each) => turn(each, false));
  } else {
    // A field alone takes operators, and a phrase in quotation marks.
    return !offered.size && mode !== "anyWords";
  }
  return true;
}

function wordsField() {
  if (!isAt(paths.search)) return null;
  const years = yearFields();
  const written = fieldsOfSearch().filter((field) => !field.matches("[type=password], [type=number], [readonly]") &&
    !years.includes(field) && !takesYear(field) && !isForYear(field));
  const isForFact = (field) => wording.facts.test(nameOf(field));
  // A quick search has no modes.
  const [mode] = modesOffered().values();
  const nearby = around(mode, (part) => written.some((field) => part.contains(field)));
  const hasWords = (part) => written.some((field) => part.contains(field) && !isForFact(field));
  const form = hasWords(nearby) ? nearby : mode?.closest("form") ?? nearby;
  const typed = written.filter((field) => form.contains(field));
  const inOrder = (some) => [...some.filter((field) => !isForFact(field)), ...some.filter(isForFact)];
  const named = inOrder(typed.filter((field) => wording.words.test(nameOf(field))));
  const own = ownOnes(typed);
  const sent = inOrder(own.filter((field) => buttonFor(field, wording.search)));
  return ownOnes(named)[0] ?? named[0] ?? sent[0] ?? own.find((field) => !isForFact(field));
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

/** Some sites search nowhere until they are told where. */
function searchEverywhere() {
  const [all] = choicesNamed(wording.everywhere).filter((choice) => choice.matches("[type=checkbox]"));
  const isOther = (choice) => choice !== all && choice.matches("[type=checkbox]");
  const group = all && around(all, (part) => choicesNamed(/./, part).some(isOther));
  if (all && !choicesNamed(/./, group).some(isOn)) turn(all);
}

/** Words between which only "AND" stands can be asked for as all words, where operators can't. */
function withoutOperators({ query, searchMode }) {
  const offered = modesOffered();
  const canBe = searchMode === "boolean" && offered.size && !offered.has("boolean") &&
    /^[^\s"()]+( AND [^\s"()]+)+$/.test(query);
  return canBe ? { query: query.replaceAll(" AND ", " "), searchMode: "allWords" } : { query, searchMode };
}

export async function runKeywordSearch({ request }) {
  const { includeSynonyms, yearFrom, yearTo, autonomous } = request;
  const field = await until(() => !passwordField() && !codeField() && wordsField(), 5, failures.searchPage);
  const { query, searchMode } = withoutOperators(request);
  const isQuoted = searchMode === "phrase" && !modesOffered().size;
  const missing = [];
  if (searchMode && !chooseMode(searchMode)) missing.push(`the search mode ${searchMode}`);
  // Without them a search finds less, but nothing wrong: no run has to end.
  const hasSet = typeof includeSynonyms !== "boolean" || setSynonyms(includeSynonyms);
  if (!hasSet && includeSynonyms && !autonomous) missing.push("synonyms");
  searchEverywhere();
  // A run reads only judgements of these years, whatever it finds.
  const refused = enterYears(yearFrom, yearTo);
  if (!autonomous) missing.push(...refused.map((year) => `the year ${year}`));
  fill(field, isQuoted ? `"${query.replaceAll('"', "")}"` : query);

  leaveUnasked(field);
  const button = await awaitButton(field, wording.search);
  const left = await leave(() => (button ? button.click() : enter(field)), () => isAt(paths.results), 30);
  if (!left) throw new Error(failures.results);
  return remarks(missing.map((option) => `SCC does not offer ${option}.`));
}

async function searchWithin(terms, pressed) {
  if (pressed.length || !(await results()).length) return {};
  const field = fields().find((each) => wording.within.test(`${nameOf(each)} ${groupOf(each)}`));
  const button = field && buttonFor(field, wording.sendWithin);
  if (!button) return remarks(["SCC does not offer a search within the results."]);
  fill(field, [terms].flat().join(" "));
  pressed.push(nameOf(button));
  await renew(() => button.click());
  return {};
}
export const searchWithinResults = ({ terms, pressed }) =>
  acrossPages((before) => searchWithin(terms, before), pressed);
