// A judgement on a page of its own can go on at others, to which only links lead.

import { wording } from "./wording.js";
import { nameOf } from "./controls.js";
import { readDocument } from "./document.js";
import { isFree } from "./prices.js";

/** What an address asks for beyond another one of the same page, if it asks for all that, too. */
function askedBeyond(address, first) {
  const [more, known] = [address, first].map((each) => [...each.searchParams].map((pair) => pair.join("=")));
  const isSame = address.origin === first.origin && address.pathname === first.pathname && known.length > 0;
  return isSame && known.every((pair) => more.includes(pair)) ? more.filter((pair) => !known.includes(pair)) : [];
}

/** The links of a page to the same judgement, each with what its address asks for beyond the first one. */
const linksOn = (body, first) => [...body.querySelectorAll("a[href]")].filter((link) => URL.canParse(link.href))
  .map((link) => ({ link, asked: askedBeyond(new URL(link.href), first) })).filter(({ asked }) => asked.length === 1);

/** The address of a page: the first asks for none, the next for the second, such as "page=2". */
const pageAfter = (body, first, count) => linksOn(body, first)
  .find(({ link, asked: [pair] }) => pair.split("=")[1] === String(count + 1) && isFree(link))?.link.href;

/** The whole of a judgement whose first page was read. `fetch` gives the body of another one, or nothing. */
export async function readPages(body, address, fetch) {
  const first = new URL(address);
  const isWhole = ({ link }) => wording.fullText.test(nameOf(link)) && isFree(link);
  const whole = linksOn(body, first).find(isWhole)?.link.href;
  let page = (whole && await fetch(whole)) || body;
  const read = readDocument(page);
  const known = new Set(read.paragraphs.map(({ text }) => text));
  for (let count = 1; page; ++count) {
    const next = pageAfter(page, first, count);
    page = next && await fetch(next);
    // "size=2" shows the same in larger letters.
    const more = page ? readDocument(page).paragraphs.filter(({ text }) => !known.has(text)) : [];
    if (!more.length) break;
    for (const each of more) known.add(each.text);
    read.paragraphs.push(...more);
  }
  return read;
}
