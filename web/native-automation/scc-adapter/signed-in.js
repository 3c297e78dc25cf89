// Tells from a page who is signed in.

import { wording } from "./wording.js";
import { until } from "./waiting.js";
import { isAt, isLeaving, paths } from "./navigation.js";
import { MARGIN, pageLines } from "./text.js";
import { all, controlNamed, fields, isEnabled, leadsAway, nameOf, near, ownOnes, PRESSED } from "./controls.js";
import { isInEntry } from "./entries.js";
import { isFree } from "./prices.js";
import { isBusy } from "./loading.js";
import { openDocument } from "./judgement.js";
import { canSignOut, codeField, nameField, passwordField } from "./login-form.js";

const isMembersPage = () => location.pathname.startsWith("/Members");

export const remembersAccount = () => all(PRESSED).some((control) => {
  const name = nameOf(control);
  return wording.remembered.test(name) || (wording.signOut.test(name) && near(control, wording.remembered, 400));
});

/** The button that ends the session elsewhere, below a sentence that tells of it. */
export function sessionOffer() {
  // "Continue as Ravi Menon" ends nothing.
  const controls = all(PRESSED).filter(isEnabled).map((control) => ({ control, name: nameOf(control) }))
    .filter(({ name }) => !wording.remembered.test(name));
  const offers = (some, pattern) =>
    some.find(({ control }) => near(control, pattern, 800) && !isInEntry(control))?.control;
  const ends = wording.endSession.flatMap((pattern) => controls.filter(({ name }) => pattern.test(name)));
  const asked = offers(ends, wording.otherSession);
  const asksToSignIn = () => ownOnes(all(PRESSED)).some((control) => wording.signIn.test(nameOf(control)));
  if (asked || !isMembersPage() || canSignOut() || ownOnes(fields()).length || asksToSignIn()) return asked;
  // A page that has nothing else to say
  return offers(controls.filter(({ control, name }) =>
    control.matches("button, input") && !wording.declines.test(name) && !control.closest(MARGIN)), wording.sessions);
}

/** Whether only the person can say whose session is to end, or whether to pay for one more. */
function isForPerson(offer) {
  const name = nameOf(offer);
  const isOneOfSeveral = all(PRESSED).some((other) => other !== offer && nameOf(other) === name);
  return isOneOfSeveral || wording.buys.test(name) || !isFree(offer) ||
    pageLines().some(({ text }) => wording.shared.test(text));
}

/** What else a page says before anybody is signed in is short. Judgements speak of blocked accounts too. */
function sentencesOfSite() {
  const lines = openDocument()?.isJudgement ? [] : pageLines();
  return lines.filter(({ text, start }) => text.length < 300 && !isInEntry(start))
    .flatMap(({ text, block }) => text.split(/(?<=[.!?]) /).map((sentence) => ({ text: sentence, block })))
    .filter(({ text }) => !wording.advice.test(text));
}

export function signInState() {
  if (isLeaving() || !document.body) return "unknown";
  const offer = sessionOffer();
  if (offer) return isForPerson(offer) ? "needs_2fa" : "session_conflict";
  const code = codeField();
  const otherWay = controlNamed(wording.otherWayIn);
  // A link such as "Member firms" leads to no form.
  const hasForm = passwordField() || (!canSignOut() &&
    (remembersAccount() || (otherWay && !leadsAway(otherWay)) || (!code && nameField())));
  const asksToSignIn = hasForm || controlNamed(wording.signIn);
  if (!code && !asksToSignIn && canSignOut()) return "authenticated";

  const said = sentencesOfSite();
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
  const isUseful = fields().some((field) => !near(field, wording.signingIn, 400)) ||
    isAt(paths.document) || isAt(paths.print);
  return isMembersPage() && isUseful && !isBusy() ? "authenticated" : "unknown";
}

const arrival = performance.now();

/** A page that has just come can offer to sign in until it knows who is there. */
export async function steadySignInState() {
  const offers = () => !passwordField() && ["anonymous", "login_required"].includes(signInState());
  await until(() => performance.now() - arrival > 3000 || !offers(), 3);
  return { state: signInState() };
}
