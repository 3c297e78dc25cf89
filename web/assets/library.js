import { call } from "/assets/native.js";
import { api } from "/assets/service.js";

const path = "/documents/all/metadata";
const url = api + path;

const encoded = (text) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(""));
const decoded = (base64) =>
  new TextDecoder().decode(Uint8Array.from(atob(base64), (character) => character.charCodeAt(0)));

/** The person's cases and documents: as the service lists them now, or as it last did when it can't be asked. */
export async function library() {
  const ownerId = (await call("VelmorAuth", "getLocalSession")).principal.userId;
  try {
    const answer = await call("VelmorArtifacts", "prime", { path });
    const kept = { url, ownerId, method: "GET", status: 200, mimeType: "application/json" };
    // Without room for it the list is still good for now.
    call("VelmorOffline", "cacheResponse", { ...kept, bodyBase64: encoded(JSON.stringify(answer)) }).catch(() => {});
    return answer;
  } catch (failure) {
    const kept = await call("VelmorOffline", "getCachedResponse", { url, ownerId });
    if (kept.missing) throw failure;
    return JSON.parse(decoded(kept.bodyBase64));
  }
}
