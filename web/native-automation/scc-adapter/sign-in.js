import { wording } from "./wording.js";
import { failures } from "./answers.js";
import { until } from "./waiting.js";
import { isAt, isLeaving, leave, paths } from "./navigation.js";
import { MARGIN, pageLines, shown, textOf, tidy } from "./text.js";
import {
  all, buttonFor, choicesNamed, controlBelow, controlNamed, fields, fill, follows, isEnabled, nameOf, near, ownOnes, PRESSED, turn,
} from "./controls.js";
import { isInEntry } from "./entries.js";
import { isBusy } from "./results.js";
import { openDocument } from "./judgement.js";

/** The password goes to this site or nowhere. */
function staysHere(field) {
  const target = field.form && Element.prototype.getAttribute.call(field.form, "action");
  return new URL(target || location, document.baseURI).origin === location.origin;
}

const isMembersPage = () => location.pathname.startsWith("/Members");

const isForSearch = (field) => field.type === "search" ||
  [field, buttonFor(field, /./)].some((part) => part && wording.seeks.test(nameOf(part)));

/** What only a person can answer. A newsletter in the margin may ask for it too. */
export function codeField() {
  const own = fields().filter((field) => !isForSearch(field));
  const named = own.find((field) => {
    const name = nameOf(field);
    return (wording.code.test(name) && !wording.codeReceiver.test(name)) ||
      (wording.captcha.test(name) && !field.closest(MARGIN));
  });
  if (named || passwordField()) return named;
  // One field alone, or one for each digit, below what it is for
  const rest = own.filter((field) => !field.closest(MARGIN));
  const isAlone = rest.length === 1 || (rest.length > 3 && rest.every(({ maxLength }) => maxLength === 1));
  return isAlone && near(rest[0], wording.asksForCode, 600) ? rest[0] : undefined;
}

/** That of the login. Whoever registers types a new one, mostly twice. */
export const passwordField = () => {
  const isNew = (field) => field.autocomplete === "new-password" || wording.newPassword.test(nameOf(field));
  const registers = (field) => !controlBelow(field, (name) => wording.sendLogin.test(name)) &&
    wording.registers.test(nameOf(controlBelow(field, () => true) ?? field));
  const passwords = fields().filter((field) =>
    field.type === "password" && field.tabIndex >= 0 && !wording.code.test(nameOf(field)));
  const own = passwords.filter((field, place) => {
    const next = passwords[place + 1];
    return !isNew(field) && !(next?.form === field.form && isNew(next)) && !registers(field) && staysHere(field);
  });
  return own.find((field) => wording.userName.test(nameOf(userFieldBefore(field) ?? field))) ?? own[0];
};

/** The field for the name that goes with a password: the last one before it in its form. */
function userFieldBefore(password) {
  const before = fields().filter((field) => field.type !== "password" && field.form === password.form &&
    !isForSearch(field) && follows(field, password));
  return before.findLast((field) => wording.userName.test(nameOf(field))) ?? before.at(-1);
}

/** The button that ends the session elsewhere, below a sentence that tells of it. */
function sessionOffer() {
  const named = all(PRESSED).filter(isEnabled).map((control) => [control, nameOf(control)]);
  const password = passwordField();
  // A login form can stand beside a notice of how many sessions an account has.
  const isOfLogin = ([control, name]) => Boolean(password) &&
    (wording.signIn.test(name) || control === buttonFor(password, wording.sendLogin));
  const [plain, usual] = wording.endSession.map((pattern) => named.filter(([, name]) => pattern.test(name)));
  const offers = (some, pattern) => some.map(([control]) => control)
    .find((control) => near(control, pattern, 800) && !isInEntry(control));
  const asked = offers([...plain, ...usual.filter((each) => !isOfLogin(each))], wording.otherSession);
  if (asked || !isMembersPage() || canSignOut() || ownOnes(fields()).length) return asked;
  return offers(named.filter(([control, name]) =>
    control.matches("button, input") && !wording.declines.test(name) && !control.closest(MARGIN)), wording.sessions);
}

/** Narrow pages fold the way out into a menu. */
const canSignOut = () =>
  [...document.querySelectorAll(PRESSED)].some((control) =>
    wording.signOut.test(tidy(control.textContent || control.value || control.getAttribute("aria-label") || "")));
const remembersAccount = () => all(PRESSED).some((control) => {
  const name = nameOf(control);
  return wording.remembered.test(name) || (wording.signOut.test(name) && near(control, wording.remembered, 400));
});

/** Whether a link leads to another page. */
const leadsAway = (control) => control.matches("a[href]:not([href^='#'])") && /^http/.test(control.protocol) &&
  control.pathname !== location.pathname;

/** Some sites ask for the name first. */
const nameField = () => fields().find((field) => !isForSearch(field) && !field.closest(MARGIN) &&
  wording.userName.test(nameOf(field)) && near(field, wording.signsIn, 400) &&
  controlBelow(field, (name) => !wording.leadsElsewhere.test(name)));

