import { element, readable, scrolling } from "/assets/dom.js";
import { call } from "/assets/native.js";

// Calls that change nothing and open nothing.
const harmless = {
  VelmorRuntime: ["drainLinks", "billingAvailability"],
  VelmorAuth: ["getLocalSession", "getSession", "getCredentials", "getUserAttributes"],
  VelmorUpdates: ["status"],
  VelmorOffline: ["status", "list"],
  VelmorSpeech: ["capabilities", "getState"],
  VelmorAutomation: ["capabilities", "listRuns"],
  App: ["getInfo", "getState", "getAppLanguage"],
  Network: ["getStatus"],
};

async function ask(plugin, method, answer) {
  const start = performance.now();
  const spent = () => `${(performance.now() - start).toFixed(1)} ms`;
  answer.hidden = false;
  answer.textContent = `${method} …`;
  try {
    const data = await call(plugin, method);
    answer.textContent = `${method}, ${spent()}\n${readable(data)}`;
  } catch (failure) {
    const code = failure.code ? ` (${failure.code})` : "";
    answer.textContent = `${method}, ${spent()}\n${failure.message}${code}`;
  }
}

function group([plugin, methods]) {
  const answer = scrolling(element("pre", { hidden: true }));
  answer.setAttribute("role", "status");
  const buttons = methods.map((method) =>
    element("button", { type: "button", onclick: () => ask(plugin, method, answer) }, method));
  return element("section", { className: "plugin" },
    element("h2", {}, plugin), element("p", {}, ...buttons), answer);
}

export const calls = () =>
  element("section", {},
    element("h1", {}, "Native calls"),
    element("p", {}, "What this page can ask of the program. Each button shows the answer it got."),
    ...Object.entries(harmless).map(group));
