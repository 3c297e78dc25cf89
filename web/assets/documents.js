import { actions, element, scrolling } from "/assets/dom.js";
import { drafted } from "/assets/drafts.js";
import { call, encoded, listen } from "/assets/native.js";

const note = element("p", { className: "status" }, "Looking up the documents of your cases…");
note.setAttribute("role", "status");

const action = actions(note);

/** Addresses of what the latest revision has in this role, in order. */
async function addresses(document, role) {
  const { resource, assets } = await call("VelmorContent", "fetchManifest", { resource: document });
  const address = async ({ id }) => (await call("VelmorContent", "resolveAsset", { resource, assetId: id })).url;
  return Promise.all(assets.filter((asset) => asset.role === role).map(address));
}

const original = async (resource) => ({ url: (await addresses(resource, "original"))[0] });
const links = ({ id }) => call("VelmorArtifacts", "prime", { path: `/documents/${id}/metadata` });
const save = (options) => call("VelmorFiles", "share", options);
const preview = (options) => call("VelmorFiles", "preview", options);

function entry(resource) {
  const { title } = resource;
  const offer = (label, act) => Object.assign(action(label, act), { ariaLabel: `${label}: ${title}` });
  const pages = scrolling(element("p", { className: "pages" }));
  const showPages = async () => {
    const sources = await addresses(resource, "page");
    pages.replaceChildren(
      ...sources.map((src, index) => element("img", { src, alt: `${title}, page ${index + 1}` })));
  };
  const saveRendered = (kind) => async () =>
    save({ url: (await links(resource)).rendered[kind], fileName: title });

  return element("section", {},
    element("h2", {}, title),
    element("p", {},
      offer("Read", showPages),
      offer("Preview", async () => preview(await original(resource))),
      offer("Save…", async () => save(await original(resource))),
      offer("Save as PDF…", saveRendered("pdf")),
      offer("Save as DOCX…", saveRendered("docx"))),
    pages);
}

/** A text that exists only here until the person saves it. */
function draft() {
  const text = drafted(element("textarea", { rows: 6, value: "# Draft\n\nTo the court:\n", ariaLabel: "Draft" }));
  const saveDraft = async () => {
    const { principal } = await call("VelmorAuth", "getLocalSession");
    await save({
      dataBase64: encoded(text.value),
      mimeType: "text/markdown",
      ownerId: principal.userId,
      fileName: "Draft",
    });
  };
  return element("section", {}, element("h2", {}, "Draft"), text, element("p", {}, action("Save draft…", saveDraft)));
}

export function documents() {
  const list = element("div");
  const saved = element("p", { hidden: true },
    "What you have saved opens without a network, too: ", element("a", { href: "/downloads" }, "Downloads"));
  const page = element("section", {}, element("h1", {}, "Documents"), note, saved, list, draft());
  const look = async () => {
    try {
      const answer = await call("VelmorArtifacts", "prime", { path: "/documents/all/metadata" });
      note.textContent = "";
      saved.hidden = true;
      list.replaceChildren(...answer.documents.map(entry));
    } catch (failure) {
      note.textContent = failure.message;
      saved.hidden = false;
    }
  };
  page.addEventListener("open", look);
  listen("Network", "networkStatusChange", ({ connected }) => {
    saved.hidden = connected;
    if (connected && !page.hidden && !list.hasChildNodes()) look();
  });
  return page;
}
