import { controls, element, showOnly } from "/assets/dom.js";
import { drafted, write } from "/assets/drafts.js";
import { call, listen } from "/assets/native.js";

const speech = (method, options) => call("VelmorSpeech", method, options);
const button = (label, onclick) => element("button", { type: "button", onclick }, label);

function status() {
  const line = element("p", { className: "status" });
  line.setAttribute("role", "status");
  return line;
}

/** A screen reader must keep quiet while somebody dictates or listens. */
function tell(line, text, quietly = false) {
  line.setAttribute("aria-live", quietly ? "off" : "polite");
  line.textContent = text;
}

/** Runs a step and shows why it failed, if it did. */
const attempt = (line, step) => async () => {
  try {
    await step();
  } catch (failure) {
    tell(line, failure.message);
  }
};

function choice(label, entries) {
  const list = element("select", {}, ...entries.map(({ id, name }) => element("option", { value: id }, name)));
  return { list, field: element("label", {}, label, list) };
}

const isActive = (state) => ["listening", "transcribing", "speaking", "paused"].includes(state?.status);

/**
 * Shows what steers the work that goes on, or with none that it has ended. What begins it keeps its place, and who was
 * at the other buttons is led to the text: a late press of what ends the work would begin it anew.
 */
function offer(shown, steering, begin, text) {
  const hasBegun = document.activeElement === begin;
  showOnly(shown.length ? shown : [text], steering);
  begin.disabled = shown.length > 0;
  if (hasBegun) shown[0]?.focus({ preventScroll: true });
}

/** The question box. What is said goes behind what was `typed` there, which is never shown by itself. */
function dictation(locales, running, typed) {
  const names = new Intl.DisplayNames("en", { type: "language" });
  const language = choice("Language", locales.map(({ id }) => ({ id, name: names.of(id) })));
  const placeholder = "Type your question, or dictate it";
  const box = drafted(element("textarea", { rows: 4, placeholder, ariaLabel: "Question" }));
  const line = status();
  const words = ({ status, text }) =>
    ({ listening: "Listening…", ended: text ? "" : "Nothing was heard.", cancelled: "" })[status];
  let sessionId = isActive(running) ? running.sessionId : undefined;

  const begin = attempt(line, async () => {
    sessionId = `question-${Date.now()}`;
    write(typed, box.value && `${box.value.trimEnd()} `);
    box.readOnly = true; // What is heard next would take the place of what is typed meanwhile.
    tell(line, "One moment…", true);
    try {
      await speech("startDictation", { sessionId, locale: language.list.value });
    } catch (failure) {
      box.readOnly = false;
      if (failure.code) throw failure; // Without one it was finished before it began.
    }
  });
  const finish = attempt(line, () => speech("finishDictation", { sessionId }));
  const [start, end] = [button("Dictate", begin), button("Finish", finish)];
  const show = (active) => {
    box.readOnly = active;
    offer(active ? [end] : [], [end], start, box);
  };
  show(false);

  const follow = (state) => {
    if (state.sessionId !== sessionId) return;
    write(box, typed.value + state.text);
    tell(line, state.message ?? words(state) ?? line.textContent, isActive(state));
    show(isActive(state));
  };
  listen("VelmorSpeech", "dictation", follow);
  if (sessionId) follow(running);
  if (locales.length === 0) {
    start.disabled = true;
    line.textContent = "No language for dictation is installed on this computer.";
  }
  return element("section", {}, element("h2", {}, "Ask by voice"), box,
    controls(language.field, start, end), line);
}

const example = `The Supreme Court allowed the appeal.
It held that a period of six months may be waived where the marriage has broken down for good.
Costs were left to the parties.`;

// The program takes no more at once, and none longer.
const mostParagraphs = 4000;
const longestParagraph = /.{1,16000}(?!\S)|.{1,16000}/g;
// Joined up to this length, the paragraphs of the longest text that it reads are fewer.
const shortParagraph = 600;

/** Each line is a paragraph of its own. Where these are too many, short ones are read together. */
function paragraphs(text) {
  const lines = text.split("\n").flatMap((line) => line.match(longestParagraph) ?? []).filter((each) => each.trim());
  if (lines.length <= mostParagraphs) return lines;
  const joined = [lines[0]];
  for (const line of lines.slice(1)) {
    const fits = joined.at(-1).length + line.length < shortParagraph;
    joined.push(fits ? `${joined.pop()}\n${line}` : line);
  }
  return joined;
}

function readout(voices, running) {
  const voice = choice("Voice", [{ id: "", name: "Best for the language" }, ...voices]);
  const text = drafted(element("textarea", { rows: 6, value: example, ariaLabel: "Text to read" }));
  const line = status();
  let playbackId = isActive(running) ? running.playbackId : undefined;
  let segments;
  let latest;

  const steer = (method) => attempt(line, () => speech(latest = method, { playbackId }));
  const read = button("Read aloud", attempt(line, async () => {
    latest = "speak";
    playbackId = `readout-${Date.now()}`;
    segments = paragraphs(text.value)
      .map((each, index) => ({ id: `line-${index}`, kind: "paragraph", text: each, pauseMs: 400 }));
    await speech("speak", { playbackId, segments, voiceId: voice.list.value });
  }));
  const pause = button("Pause", steer("pause"));
  const resume = button("Resume", steer("resume"));
  const stop = button("Stop", steer("stop"));
  const shown = { speaking: [pause, stop], paused: [resume, stop] };
  const show = (state) => offer(shown[state] ?? [], [pause, resume, stop], read, text);
  show();

  const follow = (state) => {
    if (state.playbackId !== playbackId) return;
    show(state.status);
    const place = `paragraph ${(state.segmentIndex ?? 0) + 1}${segments ? ` of ${segments.length}` : ""}`;
    const stopped = state.segmentIndex === undefined
      ? "Nothing could be read. Is there a loudspeaker?" : `Stopped in ${place}.`;
    const progress = { speaking: `Reading ${place}`, paused: `Paused in ${place}`,
      stopped: latest === "stop" ? "" : stopped }[state.status];
    tell(line, progress ?? "", isActive(state));
  };
  listen("VelmorSpeech", "playback", follow);
  if (playbackId) follow(running);
  return element("section", {}, element("h2", {}, "Read aloud"), text,
    controls(voice.field, read, pause, resume, stop), line);
}

/** What is being said or read goes on while the page is loaded anew. */
export function voice() {
  const page = element("section", {}, element("h1", {}, "Voice"),
    element("p", {}, "Nothing that is said or read here leaves this computer."));
  const typed = drafted(element("textarea", { ariaLabel: "Typed before dictation" }));
  Promise.resolve(typed.restored).then(() => Promise.all([speech("capabilities"), speech("getState")])).then(
    ([{ dictation: { locales }, voices }, running]) =>
      page.append(dictation(locales, running.dictation, typed), readout(voices, running.playback)),
    (failure) => page.append(element("p", {}, failure.message)),
  );
  return page;
}
