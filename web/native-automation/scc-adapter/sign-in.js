// Signs in as a person does: with what was typed and pressed, and in as many steps as the site asks for.

import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { until } from "./waiting.js";
import { isLeaving, leave } from "./navigation.js";
import { shown, textOf } from "./text.js";
import {
  awaitButton, buttonFor, choicesNamed, controlBelow, controlNamed, enter, fields, fill, isEnabled, leaveUnasked, turn,
} from "./controls.js";
import { nameField, nameFieldBefore, passwordField, staysHere } from "./login-form.js";
import { remembersAccount, sessionOffer, signInState } from "./signed-in.js";

/** Sends the name alone, where a site asks for it before the password. */
async function sendName(username) {
  const field = nameField();
  if (!field) return false;
  fill(field, username);
  const next = (control, name) => wording.sendsName.test(name) && isEnabled(control);
  const button = await until(() => controlBelow(field, next), 1);
  return Boolean(button) && leave(() => button.click(), passwordField, 5);
}

/** Brings out the form for a password, which may be hidden behind another way to sign in, or on another page. */
async function showPasswordField() {
  const isForeign = () => fields().some((field) => field.type === "password" && !staysHere(field));
  for (const way of [wording.otherWayIn, wording.signIn, wording.otherWayIn]) {
    if (isLeaving()) return null;
    if (passwordField()) return passwordField();
    const control = !isForeign() && controlNamed(way);
    if (control) await leave(() => control.click(), passwordField, 2);
  }
  if (isLeaving()) return null;
  if (passwordField()) return passwordField();
  throw new Error(remembersAccount() ? failures.otherAccount : failures.passwordForm);
}

export async function login({ credentials: { username, password }, pressed = [] }) {
  await until(passwordField, 1);
  const hasSentName = (!passwordField() && await sendName(username)) || pressed.includes("name");
  const passwordInput = await showPasswordField();
  if (!passwordInput) {
    // The next page asks for it, or leads on.
    if (pressed.length > 3) throw new Error(failures.passwordForm);
    return { pressed: [...pressed, hasSentName ? "name" : "link"] };
  }

  const nameInput = nameFieldBefore(passwordInput);
  nameInput?.focus();  // Some can only be changed from then on.
  if (nameInput && !nameInput.readOnly && !nameInput.disabled) {
    fill(nameInput, username);
  } else if (!hasSentName) {
    const remembered = nameInput ? nameInput.value : textOf(document.body);
    if (!remembered.toLowerCase().includes(username.toLowerCase())) throw new Error(failures.otherAccount);
  }
  fill(passwordInput, password);
  leaveUnasked(passwordInput);
  choicesNamed(wording.staySignedIn).filter(shown).slice(0, 1).forEach((choice) => turn(choice));

  const button = await awaitButton(passwordInput, wording.sendLogin);
  const before = signInState();
  const send = () => {
    if (button) button.click();
    // One that stays disabled waits for what only the person may tick.
    else if (!buttonFor(passwordInput, wording.sendLogin)) enter(passwordInput);
  };
  const isSent = await leave(send, () => !["unknown", before].includes(signInState()), button ? 20 : 3);
  if (button || isSent) return {};
  fill(passwordInput, "");
  throw new Error(failures.loginButton);
}

export async function closePreviousSession() {
  const button = await until(sessionOffer, 5, "No other session is offered to be ended.");
  await leave(() => button.click(), () => !sessionOffer(), 20);
}
