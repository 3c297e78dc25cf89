// How likely a court uses the words of a text, rather than somebody else beside its judgement. The weights were measured
// on 1,100 pages whose speakers are known. scripts/speakers does it with those in tests/web/judgements.

/** The words that tell, by what each says for the court. "^" stands before one that only tells at the beginning. */
const WORDS = {
  "-2":
    "comment comments cookies judgments link note page reasoning related text",
  "-1.5":
    "^advertisement ^also ^comments ^copy ^reads ^why adv always archives bar blog cases citation cite collection " +
    "domain download email example explains followed followers free get hc history lawyer my next para " +
    "pdf posts powered readers reply review sc share should supreme top updated useful",
  "-1":
    "^about ^adv ^blogroll ^cite ^cited ^is ^more ^most ^name ^next ^note ^recent ^similar ^supreme ^top " +
    "^trending ^was ^who about advertisement ago am amendment argument arguments author back best blogroll build " +
    "ca case cat cheap check cited compare courts damages decided desk digest disclaimer distinguished document " +
    "ed editor editors edn error errors facebook feb grain headnotes here inquiry judgment last later legal " +
    "liable library licence licensed like map members mistake never new news notes now online orders our please " +
    "poll post precedent prev prices prohibited protected published questions quoted read recent reported reports " +
    "responses rights says search see site story subscribe tags ten thoughts trending try twitter uploaded v " +
    "version visitors vs watch week will write yes",
  "-0.5":
    "^ads ^archives ^ask ^bar ^ca ^can ^categories ^disclaimer ^download ^draft ^due ^ed ^end ^facebook ^facts " +
    "^followers ^from ^join ^our ^para ^people ^posted ^prev ^previous ^random ^related ^reply ^report ^responses " +
    "^result ^share ^sponsored ^subscribe ^tags ^thoughts ^twitter ^what a act ad ads advocates also appeal apply " +
    "ask asked avoid bad become book bus buyer by call care categories cause chartered cheque city civil click " +
    "community companies computer consumer contents continue contract court's data decide decision decisions " +
    "deemed designed dissent documents donate edition editorial effort elephant exam experience explained " +
    "extended favour fee feedback file finally flat for friendly from full generated godown good grandfather " +
    "guide health hearing home hostel how injunction join journal judges landlord late latest law lawyers links " +
    "list lost maintenance mango me metro missing mistakes more morning named names nc newsletter newspaper older " +
    "omission only outside owner pages paragraph parents permission personal photo plain plan press price print " +
    "printed privacy problem publisher random reader reading ready recover regular remember result return rules s " +
    "said sat save settlement simple sir slips software somebody someone sponsored still student summary tax tea " +
    "think till times title told too tools treatment tree use user users visitor vol volunteers web website whole " +
    "work worked writes written wrote",
  "0.5":
    "^directions ^funeral ^ground ^he ^heard ^j ^learned ^less ^month ^mr ^ms ^no ^order ^particulars ^relief " +
    "^submissions ^v accordance admitted against agree along and another any anything appellant appellant's " +
    "appellants appellate appreciation are area as attention be between both brother called came cannot capital " +
    "cents children circumstances compensation complainant contentions corporate customer deal dear debtor demand " +
    "difference disposed dispute done drawn during each eight either entitled entry event ever examined exhibit " +
    "expenses explanation extent factual forthwith forty four fresh hand hands having head hence her his house " +
    "however instance invoice is its itself january kept known land less made makes metres mr no nothing " +
    "notification of other others particulars parties parting passed per period person place placed plaintiff " +
    "police produced put reads regulation rejected relevant relief requires revision rk rs rule sale sales set " +
    "she smt speak stands stated submission such suit sum taken tank then they third three through time twenty " +
    "under was were within year years",
  "1":
    "^a ^amount ^e ^head ^in ^it ^loss ^new ^nil ^point ^section ^she ^that ^the ^this ^we ^whether allowed " +
    "analysis answer application arise clause compliance concerned conclusion counsel defendant directed " +
    "directions dr ext february findings follows funeral given he him it leave loss man mg nil nor passengers " +
    "persons petitioner points present provides respondent scc shows stand th than that there therefore these " +
    "those thus upon we whether which",
  "1.5":
    "^date ^justice ^list ^on ^per ^rule ^sd ^total ^year applicant background consideration costs dated granted " +
    "learned member observed pronounced question sd",
  "2":
    "^as ^i ^rs ^to following submissions",
  "2.5":
    "shall",
  "3":
    "j",
};
// What a text without any of them says for the court.
const USUAL = -0.2;

const weights = new Map(Object.entries(WORDS)
  .flatMap(([weight, words]) => words.split(" ").map((word) => [word, Number(weight)])));

/** The words of a text, the first one marked as such, too. */
export function wordsIn(text) {
  const words = text.toLowerCase().replaceAll("’", "'").match(/[a-z][a-z']*[a-z]|[a-z]/g) ?? [];
  return new Set(words.length ? [...words, `^${words[0]}`] : []);
}

/** What the words of a text say for the court. Those of which it speaks itself on this page say nothing against it. */
export function wordedLikeCourt(words, courts) {
  const weightOf = (word) => weights.get(word) ?? 0;
  return [...words].reduce((sum, word) => sum + (courts.has(word) ? Math.max(0, weightOf(word)) : weightOf(word)), USUAL);
}
