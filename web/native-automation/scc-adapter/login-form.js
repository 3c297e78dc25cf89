// The fields in which a person signs in.

import { wording } from "./wording.js";
import { HEADINGS, MARGIN, tidy } from "./text.js";
import { all, buttonFor, controlBelow, fields, follows, nameOf, near, PRESSED } from "./controls.js";

/** Narrow pages fold the way out into a menu, and others have only a picture of it. */
export const canSignOut = () => [...document.querySelectorAll(PRESSED)].some((control) =>
  [control.textContent, control.value, control.title, control.ariaLabel, control.querySelector("img")?.alt]
    .some((name) => wording.signOut.test(tidy(`${name ?? ""}`))));

/** The password goes to this site or nowhere. A button can send its form elsewhere. */
export function staysHere({ form }) {
  const read = (part, name) => Element.prototype.getAttribute.call(part, name);
  const targets = form ? [read(form, "action"), ...[...document.querySelectorAll("[formaction]")]
    .filter((button) => button.form === form).map((button) => read(button, "formaction"))] : [];
  return targets.map((target) => new URL(target || location, document.baseURI))
    .every(({ protocol, origin }) => protocol === "javascript:" || origin === location.origin);
}

const isForSearch = (field) => field.type === "search" ||
  [field, buttonFor(field, /./)].some((part) => part && wording.seeks.test(nameOf(part)));

/** Those that neither search the site nor stand in its margin, as for a newsletter. */
const ownFields = () => fields().filter((field) => !field.closest(MARGIN) && !isForSearch(field));

/** Whether a form is for somebody new, as its button or its heading says. */
function registers(field) {
  const heading = nameOf(all(HEADINGS).findLast((each) => follows(each, field)) ?? field);
  return wording.registers.test(nameOf(controlBelow(field, () => true) ?? field)) ||
    (wording.registers.test(heading) && !wording.signingIn.test(heading));
}

/** That of the login. Whoever registers types a new one, and whoever is signed in can be asked for that of a file. */
export function passwordField() {
  const isForLogin = (field) => {
    const hasButton = (pattern) => Boolean(controlBelow(field, (_, name) => pattern.test(name)));
    return hasButton(wording.signIn) || (!registers(field) && (hasButton(wording.sendLogin) || !canSignOut()));
  };
  const own = fields().filter((field) => field.type === "password" &&
    ![wording.code, wording.newPassword].some((other) => other.test(nameOf(field))) &&
    isForLogin(field) && staysHere(field));
  return own.find((field) => wording.userName.test(nameOf(nameFieldBefore(field) ?? field))) ?? own[0];
}

/** The field for the name that goes with a password: the last one before it in its form. */
export const nameFieldBefore = (password) => fields().findLast((field) =>
  field.type !== "password" && field.form === password.form && !isForSearch(field) && follows(field, password));

/** The field for the name where a site asks for it first: "Next" follows, or the page speaks of signing in. */
export const nameField = () => ownFields().find((field) => {
  const button = wording.userName.test(nameOf(field)) && buttonFor(field, wording.sendsName);
  return button && (wording.sendsName.test(nameOf(button)) || near(field, wording.signingIn, 400));
});

/** What only a person can answer. */
export function codeField() {
  const named = fields().filter((field) => !isForSearch(field)).find((field) => {
    const name = nameOf(field);
    return field.autocomplete === "one-time-code" ||
      (wording.code.test(name) && !wording.codeReceiver.test(name)) ||
      (wording.captcha.test(name) && !field.closest(MARGIN));
  });
  if (named || passwordField() || canSignOut()) return named;
  // One field alone, or one for each digit, below what it is for
  const rest = ownFields();
  const isAlone = rest.length === 1 || (rest.length > 3 && rest.every(({ maxLength }) => maxLength === 1));
  return isAlone && near(rest[0], wording.asksForCode, 600) ? rest[0] : undefined;
}
