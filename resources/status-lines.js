// Tells the program what is new in the page's status lines, because the web view keeps it from screen readers. Runs in
// the relay's world.
(() => {
  // `document.open()` runs this again, and the first observer stays.
  if (window.velmorStatusLines) return;
  const known = (window.velmorStatusLines = new WeakMap());
  const news = new Set();
  const program = window.webkit.messageHandlers.velmorStatus;

  // A screen reader breaks off at each key: whoever types would never hear the end.
  const pause = 1000;
  let lastKey = -pause;
  window.addEventListener("keydown", () => (lastKey = performance.now()), true);

  const tell = () => {
    if (!document.hasFocus()) return; // Whoever comes back hears what stands there then.
    const left = lastKey + pause - performance.now();
    if (left > 0) return setTimeout(tell, left);
    for (const line of news) {
      const text = line.isConnected && known.get(line);
      if (text && !line.checkVisibility()) continue; // In another part of the page, which may be opened again.
      news.delete(line);
      if (text && line.ariaLive !== "off") program.postMessage(text);
    }
  };
  const look = () => {
    for (const line of document.querySelectorAll("[role=status]")) {
      const text = line.textContent.trim();
      if (known.has(line) && known.get(line) !== text) news.add(line); // What a line comes with is no news.
      known.set(line, text);
    }
    if (news.size) tell();
  };
  window.addEventListener("focus", tell);
  new MutationObserver(look).observe(document, { subtree: true, childList: true, characterData: true });
})();
