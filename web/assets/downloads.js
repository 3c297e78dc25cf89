import { actions, agrees, element, listed, showOnly } from "/assets/dom.js";
import { library } from "/assets/library.js";
import { call } from "/assets/native.js";
import { keyOf, offline, Saved } from "/assets/saved.js";

const byItself = "manual";
const gigabyte = 2 ** 30;

const note = element("p", { className: "status" });
note.setAttribute("role", "status");
const action = actions(note);

// Settings shows the same numbers.
const units = [[gigabyte, "gigabyte", 2], [2 ** 20, "megabyte", 1], [2 ** 10, "kilobyte", 0], [1, "byte", 0]];
const size = (bytes) => {
  const [one, unit, maximumFractionDigits] = units.find(([each]) => bytes >= each) ?? units.at(-1);
  const unitDisplay = one > 1 ? "short" : "long";
  return (bytes / one).toLocaleString("en", { style: "unit", unit, unitDisplay, maximumFractionDigits });
};
const day = (date) => {
  const [then, now] = [new Date(date), new Date()];
  const year = then.getFullYear() === now.getFullYear() ? undefined : "numeric";
  return then.toLocaleDateString("en-GB", { day: "numeric", month: "long", year });
};
const count = (number, noun) => `${number.toLocaleString("en")} ${noun}${number === 1 ? "" : "s"}`;

/** A line with what is going on with something, and buttons for what can be done about it now. */
function line(title, acts) {
  const state = element("span", { className: "state" });
  state.setAttribute("role", "status");
  const progress = element("progress");
  const buttons = Object.entries(acts).map(([label, act]) => action(label, act));
  for (const button of buttons) button.setAttribute("aria-label", `${button.textContent}: ${title}`);
  progress.setAttribute("aria-label", title);
  const row = listed(
    element("h3", {}, title), element("p", { className: "actions" }, ...buttons), state, progress);
  const show = ({ text, share, offers }) => {
    // What went wrong is read out to whoever is there: the line alone doesn't say with what.
    const isAwaited = offers.includes("Try again") && row.contains(document.activeElement);
    state.setAttribute("aria-live", isAwaited ? "polite" : "off");
    state.textContent = text;
    progress.hidden = share === undefined;
    if (share >= 0) progress.value = share;
    else progress.removeAttribute("value");
    showOnly(buttons.filter(({ textContent }) => offers.includes(textContent)), buttons);
  };
  return { row, show };
}

const waiting = {
  queued: "Waiting for its turn",
  offline: "Waiting for the network",
  paused: "Paused",
  interrupted: "Interrupted. It is tried again by itself.",
  cancelled: "Cancelled",
  failed: "Could not be saved",
};

const isActive = ({ state }) => ["queued", "offline", "downloading"].includes(state);
/** What is here can be brought up to date only with a network. */
const renewals = ({ connected }) => (connected ? ["Save again"] : []);

function tellDownload({ state, error, completedBytes, totalBytes }) {
  if (state === "downloading") {
    if (totalBytes === 0) return { text: "Starting…", share: -1, offers: ["Cancel"] };
    const text = `${size(completedBytes)} of ${size(totalBytes)}`;
    return { text, share: completedBytes / totalBytes, offers: ["Cancel"] };
  }
  const text = (state === "paused" || state === "failed") && error ? error : waiting[state];
  const both = ["Cancel", "Try again"];
  const offers = { queued: ["Cancel"], offline: ["Cancel"], interrupted: both, paused: both }[state] ?? ["Try again"];
  return { text, offers };
}

/** Opens what is saved in a window; where it is more than one document, the person chooses. */
function reader(resource) {
  const choices = element("p", { className: "actions" });
  const open = async ({ id, filename }) => {
    const { url } = await offline("resolveAsset", { resource, assetId: id });
    await call("VelmorFiles", "preview", { url, fileName: filename });
  };
  const read = async () => {
    if (choices.hasChildNodes()) return choices.replaceChildren();
    const { assets } = await offline("getManifest", { resource });
    const documents = assets.filter((asset) => asset.mimeType === "application/pdf");
    if (documents.length === 1) return open(documents[0]);
    choices.append(...documents.map((each) => action(each.filename.replace(/\.pdf$/, ""), () => open(each))));
    choices.scrollIntoView({ block: "nearest" });
  };
  return { choices, read };
}

/** Why a copy is here that nobody saved by itself. */
const followed = "subscription:";
const keepers = [["case:", "Saved with its case"], [followed, "Followed, and saved"]];
/** What "Remove" takes off. What is still followed would only come again, and what is no longer goes with any other. */
const removable = ({ references, subscribed }) =>
  references.find((each) => each === byItself || (each.startsWith(followed) && !subscribed));
