// What only style sheets hide. A document that was fetched has no layout that could tell.

import { BLOCKS, SILENT } from "./text.js";

// The last three take away what is only meant to be read out.
const HIDDEN = {
  display: /^none$/,
  visibility: /^(hidden|collapse)$/,
  clip: /^rect\(([01]px,? ?){4}\)$/,
  "clip-path": /^inset\((50|100)%/,
  left: /^-\d{4,}px$/,
};

export const hides = (style) =>
  Object.entries(HIDDEN).some(([property, isHidden]) => isHidden.test(style.getPropertyValue(property)));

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

/** Whether an element stands in a text that goes on without it. A site can hide the whole until its script runs. */
function isInText(element, hidden) {
  const others = [...element.parentElement.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE ||
    (node.nodeType === Node.ELEMENT_NODE && !hidden.has(node) && !node.matches(`${BLOCKS}, ${SILENT}`)));
  return !element.matches(BLOCKS) && !element.querySelector(BLOCKS) &&
    others.some(({ textContent }) => /\p{L}/u.test(textContent));
}

/** What the style sheets of a fetched document, and those of the page around it, hide within its paragraphs. */
export function hiddenWithin(root) {
  const own = [...root.ownerDocument.querySelectorAll("style")].map(({ sheet }) => sheet);
  const rules = [...document.styleSheets, ...own].flatMap(readableRulesOf);
  return new Set(Object.entries(HIDDEN).flatMap(([property, isHidden]) => {
    const found = new Set();
    const told = rules.filter(({ style }) => style.getPropertyValue(property));
    const isImportant = ({ style }) => Number(style.getPropertyPriority(property) === "important");
    for (const { selectorText, style } of told.sort((one, other) => isImportant(one) - isImportant(other))) {
      const hides = isHidden.test(style.getPropertyValue(property));
      for (const element of hides || found.size ? root.querySelectorAll(selectorText) : []) {
        if (hides) found.add(element);
        else found.delete(element);
      }
    }
    return [...found].filter((element) => isInText(element, found));
  }));
}
