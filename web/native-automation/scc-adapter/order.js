// The order of the results.

import { wording } from "./wording.js";
import { remarks } from "./answers.js";
import { until, untilChanged } from "./waiting.js";
import { acrossPages } from "./navigation.js";
import {
  around, choiceName, CHOICES, controlNamed, groupOf, isOn, leadsAway, nameOf, near, PRESSED, turn,
} from "./controls.js";
import { isInEntry } from "./entries.js";
import { renew, results } from "./results.js";
import { COUNTED } from "./filters.js";
import { apply, applyFor } from "./narrowing.js";

const speaksOfSorting = (choice) => {
  const list = choice.closest("select, fieldset, [role=group], [role=radiogroup], [role=listbox], [role=menu]");
  return wording.sort.test(list ? nameOf(list) : "") || wording.sort.test(groupOf(choice)) ||
    near(list ?? choice, wording.sort, 300);
};

/** What opens a menu of orders. */
function menuOpener() {
  const control = controlNamed(wording.sort);
  return control && !leadsAway(control) ? control : null;
}

/** The smallest part of the page that has such a button and another control. */
function sortMenu() {
  const opener = menuOpener();
  return opener && around(opener, (part) => part.querySelectorAll(`${CHOICES}, ${PRESSED}`).length > 1);
}

/** Whatever names an order or a direction where the page speaks of sorting. */
export const sortChoices = untilChanged(() => {
  const menu = sortMenu();
  const names = [...Object.values(wording.orders), ...Object.values(wording.directions)];
  return [...document.querySelectorAll(`${CHOICES}, ${PRESSED}`)].filter((choice) => {
    const name = choiceName(choice);
    return names.some((each) => each.test(name)) && !COUNTED.test(name) && !isInEntry(choice) && !leadsAway(choice) &&
      (menu?.contains(choice) || speaksOfSorting(choice));
  });
});

const OPPOSITES = {
  Asc: "Desc", Desc: "Asc", Oldest: "Latest", Latest: "Oldest", Smallest: "Largest", Largest: "Smallest",
};

async function sort(sortOrder, pressed) {
  if (!(await results()).length) return {};
  const [, subject, direction] = /^(.*?)(Asc|Desc|Oldest|Latest|Smallest|Largest)?$/.exec(sortOrder);
  const order = wording.orders[subject];
  const find = (...patterns) =>
    sortChoices().find((choice) => patterns.every((pattern) => pattern?.test(choiceName(choice))));
  const press = async (choice) => {
    pressed.push(choiceName(choice));
    // Nothing happens where the results have that order already, or where a list has a button of its own.
    const isListed = await renew(() => (choice.matches(CHOICES) ? turn(choice) : choice.click()), 5);
    const button = !isListed && applyFor(choice);
    if (button) await renew(() => apply(button), 5);
  };
  const pick = async (choice) => {
    if (choice && !isOn(choice) && !pressed.includes(choiceName(choice))) await press(choice);
    return Boolean(choice);
  };
  /** The direction can be a choice of its own, or a button that names the present one and turns it around. */
  const pickDirection = async () => {
    const others = Object.values(wording.orders).filter((each) => each !== order);
    const named = (pattern) => sortChoices().find((choice) =>
      pattern?.test(choiceName(choice)) && !others.some((each) => each.test(choiceName(choice))));
    const wanted = () => named(wording.directions[direction]);
    const other = named(wording.directions[OPPOSITES[direction]]);
    if (wanted() && other) return pick(wanted());
    if (other) await press(other);
    return Boolean(wanted());
  };

  // The choices can be in a menu that is made when it opens. What is called so can also send a form.
  const opener = find(order) || pressed.length ? null : menuOpener();
  if (opener) {
    pressed.push(nameOf(opener));
    opener.click();
  }
  await until(() => find(order), 2);
  const exact = direction ? find(order, wording.directions[direction]) : find(order);
  const done = exact ? await pick(exact) : (await pick(find(order))) && (await pickDirection());
  // A site that knows no other order says nothing of relevance.
  const isHonoured = done || (subject === "relevance" && !find(order));
  return remarks(isHonoured ? [] : [`SCC does not offer the order ${sortOrder}.`]);
}

export const applySort = ({ sortOrder, pressed }) => acrossPages((before) => sort(sortOrder, before), pressed);
