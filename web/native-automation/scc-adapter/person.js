// The person can use the page while the program works there.

import { until } from "./waiting.js";

let pressedAt = -Infinity;
addEventListener("click", ({ isTrusted }) => { if (isTrusted) pressedAt = performance.now(); }, true);

/** Gives what tells whether the person has pressed anything since now. */
export function watchPerson() {
  const start = performance.now();
  return () => pressedAt > start;
}

/** Waits until what the person has opened must have come: it would be taken for something else. */
export const untilAlone = () => until(() => performance.now() - pressedAt > 4000, 20);
