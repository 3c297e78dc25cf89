// Finds buttons, fields and choices as a person does, and uses them.

import { wording } from "./wording.js";
import { until } from "./waiting.js";
import { inOneScript, isElement, shown, textOf, tidy } from "./text.js";

/** What a control is called, for those who see it and those who hear it. */
export function nameOf(element) {
  const isField = element.matches("input, select, textarea");
  const label = element.getAttribute("aria-labelledby");
  const spoken = label && label.split(/\s+/).map((id) => element.ownerDocument.getElementById(id)).filter(Boolean);
  const written = () => {
    if (!isField) return textOf(element);
    if (element.matches("[type=submit], [type=button]")) return element.value || "Submit";
    return [...(element.labels ?? [])].map(textOf).join(" ");
  };
  const name = spoken?.map(textOf).join(" ") || element.getAttribute("aria-label") || written() ||
    element.placeholder || element.alt || element.title || element.querySelector("img")?.alt ||
    (isField ? textBeside(element) : "");
  return inOneScript(tidy(name)).replace(wording.opensWindow, "");
}

/** What belongs to a field that has no label of its own: behind a box to tick, before any other. */
const textBeside = (field) =>
  (field.matches("[type=radio], [type=checkbox]") && textBehind(field)) || textBefore(field);

/** The words right behind a field, up to the next one. In a table they can have a cell of their own. */
function textBehind(field) {
  const isField = (node) => node.localName === "input" || node.querySelector?.("input");
  for (let next = field.nextSibling; next && !isField(next); next = next.nextSibling) {
    const text = tidy(next.textContent);
    if (text) return text;
  }
  const cell = field.closest("td");
  return cell && !tidy(cell.textContent) ? tidy(cell.nextElementSibling?.textContent ?? "") : "";
}

/** The words just before a field that has no label of its own, as in the cell to its left. */
function textBefore(field) {
  for (let around = field, steps = 0; around && steps < 3; around = around.parentElement, ++steps) {
    for (let before = around.previousSibling; before; before = before.previousSibling) {
      const text = before.nodeType === Node.ELEMENT_NODE ? textOf(before) : tidy(before.data ?? "");
      if (text) return text;
    }
  }
  return "";
}

export const groupOf = (field) => {
  const group = field.closest("fieldset, [role=group]");
  return group ? tidy(group.querySelector("legend")?.textContent ?? group.getAttribute("aria-label") ?? "") : "";
};

/** The closest surroundings of an element that say something, as long as a person takes both in at one glance. */
export function near(element, pattern, most = 1500) {
  for (let around = element; around && around !== document.documentElement; around = around.parentElement) {
    const text = around.textContent.length < 20_000 ? textOf(around) : null;
    if (text === null || text.length > most) return null;
    if (pattern.test(text)) return around;
  }
  return null;
}

/** The smallest part of the page around an element that has what is sought; without an element the whole page. */
export function around(element, has) {
  let part = element;
  while (part && !has(part)) part = part.parentElement;
  return part ?? document;
}

// A judgement can have a header of its own.
const TOP = "header:not(:is(article, aside, main, section) *), nav, [role=banner], [role=navigation]";
/** Without what stands at the top of every page, such as a quick search or a newsletter. */
export const ownOnes = (elements) => elements.filter((element) => !element.closest(TOP));

export const all = (selector, root = document) => [...root.querySelectorAll(selector)].filter(shown);
export const PRESSED = "button, a, summary, input[type=submit], input[type=button], input[type=image], " +
  "[role=button], [role=link], [role=tab], [role=menuitem], [onclick]";
export const isEnabled = (control) => !control.disabled && control.getAttribute("aria-disabled") !== "true";

/** Whether a text or an element belongs to another control. */
export function isInOther(node, control) {
  const other = (isElement(node) ? node : node.parentElement).closest(PRESSED);
  return Boolean(other) && !other.contains(control) && !control.contains(other);
}

/** The first control with such a name; of several patterns, the earlier counts more. */
export function controlNamed(patterns, root = document) {
  const controls = all(PRESSED, root).filter(isEnabled).map((control) => [control, nameOf(control)]);
  for (const pattern of [patterns].flat()) {
    const found = controls.find(([, name]) => pattern.test(name));
    if (found) return found[0];
  }
  return null;
}

export const follows = (one, other) =>
  Boolean(one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);

