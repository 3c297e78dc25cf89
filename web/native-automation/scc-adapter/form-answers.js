// A result can open by a form that loads the page anew, with its judgement in it. While one is pressed here, what forms
// bring comes into a frame that nobody sees, and the list stays.

import { paths } from "./navigation.js";
import { unseenFrame } from "./fetching.js";

const NAME = "velmor-answer";

// All but to leave the list, as old sites do that stand in no frame.
const MAY = "allow-downloads allow-forms allow-popups allow-popups-to-escape-sandbox allow-same-origin allow-scripts";

/** Whether a part of a page came so. */
export const isFormAnswer = (part) => part?.ownerDocument.defaultView?.name === NAME;

/** Whether that is a page for nothing else, of which only the form knows the judgement. */
export const hasOwnPage = (part) => isFormAnswer(part) && part.ownerDocument.location.pathname === paths.document;

/** Has the forms of this page lead to another window, if `isMeant`, until somebody calls what this gives. */
function leadForms(name, isMeant) {
  const lead = (event) => {
    const form = event.target;
    const target = form.getAttribute("target") ?? "";
    // The page can have a frame of its own for what they bring.
    const isFramed = [...document.querySelectorAll("iframe, frame")].some((frame) => target && frame.name === target);
    if (isFramed || !isMeant(event)) return;
    form.setAttribute("target", name);
    // The browser reads it right after this.
    setTimeout(() => form.setAttribute("target", target));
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

/** Sends a form once more whose answer may stand in no frame, and writes it there. */
function writeAnswer(frame, { target: form, formData }) {
  const fields = new URLSearchParams(formData);
  const address = new URL(form.getAttribute("action") ?? "", document.baseURI);
  const isPost = /^post$/i.test(form.getAttribute("method"));
  if (!isPost) address.search = fields;
  const request = new XMLHttpRequest();
  request.open(isPost ? "POST" : "GET", address);
  request.onload = () => {
    const blank = frame.cloneNode();
    frame.replaceWith(blank);
    blank.contentDocument.write(request.responseText);
    blank.contentDocument.close();
    blank.contentWindow.history.replaceState(null, "", request.responseURL);
  };
  request.send(isPost ? fields : null);
}

/** Catches what forms bring, but not those of the person, until somebody calls what this gives. */
export function catchFormAnswers(isDisturbed) {
  document.querySelector(`iframe[name=${NAME}]`)?.remove();
  const frame = unseenFrame({ name: NAME, sandbox: MAY });
  let sent = null;
  frame.onload = () => { if (sent && !frame.contentDocument?.body?.childElementCount) writeAnswer(frame, sent); };
  const enabled = [...document.querySelectorAll(":enabled")];
  const release = leadForms(NAME, (event) => {
    if (isDisturbed()) return false;
    sent = event;
    return true;
  });
  return () => {
    release();
    // A page that is about to go lets nobody press twice. This one stays.
    if (sent) for (const each of enabled) each.disabled = false;
  };
}