function signInState() {
  if (isLeaving() || !document.body) return "unknown";
  if (sessionOffer()) return "session_conflict";
  const code = codeField();
  const password = passwordField();
  const otherWay = controlNamed(wording.otherWayIn);
  const hasForm = password || remembersAccount() ||
    (!canSignOut() && ((otherWay && !leadsAway(otherWay)) || (!code && nameField())));
  const asksToSignIn = hasForm || controlNamed(wording.signIn);
  if (!code && !asksToSignIn && canSignOut()) return "authenticated";

  // What else a page says before anybody is signed in is short. Judgements speak of blocked accounts too.
  const isJudgement = Boolean(openDocument()?.isJudgement);
  const said = (isJudgement ? [] : pageLines()).filter(({ text, start }) => text.length < 300 && !isInEntry(start))
    .flatMap(({ text, block }) => text.split(/(?<=[.!?]) /).map((sentence) => ({ text: sentence, block })))
    .filter(({ text }) => !wording.warns.test(text));
  const says = (pattern) => said.some(({ text }) => pattern.test(text));
  const isAsked = code || said.some(({ text, block }) => wording.captcha.test(text) && !block.closest(MARGIN));
  if (isAsked || !asksToSignIn) {
    if (says(wording.secondFactor)) return "needs_2fa";
    if (isAsked) return "needs_otp";
  }
  if (says(wording.rejected)) return "invalid_login";
  if (hasForm || (asksToSignIn && isMembersPage())) return "login_required";
  if (asksToSignIn) return "anonymous";
  // Below /Members, whoever is not signed in finds the form in place of what the page is for.
  const isUseful = fields().length || isAt(paths.document) || isAt(paths.print);
  return isMembersPage() && isUseful && !isBusy() ? "authenticated" : "unknown";
}

const arrival = performance.now();

/** A page that has just come can offer to sign in until it knows who is there. */
export async function steadySignInState() {
  const offers = () => !passwordField() && ["anonymous", "login_required"].includes(signInState());
  await until(() => performance.now() - arrival > 3000 || !offers(), 3);
  return { state: signInState() };
}

/** Sends the name alone, where a site asks for it before the password. */
async function sendName(username) {
  const field = fields().find((each) => !isForSearch(each) && !each.closest(MARGIN) && wording.userName.test(nameOf(each)));
  if (!field || fields().filter((each) => each.form === field.form && !isForSearch(each)).length > 1) return false;
  const next = () => controlBelow(field, (name) => wording.sendsName.test(name));
  if (!next() && !near(field, wording.signsIn, 400)) return false;
  fill(field, username);
  const control = await until(() => (next() && isEnabled(next()) ? next() : null), 1);
  return Boolean(control) && leave(() => control.click(), passwordField, 5);
}

/** Brings out the form for a password, which may be hidden behind another way to sign in. */
async function showPasswordField() {
  const isForeign = () => fields().some((field) => field.type === "password" && !staysHere(field));
  for (const way of [wording.otherWayIn, wording.signIn, wording.otherWayIn]) {
    if (passwordField()) return passwordField();
    const control = !isForeign() && !isLeaving() && controlNamed(way);
    if (control) await leave(() => control.click(), passwordField, 2);
  }
  if (passwordField() && !isLeaving()) return passwordField();
  if (isLeaving()) return null;
  throw new Error(remembersAccount() ? failures.otherAccount : failures.passwordForm);
}

export async function login({ credentials: { username, password } }) {
  await until(passwordField, 1);
  const hasSentName = !passwordField() && await sendName(username);
  // The next page asks for the password.
  if (isLeaving()) return { again: true };
  const passwordInput = await showPasswordField();
  if (!passwordInput) return { again: true };
  const userInput = userFieldBefore(passwordInput);
  userInput?.focus();  // Some can only be changed from then on.
  if (userInput && !userInput.readOnly && !userInput.disabled) {
    fill(userInput, username);
  } else if (!hasSentName) {
    const remembered = userInput ? userInput.value : textOf(document.body);
    if (!remembered.toLowerCase().includes(username.toLowerCase())) throw new Error(failures.otherAccount);
  }
  fill(passwordInput, password);
  choicesNamed(wording.staySignedIn).filter(shown).slice(0, 1).forEach((choice) => turn(choice));

  const button = await until(() => [buttonFor(passwordInput, wording.sendLogin)].find((control) => control && isEnabled(control)), 2);
  if (!button) {
    fill(passwordInput, "");
    throw new Error(failures.loginButton);
  }
  const before = signInState();
  await leave(() => button.click(), () => !["unknown", before].includes(signInState()), 20);
  return {};
}

export async function closePreviousSession() {
  const button = await until(sessionOffer, 5, "No other session is offered to be ended.");
  await leave(() => button.click(), () => !sessionOffer(), 20);
}
