import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { memory } from "./memory.js";
import { until } from "./waiting.js";
import { isAt, isLeaving, leadsTo, leave, paths, unlessLeft } from "./navigation.js";
import { isProse, linesIn, linesOf, pageLines, shown, textOf, tidy } from "./text.js";
import {
  all, around, choiceName, CHOICES, choicesNamed, controlNamed, follows, groupOf,
  isEnabled, isOn, loads, nameOf, near, ownOnes, PRESSED, turn,
} from "./controls.js";
import { citationKey, citationsIn, keysOf } from "./citations.js";
import { sameParties } from "./parties.js";
import { agrees, expectation } from "./identity.js";
import { entries } from "./entries.js";
import { hasOwnPage, openInWindow } from "./form-answers.js";
import { isFree } from "./prices.js";
import { awaitDocument } from "./judgement.js";
import { watchPerson } from "./person.js";
import { toolsPart } from "./pane.js";
import { hasNoCitation } from "./find-by-citation.js";

// What opens only the browser's own dialog
const PRINTS = "[onclick*='print()'], [href*='print()']";

/** Whether a tool is of another case: that of its row in the list, or the one named in its line, or else before it. */
function isOthers(tool) {
  const { title, citation } = memory.opened;
  if (!title) return false;
  const row = isAt(paths.results) && entries().find((each) => each.row.some((node) => node.contains(tool)))?.row;
  if (row) {
    const lines = linesIn(row).map(({ text }) => text);
    const cited = lines.flatMap(citationsIn).map(citationKey);
    // The same parties can have several judgements.
    const isCited = !citation || !cited.length || cited.includes(citationKey(citation));
    return !isCited || !lines.some((text) => wording.parties.test(text) && sameParties(text, title));
  }
  const named = linesOf(near(tool, wording.parties, 200) ?? tool).filter(({ text }) => wording.parties.test(text));
  const before = named.filter(({ start }) => follows(start, tool));
  const own = before.filter(({ block }) => block.contains(tool)).slice(-1);
  const [meant = []] = [own, before, named.length === 1 ? named : []].filter(({ length }) => length);
  return meant.length > 0 && !meant.some(({ text }) => sameParties(text, title));
}

/** Whether a tool sends something, such as a "PDF" that goes out by e-mail. */
const sends = (tool) => [nameOf(tool), textOf(tool), tool.title].some((name) => wording.extras.test(name));

const canPress = (tool) => isEnabled(tool) && !sends(tool) && !isOthers(tool) && isFree(tool);

/** A tool of the judgement on screen; elsewhere a "PDF" can be anything's. */
function toolNamed(patterns, isMeant = () => true, part = toolsPart()) {
  if (!part) return null;
  const known = all(PRESSED, part).map((tool) => ({ tool, name: nameOf(tool) }));
  const own = new Set(ownOnes(known.map(({ tool }) => tool)));
  // At the top of every page, "Download" can be the site's program.
  const atTop = known.filter(({ tool, name }) =>
    !own.has(tool) && [wording.saves[0], wording.tools].some((pattern) => pattern.test(name)));
  const tools = [...known.filter(({ tool }) => own.has(tool)), ...atTop];
  const canBe = (tool) => isMeant(tool) && !tool.matches(PRINTS) && canPress(tool);
  return patterns.map((pattern) => tools.find(({ tool, name }) => pattern.test(name) && canBe(tool))?.tool)
    .find(Boolean);
}

/** Chooses what has such a name in a part of the page that asks what to save. */
function choose(name, part) {
  const choice = choicesNamed(name, part).find((each) => each.matches("input, option"));
  if (choice) turn(choice);
}

/** Whether "E-mail" or the like is chosen among the ways to have a judgement. */
const isSent = (part) => ownOnes(choicesNamed(wording.extras, part))
  .some((each) => each.matches("option, [type=radio]") && isOn(each));