/** What is here for its case alone stands there. */
const standsAlone = ({ references }) => references.some((each) => each === byItself || each.startsWith(followed));

function tellCopy({ references, savedAt, encryptedBytes }, isAsked) {
  const keeper = !isAsked && keepers.find(([beginning]) => references.some((each) => each.startsWith(beginning)));
  return `${keeper ? keeper[1] : "Saved"} on ${day(savedAt)}, ${size(encryptedBytes)}`;
}

/** What belongs to a case is saved and removed with it. */
function documentLine(saved, resource, ofCase = false) {
  const { choices, read } = reader(resource);
  const save = async () => {
    const latest = { ...resource, revision: undefined };
    await offline("save", { resource: latest, reference: byItself });
    saved.look();  // No event tells of a download that waits.
  };
  const remove = () =>
    offline("removeReference", { resource, reference: removable(saved.copy(resource)) }).finally(() => saved.look());
  const alone = { Save: save, "Save again": save, Remove: remove };
  const { row, show } = line(resource.title, {
    Read: read,
    Cancel: () => offline("cancel", { jobId: saved.job(resource).id }),
    "Try again": () => offline("retry", { jobId: saved.job(resource).id }),
    ...(ofCase ? {} : alone),
  });
  row.firstChild.append(choices);
  const tell = () => {
    const [job, copy] = [saved.job(resource), saved.copy(resource)];
    const told = job && tellDownload(job);
    if (told && !copy) return told;
    if (!copy) {
      return saved.isSaved(resource) ? { text: "Saved", offers: ["Read"] } : { text: "Not saved", offers: ["Save"] };
    }
    const isKeptAlone = Boolean(removable(copy));
    const text = tellCopy(copy, ofCase || isKeptAlone);
    if (told) {
      // Also a copy that the service no longer brings up to date can go.
      const offers = ["Read", ...told.offers, ...(isKeptAlone ? ["Remove"] : [])];
      return { ...told, text: isActive(job) ? told.text : `${text}. ${told.text}`, offers };
    }
    return { text, offers: ["Read", ...(isKeptAlone ? [...renewals(saved), "Remove"] : ["Save"])] };
  };
  return { row, update: () => show(tell()) };
}

function excluded({ title, reason }) {
  const { row, show } = line(title, {});
  show({ text: `Can't be saved: ${reason}`, offers: [] });
  return row;
}

/** What belongs to a saved case, written out only while somebody looks. */
function contents(saved) {
  const list = element("ul", { className: "shelf" });
  const details = element("details", { ontoggle: () => update() }, element("summary", {}, "Documents"), list);
  let group, listed, lines = [];

  const update = () => {
    details.hidden = !group || group.resources.length + group.excluded.length === 0;
    if (details.hidden || !details.open) return;
    const latest = JSON.stringify([group.resources.map(keyOf), group.excluded]);
    if (listed !== latest) {
      lines = group.resources.map((resource) => documentLine(saved, resource, true));
      list.replaceChildren(...lines.map(({ row }) => row), ...group.excluded.map(excluded));
      listed = latest;
    }
    for (const each of lines) each.update();
  };
  return { details, show: (latest) => { group = latest; update(); } };
}

const ofSeveral = {
  failed: "could not be saved",
  paused: "paused",
  cancelled: "cancelled",
  interrupted: "will be tried again",
};

/** Why documents of a case are missing, or newer ones: the reason itself where it is the same kind for all. */
function tellMissing(jobs, isRenewal) {
  const kinds = Object.keys(ofSeveral)
    .map((kind) => [kind, jobs.filter(({ state }) => state === kind).length])
    .filter(([, number]) => number > 0);
  if (kinds.length === 1) return `. ${tellDownload(jobs[0]).text}`;
  const told = kinds.map(([kind, number]) => `, ${number.toLocaleString("en")} ${ofSeveral[kind]}`).join("");
  return isRenewal ? `. Of newer ones${told}` : told;
}

/** All that can be saved is here. */
function tellWhole(saved, { resources, excluded }) {
  const days = resources.map((resource) => saved.copy(resource)?.savedAt).filter(Boolean).sort();
  const all = resources.length > 0 && excluded.length === 0 ? "All " : "";
  const since = days.length > 0 ? ` on ${day(days[0])}` : "";
  const others = excluded.length > 0 ? `, ${excluded.length.toLocaleString("en")} can't be` : "";
  return `${all}${count(resources.length, "document")} saved${since}${others}`;
}

