// Runs in the page's own world before its scripts. It offers the page the native request channel and keeps
// the page's listeners. Requests and answers cross to the relay as text, because structured values take
// seconds where text takes milliseconds.
(() => {
  // `document.open()` takes all listeners off the window and runs this again.
  if (window.__velmorDesktop) return window.__velmorDesktop.hearAnswers();

  const waiting = new Map();
  let lastCall = 0;

  const postMessage = (message) =>
    new Promise((resolve, reject) => {
      const text = JSON.stringify(message);
      const call = String(++lastCall);
      waiting.set(call, { resolve, reject });
      window.dispatchEvent(new CustomEvent("velmor-desktop-call", { detail: `${call} ${text}` }));
    });

  const onAnswer = (settle) => ({ detail }) => {
    const end = detail.indexOf(" ");
    const call = detail.slice(0, end);
    const pending = waiting.get(call);
    if (!pending) return;
    waiting.delete(call);
    settle(pending, detail.slice(end + 1));
  };
  const onValue = onAnswer(({ resolve }, text) => resolve(JSON.parse(text)));
  const onError = onAnswer(({ reject }, text) => reject(new Error(text)));

  const webkit = { messageHandlers: { velmorDesktop: { postMessage } } };
  Object.defineProperty(window, "webkit", { value: webkit, configurable: true });

  const listeners = new Map();
  const listenersOf = (plugin, event) => {
    const key = JSON.stringify([plugin, event]);
    if (!listeners.has(key)) listeners.set(key, new Set());
    return listeners.get(key);
  };

  window.__velmorDesktop = {
    hearAnswers() {
      window.addEventListener("velmor-desktop-value", onValue);
      window.addEventListener("velmor-desktop-error", onError);
    },
    /** Calls `listener(data)` for each event of the plug-in; returns a function that ends it. */
    addListener(plugin, event, listener) {
      listenersOf(plugin, event).add(listener);
      return () => listenersOf(plugin, event).delete(listener);
    },
    /** Called by the native side. Settles once all that the listeners began has ended. */
    emit(plugin, event, data) {
      const begun = [];
      for (const listener of [...listenersOf(plugin, event)]) {
        try {
          begun.push(listener(data));
        } catch (error) {
          console.error(error);
        }
      }
      return Promise.allSettled(begun);
    },
    /** "light", "dark", or "system" to follow the desktop. */
    applyAppearance(value) {
      const root = document.documentElement;
      if (!root) return;
      root.dataset.appearance = value;
      root.style.colorScheme = value === "light" || value === "dark" ? value : "light dark";
    },
  };
  window.__velmorDesktop.hearAnswers();
  window.__velmorDesktop.applyAppearance(window.__velmorInitialAppearance ?? "system");
})();
