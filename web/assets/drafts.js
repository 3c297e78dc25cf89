// Keeps what is typed in a box until it is sent or emptied, also when the program ends. What a page stores lies readable
// on the disk, so the texts are encrypted there. Their key is sealed with the account.

import { keepReply, keptReply } from "/assets/replies.js";
import { api } from "/assets/service.js";

const place = `${api}/documents/drafts`; // Nothing of the service's lies there.

/** Made anew where it had to leave for want of room: earlier drafts are then gone. */
const key = (async () => {
  let bytes = await keptReply(place);
  if (!bytes) await keepReply(place, bytes = [...crypto.getRandomValues(new Uint8Array(32))]);
  return crypto.subtle.importKey("raw", new Uint8Array(bytes), "AES-GCM", false, ["encrypt", "decrypt"]);
})();
key.catch(() => {}); // Then nothing is kept.

async function sealed(text) {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, await key, new TextEncoder().encode(text));
  return JSON.stringify([[...iv], [...new Uint8Array(data)]]);
}

async function opened(stored) {
  const [iv, data] = JSON.parse(stored).map((bytes) => new Uint8Array(bytes));
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: "AES-GCM", iv }, await key, data));
}

/** Changes the text of a box as if the person had typed it. */
export function write(box, text) {
  box.value = text;
  box.dispatchEvent(new Event("input"));
}

/** Gives the box back, with what was typed there last as soon as `restored` has settled. */
export function drafted(box) {
  const name = `draft: ${box.ariaLabel}`;
  const usual = box.value;
  let latest = 0;
  box.addEventListener("input", async () => {
    const mine = ++latest;
    if (box.value === usual) return localStorage.removeItem(name);
    const text = await sealed(box.value).catch(() => undefined);
    if (text && mine === latest) localStorage.setItem(name, text);
  });
  const stored = localStorage.getItem(name);
  box.restored = stored && opened(stored).then((text) => { if (!latest) box.value = text; }, () => {});
  return box;
}
