// A result can open by a form that loads the page anew, with its judgement in it. While one is pressed here, what forms
// bring comes into a frame that nobody sees, and the list stays.

import { memory } from "./memory.js";
import { paths } from "./navigation.js";
import { loads } from "./controls.js";
import { unseenFrame } from "./fetching.js";

const NAME = "velmor-answer";

// All but to leave the list, as old sites do that stand in no frame.
const MAY = "allow-downloads allow-forms allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts";

/** Whether a part of a page came so. */
export const isFormAnswer = (part) => part?.ownerDocument.defaultView?.name === NAME;

/** Whether that is a page for nothing else, of which only the form knows the judgement. */
export const hasOwnPage = (part) => isFormAnswer(part) && part.ownerDocument.location.pathname === paths.document;

/** Changes where a form or link leads, just this time: the browser reads it right after this. */
function change(element, attribute, value) {
  const before = element.getAttribute(attribute) ?? "";
  element.setAttribute(attribute, value);
  setTimeout(() => element.setAttribute(attribute, before));
}

/** Has the forms of this page lead to another window, if `isMeant`, until somebody calls what this gives. */
function leadForms(name, isMeant) {
  const lead = (event) => {
    const form = event.target;
    const target = form.getAttribute("target") ?? "";
    // The page can have a frame of its own for what they bring.
    const isFramed = [...document.querySelectorAll("iframe, frame")].some((frame) => target && frame.name === target);
    if (isFramed || !isMeant(event)) return;
    change(form, "target", name);
  };
  addEventListener("formdata", lead);
  return () => removeEventListener("formdata", lead);
}

/** Presses what brings a judgement by a form, once this was answered, and has it come in a window of its own. */
export function openInWindow(open) {
  const release = leadForms("_blank", () => {
    release();
    return true;
  });
  setTimeout(() => open.click());
}

/** What a form asks the site for. */
function requestOf({ target: form, formData }) {
  const fields = new URLSearchParams(formData);
  const address = new URL(form.getAttribute("action") ?? "", document.baseURI);
  if (/^post$/i.test(form.getAttribute("method"))) return { address, fields };
  address.search = fields;
  return { address };
}

/** Asks once more for what may stand in no frame, and writes it there. */
function writeAnswer(frame, { address, fields = null }) {
  const request = new XMLHttpRequest();
  request.open(fields ? "POST" : "GET", address);
  request.onload = () => {
    const blank = frame.cloneNode();
    frame.replaceWith(blank);
    blank.contentDocument.open();
    blank.contentWindow.history.replaceState(null, "", request.responseURL);
    blank.contentDocument.write(request.responseText);
    blank.contentDocument.close();
  };
  request.send(fields);
}

/** Catches what a result brings by its link or by a form, until somebody calls what this gives. */
export function catchAnswers(open, isDisturbed) {
  document.querySelector(`iframe[name=${NAME}]`)?.remove();
  const frame = unseenFrame({ name: NAME, sandbox: MAY });
  let sent = null;
  frame.onload = () => {
    if (!sent || frame.contentDocument?.body?.childElementCount) return;
    memory.mayStandInFrames = false;
    writeAnswer(frame, sent);
  };
  const enabled = [...document.querySelectorAll(":enabled")];
  // What is asked for once more asks for nothing the first time: the site can count the judgements that it shows.
  const isAskedTwice = !memory.mayStandInFrames;
  if (loads(open)) {
    sent = { address: open.href };
    change(open, "target", NAME);
    if (isAskedTwice) change(open, "href", "about:blank");
  }
  const release = leadForms(NAME, (event) => {
    if (isDisturbed()) return false;
    sent = requestOf(event);
    if (isAskedTwice) for (const name of [...event.formData.keys()]) event.formData.delete(name);
    return true;
  });
  return () => {
    release();
    // A page that is about to go lets nobody press twice. This one stays.
    if (sent) for (const each of enabled) each.disabled = false;
  };
}
