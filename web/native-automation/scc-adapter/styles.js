// What only style sheets hide. A document that was fetched has no layout that could tell.

import { BLOCKS, isLineLetter, SILENT } from "./text.js";

// The last three take away what is only meant to be read out.
const HIDDEN = {
  display: /^none$/,
  visibility: /^(hidden|collapse)$/,
  clip: /^rect\(([01]px,? ?){4}\)$/,
  "clip-path": /^inset\((50|100)%/,
  left: /^-\d{4,}px$/,
};

export const hides = (style) =>
  Object.entries(HIDDEN).some(([property, isHidden]) => isHidden.test(style?.getPropertyValue(property)));

/** The rules of a style sheet, or of a group in one, as far as they hold on this screen. */
function rulesOf(group) {
  const isOff = (group.media && !matchMedia(group.media.mediaText).matches) ||
    (group instanceof CSSSupportsRule && !CSS.supports(group.conditionText));
  return isOff ? [] : [...group.cssRules].flatMap((rule) => {
    if (rule instanceof CSSStyleRule) return rule;
    if (rule instanceof CSSImportRule) return readableRulesOf(rule.styleSheet);
    return [CSSMediaRule, CSSSupportsRule, CSSLayerBlockRule].some((kind) => rule instanceof kind) ? rulesOf(rule) : [];
  });
}

/** Nobody may read the rules that come from another site. */
function readableRulesOf(sheet) {
  try {
    return sheet && !sheet.disabled ? rulesOf(sheet) : [];
  } catch {
    return [];
  }
}

/** The heavier of two rules holds: it is important, or names more ids, classes and the like. Else the later does. */
function weightOf({ selectorText, style }, property) {
  const parts = selectorText.split(",").map((part) => part.replace(/#/g, "..........").match(/[.[:]/g)?.length ?? 0);
  return (style.getPropertyPriority(property) ? 1000 : 0) + Math.max(...parts);
}

function chosenBy({ selectorText }, root) {
  try {
    return root.querySelectorAll(selectorText);
  } catch {
    return [];  // Some selectors hold in style sheets alone.
  }
}

/** Whether an element has a text that goes on without what is hidden in it. */
const hasText = (element, hidden) => [...element.childNodes].some((node) =>
  (node.nodeType === Node.TEXT_NODE ||
    (node.nodeType === Node.ELEMENT_NODE && !hidden.has(node) && !node.matches(`${BLOCKS}, ${SILENT}`))) &&
  /\p{L}/u.test(node.textContent));

/** Those that stand in a text that goes on without them. A site can hide the whole until its script runs. */
function withinTexts(hidden) {
  const around = new Set([...hidden].map(({ parentElement }) => parentElement));
  const texts = new Set([...around].filter((element) => hasText(element, hidden)));
  return [...hidden].filter((element) =>
    texts.has(element.parentElement) && !element.matches(BLOCKS) && !element.querySelector(BLOCKS));
}

/** What the style sheets of a fetched document, and those of the page around it, hide within its paragraphs. */
export function hiddenWithin(root) {
  const own = [...root.ownerDocument.querySelectorAll("style")].map(({ sheet }) => sheet);
  const rules = [...document.styleSheets, ...own].flatMap(readableRulesOf);
  return new Set(Object.entries({ ...HIDDEN, position: /^absolute$/ }).flatMap(([property, isHidden]) => {
    const telling = rules.flatMap((rule) => {
      const value = rule.style.getPropertyValue(property);
      return value ? { rule, conceals: isHidden.test(value), weight: weightOf(rule, property) } : [];
    });
    const hidden = new Set();
    for (const { rule, conceals } of telling.sort((one, other) => one.weight - other.weight)) {
      if (!conceals && !hidden.size) continue;
      for (const element of chosenBy(rule, root)) hidden[conceals ? "add" : "delete"](element);
    }
    return withinTexts(hidden).filter((element) => property !== "position" || isLineLetter(element));
  }));
}
