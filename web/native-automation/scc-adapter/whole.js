// Reads the whole of a judgement on screen, whose text can come page by page or as one scrolls.

import { wording } from "./wording.js";
import { memory } from "./memory.js";
import { ageOf, until } from "./waiting.js";
import { linesOf, shown, textOf } from "./text.js";
import { all, controlNamed, loads, nameOf, PRESSED } from "./controls.js";
import { withoutCitations } from "./citations.js";
import { isBusy, moment } from "./loading.js";
import { openDocument } from "./judgement.js";
import { readDocument } from "./document.js";
import { readingPane, toolsPart } from "./pane.js";
import { isFree, lineAbove } from "./prices.js";

/** Whether a control stands right below a judgement that goes on there. Further down, it can be another case's. */
function isAtEnd(control) {
  const last = openDocument()?.paragraphs.findLast(({ kind }) => kind === "judgment");
  const end = lineAbove(control).replace(textOf(control), "").trim().slice(-30);
  return Boolean(end) && Boolean(last?.text.endsWith(end));
}

/** Unfolds the rest of the judgement on screen, or goes to the end of what has come of it. */
function readOn() {
  const leadsOn = (control) => [wording.fullText, wording.rest].some((name) => name.test(nameOf(control)));
  all(PRESSED, readingPane()).filter((control) => leadsOn(control) && !loads(control))
    .find((control) => isFree(control) && isAtEnd(control))?.click();
  for (let box = linesOf(readingPane()).at(-1)?.block; box; box = box.parentElement) {
    box.scrollTop = box.scrollHeight;
    // Nothing tells of it by itself while the window is closed.
    box.dispatchEvent(new Event("scroll"));
  }
}

/** A copy of what is seen of a part of the page. */
function copyOf(part) {
  const copy = part.cloneNode(true);
  const copied = [...copy.querySelectorAll("*")];
  for (const [place, each] of part.querySelectorAll("*").entries()) if (!shown(each)) copied[place].remove();
  return copy;
}

const textHere = () => (readingPane() ? textOf(readingPane()) : "");

/** Does something after which the judgement on screen may go on, and tells whether it does. */
async function goesOn(act, seconds, isMore) {
  const before = textHere();
  if (!before) return false;
  const hasCome = () => isMore(before);
  act();
  if (!await until(hasCome, seconds) && !(isBusy() && await until(hasCome, 10))) return false;
  const age = ageOf(textHere);
  await until(() => age() > moment(), 10);
  return textHere() !== "";
}

/**
 * The judgement on screen with all that is still to come of it, until `isOver`. What comes as one scrolls takes about as
 * long as what came first: so many `seconds`.
 */
export async function readWhole(isOver, seconds) {
  const end = performance.now() + 60_000;
  const isInTime = () => performance.now() < end;
  let read = openDocument();
  const patience = Math.min(Math.max(1, 3 * seconds), 5);
  while (isInTime() && await goesOn(readOn, patience, (before) => textHere().length > before.length + 30)) {
    if (isOver()) return read;
    read = openDocument();
  }
  // The person can have closed it.
  if (!textHere()) return null;
  const pages = [copyOf(readingPane())];
  // Where the list has pages, too, only what stands in the judgement itself is sure to turn its own.
  const next = () => {
    const part = memory.listHasPages ? readingPane() : toolsPart();
    const control = part && controlNamed(wording.nextPage, part);
    return control && isFree(control) && control;
  };
  while (next() && isInTime() && await goesOn(() => next().click(), 5, (before) => textHere() !== before) && !isOver()) {
    pages.push(copyOf(readingPane()));
  }
  if (pages.length === 1) return read;
  // The name of the case can stand above each page.
  const isHead = ({ text }) => text.includes(read.title) && !withoutCitations(text.replace(read.title, "")).trim();
  const whole = document.createElement("div");
  whole.append(...pages);
  return { ...read, paragraphs: readDocument(whole).paragraphs.filter((each) => !isHead(each)) };
}