/** Chooses a PDF for this computer, and nothing that would be sent with it or in its place. */
function choosePdf(part) {
  choose(wording.saves[0], part);
  choose(wording.here, part);
  for (const way of [wording.saves[1], wording.save]) if (isSent(part)) choose(way, part);
  choicesNamed(wording.extras, part).filter((each) => each.matches("[type=checkbox]"))
    .forEach((each) => turn(each, false));
}

/** Presses a tool. Gives the link that would have led away from here. */
function press(tool) {
  let link = null;
  const stay = (event) => {
    const pressed = event.target.closest("a[href]:not([href^='javascript'])");
    if (event.defaultPrevented || !pressed) return;
    event.preventDefault();
    if (!pressed.matches("[href^='#']")) link = pressed;
  };
  addEventListener("click", stay);
  tool.click();
  removeEventListener("click", stay);
  return link;
}

/** Follows a link after the answer, which would be lost with the page. */
function follow(link) {
  const copy = link.cloneNode();
  copy.removeAttribute("onclick");
  setTimeout(() => copy.click());
}

/**
 * Presses a tool, and then what saves in what it opens in place: a menu, and a question at most. A page can also make
 * its tools anew with each press. Tells whether that leads to a PDF.
 */
async function pressThrough(tool, isMenu, most = 2) {
  const before = new Set(all("*"));
  const isDisturbed = watchPerson();
  const form = tool.form ?? tool.parentElement;
  choosePdf(form);
  if (isSent(form)) return false;
  const link = press(tool);
  if (link && !isMenu) follow(link);
  if (link) return !isMenu;
  const names = isMenu ? wording.saves : [...wording.saves, wording.saveThere];
  const find = () => toolNamed(names, (control) => !before.has(control), document.body);
  const isPreparing = () => pageLines().some(({ text }) => wording.preparing.test(text));
  const next = most && (await until(find, 0.5) ?? (isPreparing() && await until(find, 20)));
  // The person can have opened another judgement, or has to answer a question such as "Use 1 credit?".
  if (!next || isDisturbed() || !isFree(next)) return !isMenu || isLeaving();
  const opened = around(next, (part) => before.has(part.parentElement));
  choosePdf(opened);
  choose(wording.allPages, opened);
  return !isSent(opened) && pressThrough(next, false, most - 1);
}

/** Also in a bar at the top of the page, but not in the row of another result. */
const saveTool = () =>
  all(PRESSED).find((tool) => wording.saveDocument.test(nameOf(tool)) && canPress(tool)) ??
  toolNamed(wording.saves.slice(0, 2));

/** What saves in a format that is chosen beside it. Elsewhere "Save" can mean a list of the person's. */
function saveInFormat() {
  const saveIn = (part) => toolNamed([wording.saveThere], (tool) => part.contains(tool));
  const [format] = choicesNamed(wording.saves[0]);
  return format && saveIn(around(format, saveIn));
}

/** The only PDF file to which a judgement's page leads, whatever it is called, and even if that is folded away. */
function pdfFile() {
  const links = ownOnes([...document.querySelectorAll("a[href]")])
    .filter((link) => link.origin === location.origin && /\.pdf$/i.test(link.pathname))
    .filter((link) => !isOthers(link) && isFree(link));
  return isAt(paths.document) && new Set(links.map(({ href }) => href)).size === 1 ? links[0] : null;
}

/** What leads to the print view, whatever it is called. Its address can be noted for a script of the page. */
const printLink = () => all(PRESSED, toolsPart() ?? document.body)
  .find((tool) => leadsTo(tool, paths.print, tool.getAttributeNames()) && canPress(tool));

/** Presses the first of these that saves the judgement. Tells whether there is any. */
async function save() {
  for (const { find, isMenu } of [
    { find: saveTool },
    { find: saveInFormat },
    { find: pdfFile },
    { find: printLink },
    { find: () => toolNamed([wording.tools]), isMenu: true },
    { find: () => toolNamed(wording.saves) },
  ]) {
    const tool = find();
    if (tool && await pressThrough(tool, isMenu)) return true;
  }
  return false;
}