function tellDocuments(saved, group) {
  const total = group.resources.length;
  const there = group.resources.filter((resource) => saved.isSaved(resource)).length;
  const jobs = group.resources.map((resource) => saved.job(resource)).filter(Boolean);
  const text = there === total ? tellWhole(saved, group) : `${there} of ${count(total, "document")} saved`;
  if (there === total && jobs.length === 0) return { text, offers: [...renewals(saved), "Remove"] };
  const share = 1 - jobs.length / total;
  if (jobs.some(isActive)) {
    return { text: saved.connected ? text : `${text}. ${waiting.offline}`, share, offers: ["Remove"] };
  }
  return { text: text + tellMissing(jobs, there === total), share, offers: ["Try again", "Remove"] };
}

function tellCase(saved, group) {
  if (!group) return { text: "Not saved", offers: ["Save case"] };
  const { error, discovering, resources } = group;
  const isKnown = resources.length > 0;
  const search = error ?? (discovering ? (isKnown ? "Looking for newer ones…" : "Finding its documents…") : "");
  if (!search) return tellDocuments(saved, group);
  // What is known can end with a reason, which is a sentence already.
  const text = isKnown ? `${tellDocuments(saved, group).text.replace(/\.$/, "")}. ${search}` : search;
  return error ? { text, offers: ["Try again", "Remove"] } : { text, share: -1, offers: ["Remove"] };
}

function caseLine(saved, resource) {
  const save = async () => {
    await offline("saveGroup", { resource });
    saved.look();
  };
  const { row, show } = line(resource.title, {
    "Save case": save,
    "Save again": save,
    "Try again": save,
    Remove: async () => {
      const question = `Remove “${resource.title}” from this computer? Documents that you saved on their own stay.`;
      if (!await agrees(question, "Remove")) return;
      await offline("removeGroup", { groupId: saved.group(resource).id }).finally(() => saved.look());
    },
  });
  const inside = contents(saved);
  row.firstChild.append(inside.details);
  return {
    row,
    update() {
      const group = saved.group(resource);
      show(tellCase(saved, group));
      inside.show(group);
    },
  };
}

/** How much may be saved, and how much is. */
function space(saved) {
  const used = element("progress");
  const text = element("span", { className: "state" });
  const budget = element("select", {},
    ...[1, 2, 5, 10, 20].map((each) => element("option", { value: each }, `${each} GB`)));
  budget.addEventListener("change", async () => {
    try {
      await offline("setBudget", { gigabytes: Number(budget.value) });
      note.textContent = "";
    } catch (failure) {
      note.textContent = failure.message;
    }
    saved.look();
  });
  used.setAttribute("aria-label", "Space used");
  const row = element("div", { className: "space" }, element("label", {}, "Use at most", budget), used, text);
  return {
    row,
    update({ usedBytes, budgetBytes }) {
      used.value = usedBytes / (budgetBytes || 1);
      if (document.activeElement !== budget) budget.value = Math.round(budgetBytes / gigabyte);
      text.textContent = `${size(usedBytes)} of ${size(budgetBytes)} used`;
    },
  };
}

/** A list that keeps its lines while others come and go. */
function shelf(make) {
  const list = element("ul", { className: "shelf" });
  const lines = new Map();
  const fill = (resources) => {
    for (const resource of resources) {
      if (lines.has(keyOf(resource))) continue;
      const made = make(resource);
      lines.set(keyOf(resource), made);
      list.append(made.row);
    }
  };
  return { list, fill, update: () => lines.forEach((each) => each.update()) };
}

export function downloads() {
  const saved = new Saved((failure) => {
    if (failure) note.textContent = failure.message;
    update();
  });
  const room = space(saved);
  const cases = shelf((resource) => caseLine(saved, resource));
  const documents = shelf((resource) => documentLine(saved, resource));

  const update = () => {
    cases.fill(saved.status.groups.map((group) => group.resource));
    documents.fill([...saved.copies.values()].filter(standsAlone).map((copy) => copy.manifest.resource));
    room.update(saved.status);
    cases.update();
    documents.update();
  };
  const page = element("section", {},
    element("h1", {}, "Downloads"),
    element("p", {}, "What you save here opens without a network. It lies encrypted on this computer, for you alone."),
    room.row, note,
    element("h2", {}, "Cases"), cases.list,
    element("h2", {}, "Single documents"), documents.list);

  offline("initialize").then(() => saved.look(), (failure) => (note.textContent = failure.message));
  page.addEventListener("open", async () => {
    saved.look();
    try {
      const listed = await library();
      cases.fill(listed.cases);
      documents.fill(listed.documents);
      update();
    } catch (failure) {
      note.textContent = failure.message;
    }
  });
  return page;
}
