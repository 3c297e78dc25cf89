export const pause = (milliseconds) => new Promise((done) => setTimeout(done, milliseconds));

/** What `look` finds, as soon as it finds something. After so many seconds it fails, or without a text gives up. */
export async function until(look, seconds, failure) {
  for (const end = performance.now() + seconds * 1000; ; await pause(50)) {
    const found = look();
    if (found) return found;
    if (performance.now() < end) continue;
    if (failure) throw new Error(failure);
    return null;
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
