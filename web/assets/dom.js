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
    }
  };
  return element("button", { type: "button", onclick: run }, label);
};

/** A term with a value that can be changed later. */
export function fact(term) {
  const value = element("dd", {}, "–");
  return { value, row: element("div", {}, element("dt", {}, term), value) };
}

const secrets = new Set(["accessToken", "idToken", "secretAccessKey", "sessionToken"]);

/** Data for a person to read. What signs somebody in never reaches the screen. */
export const readable = (data) =>
  JSON.stringify(data, (key, value) => (secrets.has(key) ? "(hidden)" : value), 2);
