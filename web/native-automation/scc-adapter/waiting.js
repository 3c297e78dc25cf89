export const pause = (milliseconds) => new Promise((done) => setTimeout(done, milliseconds));

/** What `look` finds, as soon as it finds something. After so many seconds it fails, or without a text gives up. */
export async function until(look, seconds, failure) {
  const end = performance.now() + seconds * 1000;
  for (;;) {
    const start = performance.now();
    const found = look();
    if (found) return found;
    const now = performance.now();
    if (now >= end && failure) throw new Error(failure);
    if (now >= end) return null;
    // Whoever only waits leaves the computer to the page.
    await pause(Math.max(50, 3 * (now - start)));
  }
}

/** Reads the page anew only when it has changed: a list of hundreds takes its time. */
export function untilChanged(read) {
  let known = null;
  const observer = new MutationObserver(() => { known = null; });
  return () => {
    if (observer.takeRecords().length) known = null;
    observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
    known ??= read();
    return known;
  };
}

/** Tells for how many milliseconds what is read from the page has been the same, as far as anybody has looked. */
export function ageOf(read) {
  let last;
  let since;
  return () => {
    const now = read();
    if (now !== last || since === undefined) [last, since] = [now, performance.now()];
    return performance.now() - since;
  };
}
