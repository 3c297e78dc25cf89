// Runs in a world of its own, which no script of the page can reach, and only in the top frame. Only here does
// the native message handler exist, so no frame inside the page can call it.
(() => {
  // Options may take 24 MiB. The program measures them exactly, but what is far longer would fill its memory first.
  const longest = 25 << 20;

  const answer = (call, kind, text) =>
    window.dispatchEvent(new CustomEvent(`velmor-desktop-${kind}`, { detail: `${call} ${text}` }));

  const relay = ({ detail }) => {
    if (typeof detail !== "string") return;
    const end = detail.indexOf(" ");
    const call = detail.slice(0, end);
    if (detail.length > longest) return answer(call, "error", "Unauthorized native request");
    // The program can only send errors, and puts before each what it is.
    window.webkit.messageHandlers.velmorDesktop.postMessage(`${location.href}\n${detail.slice(end + 1)}`).catch(
      (error) => {
        const text = error instanceof Error ? error.message : String(error);
        if (text.startsWith("value ")) answer(call, "value", text.slice(6));
        else answer(call, "error", text.replace(/^error /, ""));
      },
    );
  };

  // `document.open()` takes all listeners off the window and runs this again: one and the same listener counts once.
  window.velmorRelay ??= relay;
  window.addEventListener("velmor-desktop-call", window.velmorRelay);
})();
