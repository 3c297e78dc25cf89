// Runs in a world of its own, which no script of the page can reach, and only in the top frame. Only here does
// the native message handler exist, so no frame inside the page can call it.
(() => {
  const answer = (call, kind, text) =>
    window.dispatchEvent(new CustomEvent(`velmor-desktop-${kind}`, { detail: `${call} ${text}` }));

  window.addEventListener("velmor-desktop-call", (event) => {
    if (typeof event.detail !== "string") return;
    const end = event.detail.indexOf(" ");
    const call = event.detail.slice(0, end);
    window.webkit.messageHandlers.velmorDesktop.postMessage(`${location.href}\n${event.detail.slice(end + 1)}`).then(
      (text) => answer(call, "value", text),
      (error) => answer(call, "error", error instanceof Error ? error.message : String(error)),
    );
  });
})();
