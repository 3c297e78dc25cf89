// The order of the results.

import { wording } from "./wording.js";
import { remarks } from "./answers.js";
import { until, untilChanged } from "./waiting.js";
import { choiceName, CHOICES, controlNamed, groupOf, isOn, nameOf, near, PRESSED, turn } from "./controls.js";
import { isInEntry } from "./entries.js";
import { renew, results } from "./results.js";
import { COUNTED } from "./filters.js";

const speaksOfSorting = (choice) => {
  const list = choice.closest("select, fieldset, [role=group], [role=radiogroup], [role=listbox], [role=menu]");
  return wording.sort.test(list ? nameOf(list) : "") || wording.sort.test(groupOf(choice)) ||
    near(list ?? choice, wording.sort, 300);
};

/** Whatever names an order or a direction where the page speaks of sorting. */
export const sortChoices = untilChanged(() => {
  const names = [...Object.values(wording.orders), ...Object.values(wording.directions)];
  return [...document.querySelectorAll(`${CHOICES}, ${PRESSED}`)].filter((choice) => {
    const name = choiceName(choice);
    return names.some((each) => each.test(name)) && !COUNTED.test(name) && !isInEntry(choice) &&
      speaksOfSorting(choice);
  });
});

const OPPOSITES = {
  Asc: "Desc", Desc: "Asc", Oldest: "Latest", Latest: "Oldest", Smallest: "Largest", Largest: "Smallest",
};

export async function applySort({ sortOrder }) {
  if (!(await results()).length) return {};
  const [, subject, direction] = /^(.*?)(Asc|Desc|Oldest|Latest|Smallest|Largest)?$/.exec(sortOrder);
  // Nothing happens where the results have that order already.
  const press = (choice) => renew(() => (choice.matches(CHOICES) ? turn(choice) : choice.click()), true);
  const find = (...patterns) =>
    sortChoices().find((choice) => patterns.every((pattern) => pattern?.test(choiceName(choice))));
  const pick = async (choice) => {
    if (choice && !isOn(choice)) await press(choice);
    return Boolean(choice);
  };
  /** The direction can be a choice of its own, or a button that names the present one and turns it around. */
  const pickDirection = async () => {
    const wanted = () => find(wording.directions[direction]);
    const other = find(wording.directions[OPPOSITES[direction]]);
    if (wanted() && other) return pick(wanted());
    if (other) await press(other);
    return Boolean(wanted());
  };

  // The choices can be in a menu that is made when it opens.
  const order = wording.orders[subject];
  if (!find(order)) controlNamed(wording.sort)?.click();
  await until(() => find(order), 2);
  const exact = direction ? find(order, wording.directions[direction]) : find(order);
  const done = exact ? await pick(exact) : (await pick(find(order))) && (await pickDirection());
  // A site that knows no other order says nothing of relevance.
  return remarks(done || (subject === "relevance" && !find(order)) ? [] : [`SCC does not offer the order ${sortOrder}.`]);
}