/** Whether a link loads an address, perhaps that of the same page in another order. */
export const loads = (control) =>
  control.matches("a[href]:not([href^='#'], [onclick])") && /^http/.test(control.protocol);

/** Whether a link leads to another page. */
export const leadsAway = (control) => loads(control) && control.pathname !== location.pathname;

/** The nearest control below a field of which this holds, at most in its form. */
export function controlBelow(field, holds, root = field.form) {
  const controls = all(PRESSED).filter((control) => follows(field, control));
  for (let part = field.parentElement; part; part = part === root ? null : part.parentElement) {
    const found = controls.find((control) => part.contains(control) && holds(control, nameOf(control)));
    if (found) return found;
  }
  return null;
}

const SENDS = "button:not([type=button], [type=reset]), input[type=submit], input[type=image]";

/** What sends a field: rather what says so than any other button, and rather below the field than above it. */
export function buttonFor(field, pattern) {
  const canSend = (control, name) =>
    !control.matches(WRITTEN) && !wording.leavesUnsent.test(name) && !leadsAway(control);
  const says = (control, name) => pattern.test(name) && canSend(control, name);
  const sends = (control, name) => control.matches(SENDS) && canSend(control, name);
  const inForm = () => all(PRESSED, field.form ?? document).find((control) => says(control, nameOf(control)));
  // A picture says nothing. What says something else does something else.
  const isPicture = (control, name) => !/\p{L}/u.test(name) && canSend(control, name);
  return controlBelow(field, says) ?? controlBelow(field, sends) ?? (field.form && inForm()) ??
    controlBelow(field, isPicture) ?? controlBelow(field, says, null) ?? inForm() ?? null;
}

/** The same, as soon as it can be pressed: some wait until the field is filled. */
export const awaitButton = (field, pattern, failure) => until(() => {
  const button = buttonFor(field, pattern);
  return button && isEnabled(button) && button;
}, 2, failure);

/** Presses Enter in a field, which sends its form unless the page has something else in mind. */
export function enter(field) {
  const key = (type) => field.dispatchEvent(
    new KeyboardEvent(type, { key: "Enter", code: "Enter", keyCode: 13, bubbles: true, cancelable: true }));
  if (key("keydown") && key("keypress")) field.form?.requestSubmit();
  key("keyup");
}

const WRITTEN = "textarea, input:is(:not([type]), [type=text], [type=search], [type=email], [type=tel], " +
  "[type=number], [type=password])";
export const fields = () => all(WRITTEN);
/** Without those that say for whom a search is done. A field without a name, behind one, seems to have the same. */
export const fieldsOfSearch = () => fields().filter((field, place, some) =>
  !wording.billed.test(nameOf(field)) || some.slice(0, place).some((other) => nameOf(other) === nameOf(field)));

export function fill(field, value) {
  field.focus();
  field.value = value;
  field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText", data: String(value) }));
  field.dispatchEvent(new KeyboardEvent("keyup", { bubbles: true }));
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

export const isOn = (choice) => choice.matches("option") ? choice.selected : choice.checked ??
  ["aria-checked", "aria-selected", "aria-pressed"].some((name) => choice.getAttribute(name) === "true");

export function turn(choice, on = true) {
  if (isOn(choice) === on) return;
  if (!choice.matches("option")) return choice.click();
  const list = choice.closest("select");
  choice.selected = on;
  list.dispatchEvent(new Event("input", { bubbles: true }));
  list.dispatchEvent(new Event("change", { bubbles: true }));
}

export const CHOICES = "option, input[type=radio], input[type=checkbox], [role=radio], [role=checkbox], " +
  "[role=option], [role=switch], [role=tab], [role=menuitemradio], button[aria-pressed]";
export const choiceName = (choice) => choice.matches("option") ? tidy(choice.text) : nameOf(choice);

/** Those of the page itself before those at its top. A choice may be folded away: it counts all the same. */
export function choicesNamed(pattern, root = document) {
  const named = [...root.querySelectorAll(CHOICES)].filter((choice) => pattern.test(choiceName(choice)));
  return [...new Set([...ownOnes(named), ...named])];
}

export const formAround = (control) => control.form ?? control.closest("form");

/** Takes off the ticks beside a control by which its form would do more than was asked, such as to set an alert. */
export const leaveUnasked = (control) => choicesNamed(wording.unasked)
  .filter((choice) => choice.matches("[type=checkbox]") && formAround(choice) === formAround(control))
  .forEach((choice) => turn(choice, false));
