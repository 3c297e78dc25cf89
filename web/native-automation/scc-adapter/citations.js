import { tidy } from "./text.js";

const YEAR = "(?:1[89]|20)\\d\\d";
// "(1995-3)" is the third volume of a year, "(1934-35)" a volume of two.
const ANY_YEAR = `(?:[([]${YEAR}(?:-\\d{1,2})?[)\\]]|(?<!/)\\b${YEAR}\\b)`;
const VOLUME = "(?: ?\\(?\\d{1,3}\\)?)?";
// Not the "No." of an appeal, or the "A.Y." of an assessment.
const REPORTER = "(?: (?!\\(?(?:N[Oo]s?|[AF]\\.?Ys?|OF)\\b)\\(?[A-Z][A-Za-z.&()-]*)";
// Short orders share a page, and a number in brackets tells them apart. "IA 45 of 2019" is an application.
const PAGE = ` (?:J-)?\\d{1,6}\\b(?!(?:/| of )${YEAR}\\b)` +
  "(?:\\(\\d{1,2}\\)| \\(\\d{1,2}\\)(?= *(?:$|[\\n.,;:|·\\])–—-])))?";
// As reporters abbreviate them, whatever they are called themselves: "2016 Casebook Gau 1045"
const COURTS = "(?:SC|All|AP|Bom|Cal|Del|Gau|Guj|HP|Kar|Ker|Mad|MP|Ori|Pat|Raj|Tri|Utt)";
export const CITATION = new RegExp([
  // "(2019) 4 SCC 512", "2021 SCC OnLine Del 77", "1992 Supp (3) SCC 217", "(1868) LR 3 HL 330"
  `${ANY_YEAR}${VOLUME}(?= (?:[^\\d]{0,40}[A-Z][.&]?[A-Z]|Supreme Court Cases|Supp|` +
    `[A-Z]\\S+ (?:\\([A-Z][^()\\d]{1,15}\\)|${COURTS}) \\d))` +
    `(?: (?:Supp[a-z.]*|(?:I\\.?)?L\\.?R\\.?)${VOLUME})?${REPORTER}{1,5}(?: \\(\\d{1,2}\\))?${PAGE}`,
  // "(2001) 104 Comp Cas 1"
  `[([]${YEAR}[)\\]] \\d{1,3}(?: [A-Z][A-Za-z.]*){1,3}${PAGE}`,
  // "AIR 1973 SC 1461", "AIR (33) 1946 All 123", "ILR (1968) 1 Del 59"
  // but not "Sons LLP 2021 SCC OnLine Del 4"
  `(?<! v\\.? )\\b(?:[A-Z]{2,4}|AIRONLINE|SCALE|(?:[A-Z]\\.){2,})(?: \\(\\d{1,3}\\))? ${ANY_YEAR}(?!(?: \\d{1,3})? SCC\\b)` +
    `${VOLUME}${REPORTER}{1,4}${PAGE}`,
  // "262 (2019) DLT 123", "IV (2019) CPJ 123"
  `\\b(?:\\d{1,3}|[IVX]{1,5}) \\(${YEAR}\\) (?!SCC)[A-Z]{2,5}${PAGE}`,
  // "ILR 25 Cal 901"
  `\\bI\\.?L\\.?R\\.? \\d{1,3}${REPORTER}${PAGE}`,
  // "2000-II-LLJ-417", "2005-3-L.W. 126"
  `\\b${YEAR}-(?:\\d|[IVX]{1,3})-[A-Z][A-Za-z.]*[- ]\\d{1,4}\\b`,
  // "[2018] 97 example.com 204"
  `\\[${YEAR}\\] \\d{1,3} [a-z]{4,}(?:\\.[a-z]{2,7})? \\d{1,4}\\b`,
  // "58 I.A. 274", "54 Bom. L. J. 391"
  "(?<!/)\\b\\d{1,3} (?:IA|(?:[A-Z][a-z]{1,3} )?[A-Z]?(?:LR|LJ|WN)|" +
    "(?:[A-Z][a-z]{1,3}\\. ?)?(?:[A-Z]\\. ?)?(?:L\\. ?[JRTW]|W\\. ?N|I\\. ?A)\\.) ?\\d{1,4}\\b(?! ?(?:of|/))",
  // "MANU/SC/0123/2019"
  `\\bMANU/[A-Z]{2,5}/\\d{4,5}/${YEAR}\\b`,
  // "2023:DHC:1234-DB"
  "\\b20\\d\\d(?::[A-Z-]+){1,2}:\\d+(?:-[A-Z]+)?\\b",
  // "2022/DHC/001288"
  "(?<!/)\\b20\\d\\d/[A-Z]{2,5}/\\d{4,6}\\b",
].join("|"), "g");
const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
// Not "decided 9"
const MONTH = "(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec(?!i))[a-z]*\\.?";
export const DATE = new RegExp(
  `\\b\\d{1,2}(?:st|nd|rd|th)?(?: (?:day )?of)?[ /-]${MONTH}(?:,? |[,/-])\\d{4}(?!\\d)|` +
  `\\b${MONTH} \\d{1,2}(?:st|nd|rd|th)?,? \\d{4}(?!\\d)|` +
  // "1927, February, 23."
  `\\b\\d{4}[,.]? ${MONTH},? \\d{1,2}\\b(?! ?[\\d.]*\\d)|` +
  "\\b\\d{4}[/-]\\d\\d[/-]\\d\\d(?!\\d)|(?<!\\d[./-]?)\\d{1,2}[./-]\\d{1,2}[./-]\\d{4}\\b", "gi");

export const citationsIn = (text) => text.match(CITATION) ?? [];
export const datesIn = (text) => text.match(DATE) ?? [];
export const withoutCitations = (text) => tidy(text.replace(CITATION, ""));

/** The same for every spelling of a citation. */
export const citationKey = (citation) => tidy(citation.toLowerCase()
  .replace(/supreme court/g, "sc").replace(/\bsc cases/g, "scc")
  .replace(/\b(\p{L})\.(?=\p{L}\b)/gu, "$1").replace(/[^\p{L}\p{N}]+/gu, " "));

export const keysOf = (text) => {
  const citations = citationsIn(text);
  return (citations.length ? citations : [text]).map(citationKey).filter(Boolean);
};

/** Year, month and day as one number, whichever way a date is written; days stand before months. */
export function dayOf(date) {
  const asNumber = ([year, month, day]) => (year * 100 + month) * 100 + day;
  const word = date.toLowerCase().match(/[a-z]{3,}/g)?.find((each) => MONTHS.includes(each.slice(0, 3)));
  const numbers = date.match(/\d+/g)?.map(Number) ?? [];
  if (word) {
    const [day, year] = numbers.slice(0, 2).sort((one, other) => one - other);
    return asNumber([year, MONTHS.indexOf(word.slice(0, 3)) + 1, day]);
  }
  return asNumber(numbers[0] > 999 ? numbers : numbers.slice(0, 3).reverse());
}

export const isSameDay = (one, other) =>
  datesIn(one).length > 0 && datesIn(other).length > 0 && dayOf(one) === dayOf(other);

/** A citation without what else was typed. */
export const parseCitation = ({ citation }) => ({ citation: citationsIn(tidy(citation))[0] ?? tidy(citation) });
