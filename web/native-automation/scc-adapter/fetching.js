// Fetches the documents of a list without leaving it.

import { paths } from "./navigation.js";
import { ageOf, pause, until } from "./waiting.js";
import { isBusy, PART } from "./loading.js";
import { readDocument } from "./document.js";
import { readPages } from "./pages.js";

/** What the site answers; its status is 0 without an answer. */
async function fetchPage(address, seconds) {
  // Unlike `fetch`, this knows in which encoding a page is written.
  const request = new XMLHttpRequest();
  request.open("GET", address);
  request.responseType = "document";
  request.timeout = seconds * 1000;
  await new Promise((done) => {
    request.onloadend = done;
    request.send();
  });
  return request;
}

/** What a page shows of a document, if anything. */
function documentIn(body) {
  const read = body && readDocument(body);
  return (read?.title || read?.citation) && read.paragraphs.length ? read : null;
}

/** Has the browser show a page where nobody sees it. */
export function unseenFrame(properties) {
  const frame = Object.assign(document.createElement("iframe"), properties);
  frame.style.cssText = "position: fixed; left: -3000px; width: 1200px; height: 900px";
  document.documentElement.append(frame);
  return frame;
}

/** Reads a page that its own scripts write: only a browser sees it. */
async function readWritten(address) {
  const frame = unseenFrame({ src: address });
  const body = () => frame.contentDocument?.body;
  const ageOfText = ageOf(() => body()?.textContent);
  // A script above its text keeps a page without a body until it has come.
  const isWhole = () => Boolean(body()) && ageOfText() > (isBusy(body()) ? PART : 500);
  // What has stayed the same for so long shows no document.
  const read = await until(() => (isWhole() && documentIn(body())) || ageOfText() > PART, 40);
  frame.remove();
  return read?.paragraphs ? read : null;
}

const hasFailed = ({ status }) => !status || status >= 500;

/**
 * Gives what reads the documents of a list, each or nothing when it can't be read. A site that fails is asked again, if
 * `isInTime` allows the seconds that it takes. The pauses are shared: a site that refuses all would take too long. When
 * it doesn't answer at all, the reading fails, because nobody could tell which judgements are missing.
 */
export function documentReader(isInTime) {
  const pauses = [1, 4, 10];
  // Sites write all of their pages by script or none.
  let vain = 0;
  return async (link) => {
    if (!link) return null;
    let answer = await fetchPage(link, 30);
    while ((hasFailed(answer) || answer.status === 429) && pauses.length && isInTime(pauses[0] + 10)) {
      await pause(pauses.shift() * 1000);
      answer = await fetchPage(link, 10);
    }
    if (hasFailed(answer) && hasFailed(await fetchPage(paths.search, 10))) throw new Error("SCC does not answer.");
    const fetched = answer.response;
    const isFine = answer.status === 200 && new URL(answer.responseURL).origin === location.origin;
    if (!isFine || !fetched?.body) return null;
    const fetchBody = async (address) => isInTime(10) && (await fetchPage(address, 10)).response?.body;
    if (documentIn(fetched.body)) return readPages(fetched.body, link, fetchBody);
    // Old pages are only frames around it.
    for (const { src } of fetched.querySelectorAll("frame[src], iframe[src]")) {
      const framed = src.startsWith(`${location.origin}/`) && documentIn((await fetchPage(src, 10)).response?.body);
      if (framed) return framed;
    }
    if (fetched.querySelector("input[type=password]")) throw new Error("SCC asks for a new sign-in.");
    if (!fetched.scripts.length || vain > 1) return null;
    const written = await readWritten(link);
    if (!written) ++vain;
    return written;
  };
}
