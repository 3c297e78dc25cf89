// The person can use the page while the program works there.

let pressedAt = -Infinity;
addEventListener("click", ({ isTrusted }) => { if (isTrusted) pressedAt = performance.now(); }, true);

/** Gives what tells whether the person has pressed anything since now. */
export function watchPerson() {
  const start = performance.now();
  return () => pressedAt > start;
}
