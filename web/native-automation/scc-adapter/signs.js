// What speaks, on the page of a judgement, for the court or for somebody else: the site, its editors, its readers and
// those who advertise there.

import { wording } from "./wording.js";
import { HEADINGS } from "./text.js";
import { isUnusual } from "./clues.js";

/** Whether a text belongs to a case that the site names, as its excerpt does. */
const isOther = (each) => Boolean(each) && each.namesCase && !each.isTold &&
  (!each.goesOn || (each.part !== each.block && each.partGroup?.texts.length > 1));

/** How much of what is built in the same way only a court says. */
const courtly = (each) => each.formGroup.share("isCourtly", each);

/** Whether another text in the same part of the page has a fact. */
const hasBeside = (fact) => (each) => each.partGroup?.share(fact, each) > 0;

/**
 * The signs, each with what it says for the court or, below zero, for somebody else. The weights were measured together
 * on 4,000 pages whose speakers are known: whoever changes one looks at many pages again.
 */
export const SIGNS = {
  isNumbered: [2.4, (each) => each.isNumbered],
  isSigned: [4.2, (each) => each.isSigned],
  speaksOfCase: [0.3, (each) => each.speaksOfCase],
  isSentence: [0.8, (each) => each.isSaid],
  isQuoted: [1.7, (each) => each.isQuoted],
  isItem: [-0.5, (each) => each.isItem],
  isTold: [1.2, (each) => each.isTold],
  // A letter that the court quotes speaks to somebody else.
  speaksToReader: [-5.1, (each) => each.speaksToReader && !each.isTold],
  asks: [-0.8, (each) => /\?[^\p{L}\p{M}\p{N}]*$/u.test(each.text)],
  makesOffer: [-0.4, (each) => each.makesOffer],
  speaksOfWeb: [-1.1, (each) => each.webWords > 0 && !each.isCourtly],
  speaksMuchOfWeb: [-1.7, (each) => each.webWords > 1 && !each.isCourtly],
  isFormal: [1.0, (each) => each.isFormal],
  isCasual: [-0.7, (each) => each.isCasual],
  isWordedBelow4: [0.6, (each) => each.worded < 4],
  isWordedBelow2: [-0.7, (each) => each.worded < 2],
  isWordedBelow0: [-1.4, (each) => each.worded < 0],
  isWordedBelowMinus2: [-2.2, (each) => each.worded < -2],
  isWordedBelowMinus4: [-1.3, (each) => each.worded < -4],
  hasSeparators: [-3.4, (each) => each.hasSeparators],
  isCalledSites: [-1.8, (each) => each.isCalledSites && !each.isCourtly],
  isLabelled: [-20, (each) => each.isLabelled],
  opens: [2.6, (each) => !each.above && !each.isAssumed],
  hasAddress: [-1.2, (each) => each.hasAddress && !each.isTold],
  // "What we saw: Our …", but not what somebody has said before a court
  beginsWithName: [-2.4, (each) => wording.namedFirst.test(each.text) && !each.isNumbered],
  leadsAway: [-0.9, (each) => each.leadsAway],
  namesCase: [-0.5, (each) => each.namesCase],
  belongsToOther: [-1.4, (each) => !each.isNumbered && (isOther(each.above) || isOther(each.above?.above))],
  isRepeated: [-0.2, (each) => each.isRepeated],
  isRefrain: [-3.6, (each) => each.isRefrain],
  isTranslation: [-3.8, (each) => each.isTranslation],
  namesOthers: [-0.4, (each) => each.namesOthers],
  isBelowOthers: [-1.2, (each) => each.isBelowOthers && !each.box],
  isBesideOthers: [-2.0, (each) => each.isBelowOthers && Boolean(each.box)],
  isUnusual: [-1.5, isUnusual],
  isUsual: [-0.3, (each) => each.isUsual],
  isRare: [-0.6, (each) => each.isRare],
  hasCourtlyForm: [0.3, (each) => courtly(each) > 0.5],
  hasSitelyForm: [-2.8, (each) => !each.isUsual && !each.isTold && each.formGroup.share("isSitely", each) > 0.4],
  goesOn: [0.3, (each) => each.goesOn],
  isCounted: [0.3, (each) => each.isCounted],
  hasHeadingBeside: [-0.7, (each) => each.part !== each.block && Boolean(each.part?.querySelector(HEADINGS))],
  hasSiteBeside: [-1.1, hasBeside("isSitely")],
};

/** What speaks for a change between two texts: from the court to somebody else, and back to the court. */
export const CHANGES = {
  always: [-0.7, -1.1, () => true],
  sameForm: [-1.3, -2.0, (each) => each.form === each.above.form],
  sameParent: [-0.6, -0.1, (each) => each.block.parentElement === each.above.block.parentElement],
  belowHeading: [-0.1, -3.0, (each) => each.above.isHeading],
  bothSentences: [-0.4, -0.7, (each) => each.isSaid && each.above.isSaid],
  goesOn: [0.8, 1.5, (each) => each.goesOn],
  entersPart: [0.2, -0.3, (each) => Boolean(each.part) && each.part !== each.above.part],
  leavesPart: [0.5, -0.3, (each) => Boolean(each.above.part) && each.part !== each.above.part],
};
