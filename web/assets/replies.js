// What the program keeps sealed on this device for this account, by addresses of the service, while there is room.

import { call, encoded } from "/assets/native.js";

const decoded = (base64) =>
  new TextDecoder().decode(Uint8Array.from(atob(base64), (character) => character.charCodeAt(0)));

const ownerId = async () => (await call("VelmorAuth", "getLocalSession")).principal.userId;

export async function keepReply(url, data) {
  const reply = { ownerId: await ownerId(), method: "GET", status: 200, mimeType: "application/json" };
  await call("VelmorOffline", "cacheResponse", { ...reply, url, bodyBase64: encoded(JSON.stringify(data)) });
}

/** The latest that was kept, or undefined. */
export async function keptReply(url) {
  const kept = await call("VelmorOffline", "getCachedResponse", { url, ownerId: await ownerId() });
  return kept.missing ? undefined : JSON.parse(decoded(kept.bodyBase64));
}
