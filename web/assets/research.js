import { actions, controls, element, listed, showOnly } from "/assets/dom.js";
import { drafted, handOver } from "/assets/drafts.js";
import { call, failureTexts, listen } from "/assets/native.js";

/** Findings can be removed, and their question stays. */
const explained = (failure) => {
  if (failure.message !== failureTexts.notSaved) throw failure;
  throw new Error("These findings are no longer on this computer. Ask the question again to get them back.");
};

const research = (method, options) => call("VelmorAutomation", method, options).catch(explained);

const states = {
  queued: "Waiting for its turn", planning: "Planning the searches", running: "Searching", paused: "Paused",
  needs_connection: "Waits for you on SCC Online", completed: "Completed", partial: "Partly completed",
  failed: "Stopped", cancelled: "Stopped",
};
const going = ["queued", "planning", "running"];
const stopped = ["paused", "needs_connection", "partial", "failed", "cancelled"];
const news = {
  needs_connection: "This question waits for you.", completed: "The findings are ready.",
  partial: "This question has ended. Some findings are ready.",
  failed: "This question has stopped.", // Whether it has findings is known only later.
};

const opensLater = "The source opens when the searches have ended.";

/** The program keeps one such wish, until the searches have ended. */
function forgetWish() {
  for (const note of document.querySelectorAll("[role=status]")) {
    if (note.textContent === opensLater) note.textContent = "";
  }
}

/** Read out, so only what the person waits for is written there. */
function statusLine() {
  const line = element("span", { className: "state" });
  line.setAttribute("role", "status");
  return line;
}

const count = (number, thing) => `${number} ${thing}${number === 1 ? "" : "s"}`;

function describe({ status, progress, error, resultCount, sourceCount }) {
  const searches = progress.totalQueries ? `${progress.completedQueries} of ${progress.totalQueries} searches` : "";
  const found = sourceCount ? `${count(resultCount, "paragraph")} from ${count(sourceCount, "source")}` : "";
  const state = progress.stage === "skipping" ? "Skipping this search" : states[status];
  return [state, searches, found, error?.message].filter(Boolean).join(" · ");
}

/** Though every search was carried out. */
const hasNothing = ({ status, progress, sourceCount }) =>
  status === "completed" && !sourceCount && progress.completedQueries === progress.totalQueries;

/** What a person can do about a run now, by the names of its buttons. */
const offersFor = (run) => ({
  pause: run.status === "running" && run.progress.canSkipSearch && run.parent?.surface === "ask_v2",
  skip: run.progress.canSkipSearch,
  open: run.status === "needs_connection",
  resume: stopped.includes(run.status) && run.progress.canResume !== false, // Earlier programs don't tell.
  stop: !["completed", "partial", "failed", "cancelled"].includes(run.status),
  read: Boolean(run.capture) && !hasNothing(run), // Then its warnings are there already.
});

const address = async (resource, assetId) =>
  (await call("VelmorOffline", "resolveAsset", { resource, assetId }).catch(explained)).url;

/** What the run has found, read from this computer. */
const findings = async ({ capture }) => (await fetch(await address(capture, "capture"))).json();

/** What starts a run, and with the same id and parent resumes it. */
async function ask(id, query, parent, resume = false) {
  const { automations: [search] } = await research("capabilities");
  return research("start", {
    submission_id: id, query, mode: "research", workspace_id: parent.workspaceId,
    quoted_credits: search?.billing?.credits ?? 0, parent, resume,
  });
}

/** The turn of a conversation, for which a run can be paused. */
function newTurn() {
  const [id, workspaceId] = [crypto.randomUUID(), crypto.randomUUID()];
  return { surface: "ask_v2", turnId: id, id, kind: "research", conversationId: id, conversationVersion: 1, workspaceId };
}

