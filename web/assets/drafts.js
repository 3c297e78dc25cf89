// Keeps what is typed in a box until it is sent or emptied, also when the program ends. What a page stores lies readable
// on the disk, so the texts are encrypted there. Their key is sealed with the account.

import { failureTexts, listen } from "/assets/native.js";
import { keepReply, keptReply } from "/assets/replies.js";
import { api } from "/assets/service.js";

const place = `${api}/documents/drafts`; // Nothing of the service's lies there.

/** A damaged one would never be replaced. After other failures it may be whole, and the drafts with it. */
const unlessDamaged = (failure) => {
  if (failure.message !== failureTexts.damaged) throw failure;
};

/** Made anew where it had to leave for want of room: earlier drafts are then gone. */
const key = (async () => {
  let bytes = await keptReply(place).catch(unlessDamaged);
  if (!bytes) await keepReply(place, bytes = [...crypto.getRandomValues(new Uint8Array(32))]);
  return crypto.subtle.importKey("raw", new Uint8Array(bytes), "AES-GCM", false, ["encrypt", "decrypt"]);
})();
key.catch(() => {}); // Then nothing is kept.

async function sealed(text) {
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, await key, new TextEncoder().encode(text));
  return JSON.stringify([iv, new Uint8Array(data)].map((bytes) => bytes.toBase64()));
}

/** Earlier builds wrote lists of numbers. */
const bytesOf = (part) => (typeof part === "string" ? Uint8Array.fromBase64(part) : new Uint8Array(part));

async function opened(stored) {
  const [iv, data] = JSON.parse(stored).map(bytesOf);
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: "AES-GCM", iv }, await key, data));
}

/** Settles once all that was typed so far is stored. Long texts take a while, so it is one at a time. */
let stored = Promise.resolve();

/** The boxes in which the person has typed, by the names of their drafts. */
const touched = new Map();

/** A disk that was full has refused what was typed then, and told nobody. */
function storeAgain() {
  for (const box of touched.values()) box.dispatchEvent(new Event("input"));
}

// Whoever signs out or opens another page leaves something for that, and by then there may be room.
window.addEventListener("blur", storeAgain, true);

listen("VelmorRuntime", "quitting", () => {
  storeAgain();
  // Another process writes it to the disk. That one answers in turn, so by then it has got everything.
  return stored.then(() => indexedDB.databases());
});

/** Changes the text of a box as if the person had typed it. */
export function write(box, text) {
  box.value = text;
  box.dispatchEvent(new Event("input"));
}

const joined = (above, below) => [above, below].filter(Boolean).join("\n");

/**
 * Empties a box for what is typed next, and gives its text to `take`. It is kept until it is taken, and comes back if it
 * is refused.
 */
export async function handOver(box, take) {
  const text = box.handed = box.value;
  write(box, "");
  try {
    return await take(text);
  } catch (failure) {
    box.value = joined(text, box.value);
    throw failure;
  } finally {
    box.handed = "";
    write(box, box.value);
  }
}

/** Gives the box back, with what was typed there last as soon as `restored` has settled. */
export function drafted(box) {
  const name = `draft: ${box.ariaLabel}`;
  const usual = box.value;
  let waits = false;
  const store = async () => {
    waits = false;
    const text = joined(box.handed, box.value);
    localStorage.setItem(name, text === usual ? "" : await sealed(text));
    // Alone, this would be no change the second time, and a disk that was full before would keep the old text.
    if (text === usual) localStorage.removeItem(name);
  };
  box.addEventListener("input", () => {
    touched.set(name, box);
    if (waits) return; // The latest text is read when its turn comes.
    waits = true;
    stored = stored.then(store).catch(() => {});
  });
  const draft = localStorage.getItem(name);
  box.restored = draft && opened(draft).then((text) => {
    if (touched.get(name) !== box) box.value = text;
  }, () => {});
  return box;
}
