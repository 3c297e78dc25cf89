import { element, fact } from "/assets/dom.js";
import { call } from "/assets/native.js";

const megabytes = (bytes) => `${(bytes / 1_000_000).toLocaleString("en", { maximumFractionDigits: 1 })} MB`;

export function downloads() {
  const note = element("p", {}, "Looking up what is saved on this computer…");
  const used = fact("Space used");
  const documents = fact("Saved documents");
  const facts = element("dl", { hidden: true }, used.row, documents.row);

  call("VelmorOffline", "status").then(
    (status) => {
      used.value.textContent = `${megabytes(status.usedBytes)} of ${megabytes(status.budgetBytes)}`;
      documents.value.textContent = String(status.pinnedResources + status.cachedResources);
      note.hidden = true;
      facts.hidden = false;
    },
    (failure) => (note.textContent = failure.message),
  );
  return element("section", {}, element("h1", {}, "Downloads"), note, facts);
}
