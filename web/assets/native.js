// The page's side of the native bridge.

/** A failure that the program marked with a code for the page to compare. */
export class NativeFailure extends Error {
  constructor({ code, message }) {
    super(message);
    this.code = code;
  }
}

export async function call(plugin, method, options = {}) {
  const answer = await window.webkit.messageHandlers.velmorDesktop.postMessage({ plugin, method, options });
  if (answer.__velmorNativeFailure) throw new NativeFailure(answer.__velmorNativeFailure);
  return answer;
}

export const listen = (plugin, event, listener) =>
  window.__velmorDesktop.addListener(plugin, event, listener);
