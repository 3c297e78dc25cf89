import { failureTexts } from "/assets/native.js";

/** An element with its properties and children; a text child stays text. */
export function element(name, properties = {}, ...children) {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
}

// WebKitGTK ends the page's process when a screen reader asks how the text of a paragraph or list item looks that holds
// controls, unless that has no box of its own. So what these make is laid out by the one element within.

/** A line of controls. */
export const controls = (...parts) => element("p", { className: "controls" }, element("span", {}, ...parts));

/** An item of a list, with controls in it. */
export const listed = (...parts) => element("li", {}, element("div", {}, ...parts));

/** Lets the Tab key stop at a part while it holds more than it has room for. There the arrow keys lead to the rest. */
export function scrolling(part) {
  new ResizeObserver(() => {
    const isFull = part.scrollWidth > part.clientWidth || part.scrollHeight > part.clientHeight;
    if (isFull) part.tabIndex = 0;
    else part.removeAttribute("tabindex");
  }).observe(part);
  return part;
}

/** Makes buttons whose refusals are shown in the note; closing a question is none. */
export const actions = (note) => (label, act) => {
  const run = async ({ currentTarget: button }) => {
    note.textContent = "";
    button.disabled = true; // A second press would ask the same question a second time.
    try {
      await act();
    } catch (failure) {
      if (failure.message !== failureTexts.cancelled) note.textContent = failure.message;
    } finally {
      button.disabled = false;
      if (document.activeElement === document.body) { // It lost the keyboard, and may be gone itself.
        [button, ...button.parentElement.children].find(({ hidden }) => !hidden)?.focus({ preventScroll: true });
      }
    }
  };
  return element("button", { type: "button", onclick: run }, label);
};

/** Shows these buttons of a group and no others. Whoever was at one that goes is led to what takes its place. */
export function showOnly(shown, group) {
  const left = group.includes(document.activeElement) && !shown.includes(document.activeElement);
  for (const button of group) button.hidden = !shown.includes(button);
  if (left) shown[0]?.focus({ preventScroll: true });
}

/** Asks whether the person agrees. Escape and Cancel refuse. */
export function agrees(question, consent) {
  const dialog = element("dialog");
  const choice = (label) => element("button", { type: "button", onclick: () => dialog.close(label) }, label);
  dialog.append(element("p", {}, question), element("p", { className: "actions" }, choice("Cancel"), choice(consent)));
  dialog.setAttribute("aria-label", question);
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((answer) => {
    dialog.onclose = () => {
      dialog.remove();
      answer(dialog.returnValue === consent);
    };
  });
}

/** A term with a value that can be changed later. */
export function fact(term) {
  const value = element("dd", {}, "–");
  return { value, row: element("div", {}, element("dt", {}, term), value) };
}

const secrets = new Set(["accessToken", "idToken", "secretAccessKey", "sessionToken"]);

/** Data for a person to read. What signs somebody in never reaches the screen. */
export const readable = (data) =>
  JSON.stringify(data, (key, value) => (secrets.has(key) ? "(hidden)" : value), 2);