export async function triggerPdf(source) {
  memory.saving = null;  // That of the PDF before, where one page shows all.
  const expected = expectation(source);
  const isExpected = Boolean(expected.documentId || expected.citation);
  if (memory.opened.page && memory.opened.doi === expected.documentId) {
    open(memory.opened.page);
    return { openingViewer: true, verified: true, clicked: false };
  }
  const read = await awaitDocument();
  const verified = Boolean(read && isExpected && agrees(read, expected));
  if (isExpected && !verified) return { openingViewer: false, verified, clicked: false };
  if (read) memory.opened.title = read.title;
  if (hasOwnPage(memory.opened.part)) {
    openInWindow(memory.opened.open);
    return { openingViewer: true, verified, clicked: false };
  }

  const fullScreen = saveTool() ? null : controlNamed(wording.fullScreen);
  // Full screen can be a window of its own or this one.
  if (fullScreen) await leave(() => fullScreen.click(), saveTool, 1);
  if (fullScreen && !saveTool()) return { openingViewer: true, verified, clicked: false };
  const clicked = await unlessLeft(save);
  // A form has led to the print view, or to the file itself, and then this page stays.
  if (clicked === null) setTimeout(() => { memory.leftAt = -Infinity; }, 3000);
  return { openingViewer: false, verified, clicked: clicked ?? true };
}

/** The number of pages, which stands with the word "TruePrint" or else somewhere on the page, but in no sentence. */
function pagesTold() {
  const lines = pageLines().map(({ text }) => text)
    .filter((text) => wording.truePrint.test(text) || !isProse(text));
  const pagesIn = (text) => {
    const [, pages = ""] = wording.pages.map((pattern) => pattern.exec(text)).find(Boolean) ?? [];
    return Number(pages.replace(/,/g, ""));
  };
  const at = lines.findIndex((text) => wording.truePrint.test(text));
  return [...lines.slice(Math.max(at, 0), at + 4), ...lines].map(pagesIn).find((pages) => pages > 0);
}

/** What saves in a print view, the best first. Beside "Download", "Save" means a folder of the person's. */
const savesOf = (part) => [...wording.saves.slice(0, 2), wording.save]
  .flatMap((name) => all(PRESSED, part).filter((control) => name.test(nameOf(control))));

/** What goes on to a later step of a print view, where "Save" waits unseen. */
const nextStep = () => [...document.querySelectorAll(PRESSED)]
  .some((control) => !shown(control) && wording.save.test(tidy(control.textContent || control.value))) &&
  ownOnes(all(PRESSED)).find((control) => wording.nextStep.test(nameOf(control)) && !loads(control));

/** The choice of print or page range with the buttons that belong to it. */
function printForm() {
  const isRange = (choice) => wording.pageRange.test(`${choiceName(choice)} ${groupOf(choice)}`);
  const choice = choicesNamed(wording.truePrint)[0] ?? [...document.querySelectorAll(CHOICES)].find(isRange);
  const savesIn = (part) => savesOf(part).filter(isFree);
  const form = around(choice, (part) => savesIn(part).length);
  return { form, saves: choice ? savesIn(form) : ownOnes(savesIn(form)) };
}

/** Whether the print view says something of which this holds since the latest press for a PDF. */
const saysSince = ({ saidBefore }, lines, pattern) =>
  lines.some(({ text }) => pattern.test(text) && !saidBefore.includes(text));

/** How far the work of this page is. Once "Save" was pressed, the site can say that there will be no PDF. */
export function progress() {
  if (isAt(paths.findByCitation)) return { failed: hasNoCitation() };
  if (!isAt(paths.print)) return memory.progress;
  return { failed: Boolean(memory.saving?.saidBefore) && saysSince(memory.saving, pageLines(), wording.notSaved) };
}

/** Whether only the person can go on, as where somebody else has to allow it or would get a copy, too. */
const isForPerson = (control) => !isFree(control) || Boolean(near(control, wording.ofColleagues, 400));

/**
 * Presses what a print view has before "Save", such as "TruePrint", "Continue" and "Confirm", and then that. Nothing
 * has to say "Save". Notes whether the judgement is to be as it was printed, and tells its number of pages, if known.
 */
