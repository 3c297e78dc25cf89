/** An element with its properties and children; a text child stays text. */
export function element(name, properties = {}, ...children) {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
}

/** Makes buttons whose refusals are shown in the note; closing a question is none. */
export const actions = (note) => (label, act) => {
  const run = async ({ currentTarget: button }) => {
    note.textContent = "";
    button.disabled = true; // A second press would ask the same question a second time.
    try {
      await act();
    } catch (failure) {
      if (failure.message !== "The operation was cancelled.") note.textContent = failure.message;
    } finally {
      button.disabled = false;
      if (document.activeElement === document.body) button.focus({ preventScroll: true }); // It lost the keyboard.
    }
  };
  return element("button", { type: "button", onclick: run }, label);
};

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
