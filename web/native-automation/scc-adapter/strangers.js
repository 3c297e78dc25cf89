// What a site says between the paragraphs of a court.

import { wording } from "./wording.js";
import { isSentence, QUOTATIONS, rankOf } from "./sections.js";

// What belongs to the text above: quotations, items and the rest of a sentence
export const ITEM = /^["“‘([•–-]|^\p{Ll}|^(\d{1,2}|\p{L}|[ivx]+)[.)]/u;

/** The kinds of elements that a text stands in. */
function formOf({ block }) {
  const form = [];
  for (let each = block; each; each = each.parentElement) form.push(`${each.localName}.${each.className}`);
  return form.join(" ");
}

/** Tells whether a text is built unlike these, and is neither an item nor a quotation. */
export function apartFrom(paragraphs) {
  const forms = new Set(paragraphs.map(formOf));
  return (each) => !ITEM.test(each.text) && !each.block.closest(`${QUOTATIONS}, td`) && !forms.has(formOf(each));
}

/**
 * Marks as `isUnsure` what a site may have put between the paragraphs of a court: texts that are called an
 * advertisement, and one that is built in another way and has no number. Of several the court can have more.
 */
export function markStrangers(paragraphs) {
  const own = paragraphs.filter(({ kind, isUnsure }) => kind === "judgment" && !isUnsure);
  const numbered = own.filter(({ number }) => number);
  const [first, last] = [numbered[0], numbered.at(-1)].map((each) => own.indexOf(each));
  const isLabel = (text) => wording.bySite.exec(text)?.[0] === text;
  const isStranger = ({ text, number }, place) =>
    !number && (wording.bySite.test(text) || (place > 0 && isLabel(own[place - 1].text)));
  // Quotations can have several paragraphs.
  const isAnnounced = (place) => /[:—–-]$|^["“][^"”]*$/.test(own[place - 1].text);
  const isPlain = (each, place) => place > first && place < last && !each.mark && !each.isNote && !rankOf(each) &&
    isSentence(each.text) && !ITEM.test(each.text) && !isAnnounced(place) && !each.block.closest(QUOTATIONS);
  const plain = new Set(own.filter(isPlain));
  const isApart = apartFrom(own.filter((each) => !plain.has(each)));
  const unlike = [...plain].filter(isApart);
  const strangers = new Set([...own.filter(isStranger), ...(unlike.length === 1 && numbered.length > 2 ? unlike : [])]);
  return paragraphs.map((each) => (strangers.has(each) ? { ...each, isUnsure: true } : each));
}
