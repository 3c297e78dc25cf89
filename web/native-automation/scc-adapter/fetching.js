// Fetches the documents of a list without leaving it.

import { paths } from "./navigation.js";
import { ageOf, pause, until } from "./waiting.js";
import { readDocument } from "./document.js";

/** No page with a judgement has as few characters. */
const LEAST = 300;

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

/** Reads a page that its own scripts write: only a browser sees it. */
async function readWritten(address) {
  const frame = document.createElement("iframe");
  frame.style.cssText = "position: fixed; left: -3000px; width: 1200px; height: 900px";
  frame.src = address;
  document.documentElement.append(frame);
  const length = () => frame.contentDocument?.body?.textContent.length ?? 0;
  const ageOfText = ageOf(length);
  await until(() => length() > LEAST && ageOfText() > 500, 10);
  const body = frame.contentDocument?.body;
  const read = body && readDocument(body);
  frame.remove();
  return read;
}
const hasFailed = ({ status }) => !status || status >= 500;

/**
 * Gives what reads the documents of a list, each or nothing when it can't be read. A site that fails is asked again, if
 * `isInTime` allows the seconds that it takes. The pauses are shared: a site that refuses all would take too long. When
 * it doesn't answer at all, the reading fails, because nobody could tell which judgements are missing.
 */
export function documentReader(isInTime) {
  const pauses = [1, 4, 10];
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
    if (fetched.querySelector("input[type=password]")) throw new Error("SCC asks for a new sign-in.");
    const isShell = fetched.scripts.length > 0 && fetched.body.textContent.trim().length < LEAST;
    const read = isShell ? await readWritten(link) : readDocument(fetched.body);
    return (read?.title || read?.citation) && read.paragraphs.length ? read : null;
  };
}