async function saveStepByStep(isChosen) {
  const { saving } = memory;
  // The program asks again until the PDF comes, and each press can have one more made. A page can have a button twice,
  // or make it anew.
  const isDone = (control) => {
    const same = saving.pressed.filter((each) => nameOf(each) === nameOf(control));
    return saving.known.has(control) ? saving.isSaved || same.length > 0 : same.some((each) => !each.isConnected);
  };
  const step = (pattern) => ownOnes(all(PRESSED)).find((control) => isEnabled(control) &&
    pattern.test(nameOf(control)) && !isDone(control) && !isForPerson(control));
  const save = () => printForm().saves.find((control) => isEnabled(control) && !isDone(control));
  // The best may wait until the site has counted the pages. What can be pressed meanwhile does something else.
  const start = performance.now();
  const isWaiting = () => performance.now() - start < 10_000 &&
    printForm().saves.slice(0, 1).some((each) => !isEnabled(each));
  const next = () => isAt(paths.print) && !isSent(document) && ((!isChosen && step(wording.choosesTruePrint)) ||
    (!isWaiting() && (save() || step(wording.goOn) || (nextStep() && step(wording.nextStep)))));
  const isFirst = !saving.pressed.length;
  let pages = await until(pagesTold, isChosen || saving.isAgreed ? 2 : 0);
  const first = await until(next, isFirst ? 20 : 0);
  const isSold = () => savesOf(document).some((each) => isEnabled(each) && !isFree(each));
  if (!first && isFirst) throw new Error(isSold() ? failures.soldPdf : failures.pageState);
  for (let button = first; button; button = await until(next, 5)) {
    saving.isSaved = button === save();
    saving.isAgreed ||= !saving.isSaved && Boolean(near(button, wording.truePrint, 600));
    pages ??= pagesTold();
    saving.pressed.push(button);
    saving.known = new Set(all(PRESSED));
    saving.saidBefore = pageLines().map(({ text }) => text);
    button.click();
    if (saving.isSaved) break;
  }
  return pages;
}

/** Asks the print view for the whole judgement as it was printed, and answers before its PDF comes. */
export async function confirmTruePrint(source) {
  memory.saving ??= { pressed: [], known: new Set() };
  const { saving } = memory;
  const choices = () => choicesNamed(wording.truePrint);
  const hasCome = () => saving.pressed.length || choices().length || savesOf(document).length ||
    controlNamed([wording.truePrint, wording.goOn]) || nextStep();
  await until(() => isAt(paths.print) && hasCome(), 20, failures.pageState);

  const named = pageLines().flatMap(({ text }) => citationsIn(text)).map(citationKey);
  const keys = keysOf(expectation(source).citation);
  const isNamed = (key) => named.some((each) => `${each} `.startsWith(`${key} `));
  if (named.length && keys.length && !keys.some(isNamed)) return { confirmed: false };

  const [whole] = [printForm().form, document].flatMap((part) => ownOnes(choicesNamed(wording.allPages, part)));
  if (whole) turn(whole);
  choosePdf(document);
  choices().forEach((choice) => turn(choice));
  const isChosen = choices().some(isOn);
  const pages = await saveStepByStep(isChosen);
  // Else the question comes once "Save" was pressed. Others can come, too, such as whether colleagues want a copy.
  const isAsked = (part) => Boolean(part) && saysSince(saving, linesOf(part), wording.truePrint);
  const answer = () => ownOnes(all(PRESSED)).filter(isEnabled).find((control) => !saving.known.has(control) &&
    wording.confirm.test(nameOf(control)) && !isForPerson(control) && isAsked(near(control, wording.truePrint, 600)));
  const agree = isChosen || saving.isAgreed ? null : await until(answer, 3);
  const told = pages ?? pagesTold();
  agree?.click();
  saving.isAgreed ||= isChosen || Boolean(agree);
  return { confirmed: saving.isAgreed, ...(told ? { pages: told } : {}) };
}
