import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { until } from "./waiting.js";
import { isAt, isLeaving, leave, paths } from "./navigation.js";
import { MARGIN, pageLines, shown, textOf, tidy } from "./text.js";
import {
  all, buttonFor, choicesNamed, controlNamed, fields, fill, isEnabled, nameOf, near, PRESSED, turn,
} from "./controls.js";
import { isInEntry } from "./entries.js";
import { isBusy } from "./results.js";
import { openDocument } from "./judgement.js";

/** The password goes to this site or nowhere. */
function staysHere(field) {
  const target = field.form && Element.prototype.getAttribute.call(field.form, "action");
  return new URL(target || location, document.baseURI).origin === location.origin;
}

/** What only a person can answer. A newsletter in the margin may ask for it too. */
export const codeField = () => fields().find((field) => {
  const name = nameOf(field);
  return (wording.code.test(name) && !wording.codeReceiver.test(name)) ||
    (wording.captcha.test(name) && !field.closest(MARGIN));
});
export const passwordField = () =>
  fields().find((field) => field.type === "password" && !wording.code.test(nameOf(field)) && staysHere(field));

/** The button that ends the session elsewhere, below a sentence that tells of it. */
function sessionOffer() {
  const named = all(PRESSED).filter(isEnabled).map((control) => [control, nameOf(control)]);
  return wording.endSession.flatMap((pattern) => named.filter(([, name]) => pattern.test(name)))
    .map(([control]) => control).find((control) => near(control, wording.otherSession, 800) && !isInEntry(control));
}

/** Narrow pages fold the way out into a menu. */
const canSignOut = () =>
  [...document.querySelectorAll(PRESSED)].some((control) =>
    wording.signOut.test(tidy(control.textContent || control.value || control.getAttribute("aria-label") || "")));
const remembersAccount = () => all(PRESSED).some((control) => {
  const name = nameOf(control);
  return wording.remembered.test(name) || (wording.signOut.test(name) && near(control, wording.remembered, 400));
});

function signInState() {
  if (isLeaving() || !document.body) return "unknown";
  if (sessionOffer()) return "session_conflict";
  const code = codeField();
  const password = passwordField();
  const hasForm = password || remembersAccount() || (!canSignOut() && controlNamed(wording.otherWayIn));
  const asksToSignIn = hasForm || controlNamed(wording.signIn);
  if (!code && !asksToSignIn && canSignOut()) return "authenticated";

  // What else a page says before anybody is signed in is short. Judgements speak of blocked accounts too.
  const isJudgement = Boolean(openDocument()?.isJudgement);
  const said = isJudgement ? [] : pageLines().filter(({ text, start }) => text.length < 300 && !isInEntry(start));
  const says = (pattern) => said.some(({ text }) => pattern.test(text));
  const isAsked = code || said.some(({ text, block }) => wording.captcha.test(text) && !block.closest(MARGIN));
  if (isAsked || !asksToSignIn) {
    if (says(wording.secondFactor)) return "needs_2fa";
    if (isAsked) return "needs_otp";
  }
  if (says(wording.rejected)) return "invalid_login";
  const isMembersPage = location.pathname.startsWith("/Members");
  if (hasForm || (asksToSignIn && isMembersPage)) return "login_required";
  if (asksToSignIn) return "anonymous";
  // Below /Members, whoever is not signed in finds the form in place of what the page is for.
  const isUseful = fields().length || isAt(paths.document) || isAt(paths.print);
  return isMembersPage && isUseful && !isBusy() ? "authenticated" : "unknown";
}

const arrival = performance.now();

/** A page that has just come can offer to sign in until it knows who is there. */
export async function steadySignInState() {
  const offers = () => !passwordField() && ["anonymous", "login_required"].includes(signInState());
  await until(() => performance.now() - arrival > 3000 || !offers(), 3);
  return { state: signInState() };
}

/** Brings out the form for a password, which may be hidden behind another way to sign in. */
async function showPasswordField() {
  await until(passwordField, 0.5);
  const isForeign = () => fields().some((field) => field.type === "password" && !staysHere(field));
  for (const way of [wording.otherWayIn, wording.signIn, wording.otherWayIn]) {
    if (passwordField()) return passwordField();
    const control = !isForeign() && !isLeaving() && controlNamed(way);
    if (control) await leave(() => control.click(), passwordField, 2);
  }
  if (passwordField() && !isLeaving()) return passwordField();
  throw new Error(remembersAccount() ? failures.otherAccount : failures.passwordForm);
}

/** The field for the name that goes with a password: the last one before it. */
const userFieldBefore = (password) => fields().filter((field) =>
  field.type !== "password" && wording.userName.test(nameOf(field)) &&
  password.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_PRECEDING).at(-1);

export async function login({ credentials: { username, password } }) {
  const passwordInput = await showPasswordField();
  const userInput = userFieldBefore(passwordInput);
  if (userInput && !userInput.readOnly && !userInput.disabled) {
    fill(userInput, username);
  } else {
    const remembered = userInput ? userInput.value : textOf(document.body);
    if (!remembered.toLowerCase().includes(username.toLowerCase())) throw new Error(failures.otherAccount);
  }
  fill(passwordInput, password);
  choicesNamed(wording.staySignedIn).filter(shown).slice(0, 1).forEach((choice) => turn(choice));

  const button = await until(() => buttonFor(passwordInput, wording.sendLogin), 2);
  if (!button) {
    fill(passwordInput, "");
    throw new Error(failures.loginButton);
  }
  const before = signInState();
  await leave(() => button.click(), () => !["unknown", before].includes(signInState()), 20);
}

export async function closePreviousSession() {
  const button = await until(sessionOffer, 5, "No other session is offered to be ended.");
  await leave(() => button.click(), () => !sessionOffer(), 20);
}
