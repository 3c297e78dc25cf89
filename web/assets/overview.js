import { element, fact } from "/assets/dom.js";
import { call, listen } from "/assets/native.js";

const states = { signedIn: "Signed in", offline: "Working offline", signedOut: "Signed out" };

const user = fact("Name");
const session = fact("Session");
const program = fact("Program");
const language = fact("Language");
const network = fact("Network");
const release = fact("Web build");

function showSession({ state, principal }) {
  user.value.textContent = principal?.username ?? "Nobody";
  session.value.textContent = states[state] ?? state;
}
function showProgram({ name, version, build }) {
  program.value.textContent = `${name} ${version}, build ${build}`;
}
function showNetwork({ connected }) {
  network.value.textContent = connected ? "Connected" : "Not connected";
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

export function overview() {
  fill(session, call("VelmorAuth", "getLocalSession"), showSession);
  fill(program, call("App", "getInfo"), showProgram);
  fill(language, call("App", "getAppLanguage"), showLanguage);
  fill(network, call("Network", "getStatus"), showNetwork);
  fill(release, call("VelmorUpdates", "status"), showRelease);
  listen("VelmorAuth", "sessionChanged", showSession);
  listen("Network", "networkStatusChange", showNetwork);
  listen("VelmorUpdates", "statusChanged", showRelease);

  return element("section", {},
    element("h1", {}, "Overview"),
    element("h2", {}, "Account"),
    element("dl", {}, user.row, session.row),
    element("h2", {}, "This computer"),
    element("dl", {}, program.row, release.row, network.row, language.row));
}
