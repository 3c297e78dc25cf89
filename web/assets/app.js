import { connectAppearance } from "/assets/appearance.js";
import { calls } from "/assets/calls.js";
import { element } from "/assets/dom.js";
import { documents } from "/assets/documents.js";
import { downloads } from "/assets/downloads.js";
import { events } from "/assets/events.js";
import { call, listen } from "/assets/native.js";
import { overview } from "/assets/overview.js";
import { runs } from "/assets/research.js";
import { voice } from "/assets/speech.js";

const main = document.querySelector("main");
const address = element("code");
const elsewhere = element("section", {},
  element("h1", {}, "Not here yet"),
  element("p", {}, "This address belongs to a page that this web build does not have: ", address));

// Made once, so that answers and events stay while the person moves between pages.
const pages = {
  "/ask": overview(), "/research": runs(() => go("/research")), "/documents": documents(), "/voice": voice(),
  "/downloads": downloads(), "/calls": calls(), "/events": events(),
};
main.append(...Object.values(pages), elsewhere);
for (const heading of main.querySelectorAll("h1")) heading.tabIndex = -1;

function show() {
  const page = pages[location.pathname] ?? elsewhere;
  for (const each of main.children) each.hidden = each !== page;
  // From a place that is hidden now, the Tab key would lead nowhere.
  if (document.activeElement.closest("[hidden]")) page.querySelector("h1").focus();
  address.textContent = location.pathname + location.search;
  for (const link of document.querySelectorAll("nav a")) {
    if (link.pathname === location.pathname) link.setAttribute("aria-current", "page");
    else link.removeAttribute("aria-current");
  }
  page.dispatchEvent(new Event("open"));
  document.title = `${page.querySelector("h1").textContent} – Velmor.Law`;
}

function go(path) {
  if (path !== location.pathname + location.search) history.pushState(null, "", path);
  show();
}

document.addEventListener("click", (event) => {
  const link = event.target.closest("a");
  if (!link || link.origin !== location.origin || event.button !== 0 || event.ctrlKey) return;
  event.preventDefault();
  go(link.pathname + link.search);
});
window.addEventListener("popstate", show);

if (location.pathname === "/") history.replaceState(null, "", "/ask");
show();
connectAppearance([...document.querySelectorAll("#appearance input")]);

/** Follows a link from the program. After a sign-in it names the page that the person was on their way to. */
function follow({ path }) {
  const url = new URL(path, location.origin);
  go(url.pathname === "/callback" ? url.searchParams.get("returnPath") ?? "/ask" : path);
}

/** Tells the program that this web build works; it takes back one that does not say so. */
async function confirmLaunch() {
  await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
  const { launchNonce } = await call("VelmorUpdates", "status");
  if (launchNonce) await call("VelmorUpdates", "confirmLaunch", { nativeLaunchNonce: launchNonce });
}

// Links wait in the program until the page says that it can take them; later ones come as events.
listen("VelmorRuntime", "deepLink", follow);
await call("VelmorRuntime", "initialize");
const { links } = await call("VelmorRuntime", "setReady", { ready: true });
if (links.length > 0) follow(links.at(-1));
await confirmLaunch();
