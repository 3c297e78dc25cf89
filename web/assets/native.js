// The page's side of the native bridge.

/** A failure that the program marked with a code for the page to compare. */
export class NativeFailure extends Error {
  constructor({ code, message }) {
    super(message);
    this.code = code;
  }
}

/** The page knows these by their texts, for they have no code. */
export const failureTexts = {
  cancelled: "The operation was cancelled.",
  damaged: "Saved content failed its integrity check. Download it again.",
  notSaved: "This content is not saved on this device.",
};

export async function call(plugin, method, options = {}) {
  const answer = await window.webkit.messageHandlers.velmorDesktop.postMessage({ plugin, method, options });
  if (answer.__velmorNativeFailure) throw new NativeFailure(answer.__velmorNativeFailure);
  return answer;
}

/** A text as the program takes files. */
export const encoded = (text) =>
  btoa(Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte)).join(""));

export const listen = (plugin, event, listener) =>
  window.__velmorDesktop.addListener(plugin, event, listener);
