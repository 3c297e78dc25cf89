import { element, readable, scrolling } from "/assets/dom.js";
import { listen } from "/assets/native.js";

const sources = {
  VelmorRuntime: ["deepLink", "lifecycle", "accountChanged"],
  VelmorAuth: ["sessionChanged"],
  VelmorUpdates: ["statusChanged"],
  VelmorOffline: ["downloadProgress"],
  VelmorSpeech: ["dictation", "playback"],
  VelmorAutomation: ["statusChanged", "queueRequested", "connectionChanged"],
  Network: ["networkStatusChange"],
};
const kept = 200;

export function events() {
  const empty = element("p", {}, "None yet. Events appear here as the program sends them.");
  const list = element("ol", { className: "events" });

  const show = (plugin, event) => (data) => {
    empty.hidden = true;
    list.prepend(element("li", {},
      element("time", {}, new Date().toLocaleTimeString("en-GB")),
      element("h2", {}, `${plugin} ${event}`),
      scrolling(element("pre", {}, readable(data)))));
    if (list.children.length > kept) list.lastElementChild.remove();
  };
  for (const [plugin, names] of Object.entries(sources)) {
    for (const name of names) listen(plugin, name, show(plugin, name));
  }
  return element("section", {}, element("h1", {}, "Events"), empty, list);
}
