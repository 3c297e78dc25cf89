import { memory } from "./memory.js";
import { until } from "./waiting.js";

export const paths = {
  search: "/Members/Search.aspx",
  results: "/Members/SearchResult.aspx",
  findByCitation: "/Members/FindByCitation.aspx",
  document: "/Members/NoteView.aspx",
  print: "/Members/Print.aspx",
};
export const isAt = (path) => location.pathname === path;

/** Whether a control leads to such a page, whatever it is called: by its address, or by that which its script opens. */
export const leadsTo = (control, path, attributes = ["href", "onclick"]) => control.pathname === path ||
  attributes.some((name) => control.getAttribute(name)?.includes(path.slice(path.lastIndexOf("/") + 1)));

// A load that has stood still for a minute is over, and the page stays.
export const isLeaving = () => performance.now() - memory.leftAt < 60_000;

/**
 * Presses what leads to another page. Ends while this one still lives, which from then on has no state to tell, or
 * once `answered` sees that the site has answered in place. False when neither happens in time.
 */
export const leave = (press, answered, seconds) => new Promise((done) => {
  const leaving = (event) => {
    if (!event.isTrusted) return;
    memory.leftAt = performance.now();
    done(true);
  };
  addEventListener("beforeunload", leaving);
  addEventListener("pageshow", () => { memory.leftAt = -Infinity; }, { once: true });
  press();
  until(answered, seconds).then((found) => {
    removeEventListener("beforeunload", leaving);
    done(Boolean(found));
  });
});

/** What something answers, or nothing if that leads to another page. */
export async function unlessLeft(act) {
  let isDone = false;
  const end = () => { isDone = true; };
  const answer = act();
  answer.then(end, end);
  await leave(() => {}, () => isDone, 600);
  return isDone ? answer : null;
}

/**
 * Some sites load the page anew with each choice. Then the answer is what was pressed until then, and the program asks
 * again on the next page.
 */
export async function acrossPages(act, pressed) {
  if (!pressed) return act([]);
  if (isLeaving()) return { pressed };
  return await unlessLeft(() => act(pressed)) ?? { pressed };
}
