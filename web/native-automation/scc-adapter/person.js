// The person can use the page while the program works there.

import { until } from "./waiting.js";
import { CHOICES, PRESSED } from "./controls.js";

/** Whether a press there does something, unlike one on a text that is being read. */
const canBePressed = (element) =>
  Boolean(element.closest(`${PRESSED}, ${CHOICES}, label, select`)) || getComputedStyle(element).cursor === "pointer";

let pressedAt = -Infinity;
addEventListener("click", ({ isTrusted, target }) => {
  if (isTrusted && canBePressed(target)) pressedAt = performance.now();
}, true);

/** Gives what tells whether the person has pressed anything since now. */
export function watchPerson() {
  const start = performance.now();
  return () => pressedAt > start;
}

/** Waits until what the person has opened must have come: it would be taken for something else. */
export const untilAlone = () => until(() => performance.now() - pressedAt > 4000, 20);
