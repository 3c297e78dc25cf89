// What is on this computer, kept in step with the program.

import { call, listen } from "/assets/native.js";

// However much happens at once. A look at thousands of documents takes the program a while.
const betweenLooks = 1000;
const looksPerPause = 2;
const betweenChanges = 50;

/** The same for every record of one thing in one place. */
export const keyOf = ({ kind, id, workspaceId = "", caseId = "" }) => [kind, id, workspaceId, caseId].join("\n");

export const offline = (method, options) => call("VelmorOffline", method, options);

export class Saved {
  status = { jobs: [], groups: [], usedBytes: 0, budgetBytes: 0 };
  copies = new Map();
  jobs = new Map();
  connected = false;
  #changed;
  #nextLook;
  #nextChange;
  #pause = 0;
  #finished = new Set();  // Since the latest look.

  /** `changed` is called whenever something is new, and with the failure if the program can't tell. */
  constructor(changed) {
    this.#changed = changed;
    listen("VelmorOffline", "downloadProgress", (job) => {
      this.jobs.set(keyOf(job.resource), job);
      if (job.state === "complete") this.#finished.add(keyOf(job.resource));
      this.#nextChange ??= setTimeout(() => {
        this.#nextChange = undefined;
        changed();
      }, betweenChanges);
      if (job.state !== "downloading") this.look();
    });
    const setConnected = ({ connected }) => {
      this.connected = connected;
      changed();
    };
    listen("Network", "networkStatusChange", setConnected);
    call("Network", "getStatus").then(setConnected, changed);
  }

  /** Reads everything again soon, and tells when that is done. */
  look() {
    this.#nextLook ??= new Promise((done) => setTimeout(async () => {
      this.#nextLook = undefined;
      try {
        await this.#read();
        this.#changed();
      } catch (failure) {
        this.#changed(failure);
      }
      done();
      // No event tells when the documents of a case are found.
      if (this.status.groups.some((group) => group.discovering)) this.look();
    }, this.#pause));
    return this.#nextLook;
  }

  async #read() {
    const start = performance.now();
    this.#finished = new Set();
    const [status, { resources }] = await Promise.all([offline("status"), offline("list")]);
    this.status = status;
    this.copies = new Map(resources.map((copy) => [keyOf(copy.manifest.resource), copy]));
    for (const group of status.groups) this.#addKept(group);
    this.#pause = Math.max(betweenLooks, looksPerPause * (performance.now() - start));
    // The latest job of each comes first.
    this.jobs = new Map(status.jobs.toReversed().map((job) => [keyOf(job.resource), job]));
  }

  /** To the documents that the service listed last, those that are here for the case all the same. */
  #addKept({ id, resources }) {
    const listed = new Set(resources.map(keyOf));
    for (const [key, copy] of this.copies) {
      if (copy.references.includes(id) && !listed.has(key)) resources.push(copy.manifest.resource);
    }
  }

  copy(resource) {
    return this.copies.get(keyOf(resource));
  }
  isSaved(resource) {
    return this.copies.has(keyOf(resource)) || this.#finished.has(keyOf(resource));
  }
  /** The download that still has something to tell. */
  job(resource) {
    const job = this.jobs.get(keyOf(resource));
    const isUnwanted = job?.references?.length === 0;  // Removed, and not only stopped.
    const isOver = job?.state === "cancelled" && (isUnwanted || this.copy(resource));
    if (isOver || job?.state === "complete") return undefined;
    if (job?.state !== "queued") return job;
    // While it is tried whether there is room again.
    if (job.error) return { ...job, state: "paused" };
    return this.connected ? job : { ...job, state: "offline" };
  }
  group(resource) {
    return this.status.groups.find((group) => keyOf(group.resource) === keyOf(resource));
  }
}