/** What a run has found, once `show` was called. `now` gives the run, `isSearching` whether any question goes on. */
function findingsList(now, isSearching) {
  const list = element("ul", { className: "shelf" });

  /** Saves the whole judgement, and from then on shows it. */
  const judgement = ({ id, pdfAsset }, fileName, note) => {
    const button = actions(note)("", async () => {
      if (pdfAsset) return call("VelmorFiles", "preview", { url: await address(now().capture, pdfAsset), fileName });
      await research("openSource", { runId: now().id, sourceId: id, savePDF: true });
      ({ pdfAsset } = (await findings(now())).sources.find((each) => each.id === id));
      name("Read PDF");
      note.textContent = "The judgement is saved with the findings.";
    });
    const name = (text) => Object.assign(button, { textContent: text, ariaLabel: `${text}: ${fileName}` });
    return name(pdfAsset ? "Read PDF" : "Save PDF");
  };
  const source = (found) => {
    const { id, citation, paragraphs } = found;
    const title = found.title ?? citation ?? id;
    const note = statusLine();
    return listed(
      element("h3", {}, title),
      element("p", { className: "actions" },
        Object.assign(actions(note)("Open", async () => {
          const { opened } = await research("openSource", { runId: now().id, sourceId: id });
          if (opened || !isSearching()) return; // It opens once the service knows how the last search ended.
          forgetWish();
          note.textContent = opensLater;
        }), { ariaLabel: `Open: ${title}` }),
        judgement(found, title, note)),
      element("span", { className: "state" }, [citation, paragraphs.length && count(paragraphs.length, "paragraph")].filter(Boolean).join(" · ")),
      note);
  };
  /** What was left out comes first: a part must not look like the whole. */
  const show = async () => {
    const found = await findings(now());
    const leftOut = found.warnings.map((warning) => listed(element("span", { className: "state" }, warning)));
    list.replaceChildren(...leftOut, ...found.sources.map(source));
  };
  return { list, show };
}

function entry(first, isSearching) {
  let run;
  const state = element("span", { className: "state" });
  const bar = element("progress", { max: 1, ariaLabel: "Research" });
  const note = statusLine();
  const action = actions(note);
  const search = () => ({ runId: run.id, queryId: run.progress.queryId });
  const { list: sources, show: showFindings } = findingsList(() => run, isSearching);
  const buttons = {
    pause: action("Pause", () => research("pauseRun", search())),
    skip: action("Skip this search", () => research("skipSearch", search())),
    open: action("Open SCC Online", () => research("open")),
    resume: action("Resume", () => ask(run.id, run.query, run.parent, true)),
    stop: action("Stop", () => research("cancel", { runId: run.id })),
    read: action("Findings", async () => {
      if (sources.hasChildNodes()) sources.replaceChildren();
      else await showFindings();
    }),
  };
  const update = (changed) => {
    const isNews = run && changed.status !== run.status;
    const isSaved = changed.progress.stage === "saved" && run?.progress.stage !== "saved";
    run = changed;
    if (hasNothing(run)) note.textContent = "No matching judgement was found.";
    else if (isNews) note.textContent = news[run.status] ?? "";
    // Those that are open may be the findings of fewer searches.
    if (isSaved && (hasNothing(run) || sources.hasChildNodes())) {
      showFindings().catch(({ message }) => { note.textContent = message; });
    }
    state.textContent = describe(run);
    bar.hidden = !["planning", "running"].includes(run.status);
    const { completedQueries, totalQueries } = run.progress;
    if (totalQueries) bar.value = completedQueries / totalQueries;
    else bar.removeAttribute("value");
    const offers = offersFor(run);
    const offered = Object.entries(buttons).filter(([name]) => offers[name]);
    showOnly(offered.map(([, button]) => button), Object.values(buttons));
  };
  update(first);
  return { update, revision: () => run.revision, goesOn: () => going.includes(run.status), item: listed(
    element("h3", { className: "question" }, run.query), state, bar,
    element("p", { className: "actions" }, ...Object.values(buttons)), note, sources) };
}

export function runs(open) {
  const placeholder = "What would you like to have researched on SCC Online?";
  const box = drafted(element("textarea", { rows: 3, placeholder, ariaLabel: "Question to research" }));
  const note = element("p", { className: "status" });
  note.setAttribute("role", "status");
  const list = element("ul", { className: "shelf" });
  const entries = new Map();
  const isSearching = () => [...entries.values()].some((each) => each.goesOn());

  const show = (run) => {
    const known = entries.get(run.id);
    if (known) {
      if (run.revision >= known.revision()) known.update(run);
      if (!isSearching()) forgetWish();
      return;
    }
    const made = entry(run, isSearching);
    entries.set(run.id, made);
    // The latest question comes first, whichever the program tells of first.
    made.item.dataset.asked = run.createdAt;
    list.insertBefore(made.item, [...list.children].find(({ dataset }) => dataset.asked <= run.createdAt) ?? null);
  };
  const button = actions(note)("Ask", async () => {
    if (!box.value.trim()) throw new Error("Write your question first.");
    show((await handOver(box, (question) => ask(crypto.randomUUID(), question, newTurn()))).run);
  });
  const look = async () => {
    try {
      (await research("listRuns")).runs.forEach(show);
    } catch (failure) {
      note.textContent = failure.message;
    }
  };
  listen("VelmorAutomation", "statusChanged", ({ run }) => show(run));
  listen("VelmorAutomation", "queueRequested", open);

  const page = element("section", {}, element("h1", {}, "Research"), box,
    controls(button), note, list);
  page.addEventListener("open", look);
  return page;
}
