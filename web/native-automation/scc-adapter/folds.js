// The ends of paragraphs that a page folds behind a link or button such as "Read more".

import { wording } from "./wording.js";
import { BLOCKS, isProse, tidy } from "./text.js";

const CONTROLS = "a, button, label, [role=button], [onclick]";

/** Whether an element unfolds or folds something here, as its words say, rather than lead to another page. */
function isControl(element, words) {
  const address = element.closest("a[href]")?.getAttribute("href") ?? "";
  // A single word can have an element of its own within its sentence.
  const canBe = element.matches(CONTROLS) || /\S\s+\S/.test(element.textContent);
  return canBe && words.test(element.textContent) && /^(#|javascript:|$)/i.test(address);
}

/** Gives the next text or line break outside an element. */
function stepper(root) {
  const isStep = (node) => node.localName === "br" || /\S/.test(node.data ?? "");
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) =>
    (isStep(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP));
  return (from, direction) => {
    walker.currentNode = from;
    let node = walker[direction]();
    while (node && from.contains(node)) node = walker[direction]();
    return node;
  };
}

/** What stands folded at the ends of paragraphs, and what is only there until somebody unfolds it. */
export function foldsIn(root, isHidden) {
  const folded = new Set();
  const step = stepper(root);
  /** The parts of the page that end just before an element, the smallest first. */
  const partsBefore = (element) => {
    const parts = [];
    let part = step(element, "previousNode")?.parentElement;
    for (; part && !part.contains(element); part = part.parentElement) parts.push(part);
    return parts;
  };
  const controls = [...root.querySelectorAll(`${CONTROLS}, span`)];
  const signs = new Set(controls.filter((element) => isControl(element, wording.fold)));
  for (const opener of controls.filter((element) => isControl(element, wording.unfold))) {
    let next = step(opener, "nextNode");
    // "Read less" can wait there.
    while (next?.data && isHidden(next.parentElement)) next = step(next.parentElement, "nextNode");
    const isLast = !next?.data || next.parentElement.closest(BLOCKS) !== opener.closest(BLOCKS);
    const end = isLast && partsBefore(opener).findLast(isHidden);
    if (!end) continue;
    signs.add(opener);
    // It can open a menu instead.
    if (end.querySelector(CONTROLS) && !isProse(end.textContent)) continue;
    for (let each = end; each && isHidden(each); each = end.matches(BLOCKS) && each.previousElementSibling) {
      folded.add(each);
    }
    // Dots, perhaps behind the beginning of what is folded
    const short = partsBefore(end).at(-1);
    const text = tidy(short?.textContent ?? "");
    const beginning = text.replace(/(\.{2,}|…)$/, "");
    if (beginning !== text && tidy(end.textContent).startsWith(beginning.trim())) signs.add(short);
  }
  return { folded, signs };
}
