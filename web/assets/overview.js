import { actions, agrees, element, fact } from "/assets/dom.js";
import { call, listen } from "/assets/native.js";

/** Of the account window, each with the button that opens it. */
const sections = {
  account: "Account…",
  profile: "Profile…",
  subscriptions: "Usage & billing…",
  credits: "AI credits…",
  notifications: "Notifications…",
  privacy: "AI data sharing…",
  deletion: "Delete account…",
};

const states = { signedIn: "Signed in", offline: "Working offline", signedOut: "Signed out" };

const user = fact("Name");
const session = fact("Session");
const program = fact("Program");
const language = fact("Language");
const network = fact("Network");
const release = fact("Web build");

/** As last heard. */
const now = { state: "", connected: true };

function showSession({ state }) {
  now.state = state;
  const isWaiting = state === "offline" && now.connected;
  session.value.textContent = isWaiting ? "Waiting for an answer of the service" : states[state] ?? state;
}
function showUser({ attributes }) {
  user.value.textContent = attributes.name ?? attributes.email ?? "Known once the network is back";
}
function showProgram({ name, version, build }) {
  program.value.textContent = `${name} ${version}, build ${build}`;
}
function showNetwork({ connected }) {
  network.value.textContent = connected ? "Connected" : "Not connected";
  now.connected = connected;
  if (now.state) showSession(now);
}
function showRelease({ activeRelease, state }) {
  release.value.textContent = `${activeRelease.slice(0, 12)} (${state})`;
}
function showLanguage({ value }) {
  language.value.textContent = new Intl.DisplayNames("en", { type: "language" }).of(value);
}

async function fill({ value }, answer, show) {
  try {
    show(await answer);
  } catch (failure) {
    value.textContent = failure.message;
  }
}

/** Without a network nobody can sign in again, and only who is signed in can open what is saved. */
const mayLeave = () => now.connected || agrees(
  "To sign in again you need the internet. Until then, what is saved on this computer can't be opened.", "Sign out");

export function overview() {
  const refusal = element("span");
  refusal.setAttribute("role", "status");
  const action = actions(refusal);
  const opener = (label, plugin, method, options) => action(label, () => call(plugin, method, options));
  fill(session, call("VelmorAuth", "getSession"), showSession);
  const lookUpUser = () => fill(user, call("VelmorAuth", "getUserAttributes"), showUser);
  lookUpUser();
  fill(program, call("App", "getInfo"), showProgram);
  fill(language, call("App", "getAppLanguage"), showLanguage);
  fill(network, call("Network", "getStatus"), showNetwork);
  fill(release, call("VelmorUpdates", "status"), showRelease);
  listen("VelmorAuth", "sessionChanged", (changed) => {
    showSession(changed);
    lookUpUser();
  });
  listen("VelmorRuntime", "accountChanged", lookUpUser);
  listen("Network", "networkStatusChange", showNetwork);
  listen("VelmorUpdates", "statusChanged", showRelease);

  return element("section", {},
    element("h1", {}, "Overview"),
    element("h2", {}, "Account"),
    element("dl", {}, user.row, session.row),
    element("p", {},
      ...Object.entries(sections).map(([section, label]) =>
        opener(label, "VelmorRuntime", "openAccount", { section })),
      opener("SCC Online", "VelmorAutomation", "open"),
      opener("SCC Online login…", "VelmorAutomation", "openConnection"),
      opener("Change password…", "VelmorAuth", "present", { mode: "changePassword" }),
      action("Sign out", async () => { if (await mayLeave()) await call("VelmorAuth", "signOut"); }), refusal),
    element("h2", {}, "This computer"),
    element("dl", {}, program.row, release.row, network.row, language.row));
}
