// Whether a page still loads, as far as it says so.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { ageOf, until } from "./waiting.js";
import { linesOf, pageLines } from "./text.js";
import { all } from "./controls.js";

export function isBusy(body = document.body) {
  const lines = body === document.body ? pageLines() : linesOf(body);
  return all("[aria-busy=true], [role=progressbar], progress", body).length > 0 ||
    lines.some(({ text }) => text.length < 60 && wording.busy.test(text));
}

// How many milliseconds the next part of a judgement can take, where a busy site sends it in parts.
export const PART = 4000;

// What still loads after so many milliseconds without a change may load for ever, as filters do without results.
export const moment = () => (isBusy() ? 1500 : 300);

/** Waits until what is read from the page has stayed the same for a moment. */
export async function settle(read) {
  const age = ageOf(read);
  await until(() => age() > moment(), 30, failures.results);
}
