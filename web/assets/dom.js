/** An element with its properties and children; a text child stays text. */
export function element(name, properties = {}, ...children) {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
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
